#pragma once

#include <soundtouch/FIFOSampleBuffer.h>
#include <soundtouch/SoundTouch.h>

#include "kestrom/media/speed/SndTouchProcessor.h"
#include "kestrom/media/speed/SoundOnset.h"
#include "kestrom/media/speed/SoundTail.h"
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
    void onFlushSndTouch() override;

private:
    void take();
    void finish();  // brings out the rest; what follows begins anew

    soundtouch::SoundTouch touch_;
    soundtouch::FIFOSampleBuffer ready_;  // what has come out of it
    double owed_ = 0;                     // frames that are still to come out of it
    SoundOnset onset_;
    SoundTail tail_;
    int sampleRate_ = 44100;
    int channels_ = 2;
    VoiceChangerParameter tone_;
};

}  // namespace duzevuzuve
