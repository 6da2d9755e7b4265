/*
 * Feeds a single SoundStretcher with 16-bit sound: what onPutSndTouch() puts in collects there
 * until onRecvSndTouch() fetches it. The format is kept here too, because each frame handed out
 * needs it for its buffer.
 */
#pragma once

#include "kestrom/media/speed/SndTouchProcessor.h"
#include "kestrom/media/speed/SoundStretcher.h"
#include "kestrom/media/speed/VoiceParameters.h"

namespace duzevuzuve {

// Changes the pitch, the tempo and the rate of a voice.
class SndVoiceChanger : public SndTouchProcessor {
public:
    SndVoiceChanger() : SndTouchProcessor(AV_SAMPLE_FMT_S16) {}

    void setPitchTempoRate(double pitch, double tempo, double rate);

protected:
    void onSetAudioParameter(const AVSampleAttributes& processing) override;
    void onPutSndTouch(const AVFrame* frame) override;
    int onRecvSndTouch(AVFrame* frame) override;
    // Drops sound only; the pitch, tempo and rate stay set.
    void onFlushSndTouch() override { stretcher_.clear(); }

private:
    SoundStretcher stretcher_;
    int sampleRate_ = 44100;
    int channels_ = 2;
    VoiceChangerParameter tone_;
};

}  // namespace duzevuzuve
