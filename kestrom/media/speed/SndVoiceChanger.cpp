#include "kestrom/media/speed/SndVoiceChanger.h"

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

void SndVoiceChanger::setPitchTempoRate(double pitch, double tempo, double rate) {
    if (!tone_.setParameter(pitch, tempo, rate)) return;
    touch_.setPitch(pitch);
    touch_.setTempo(tempo);
    touch_.setRate(rate);
}

void SndVoiceChanger::onSetAudioParameter(const AVSampleAttributes& processing) {
    sampleRate_ = processing.sampleRate;
    channels_ = processing.channels;
    touch_.setSampleRate(sampleRate_);
    touch_.setChannels(channels_);
}

void SndVoiceChanger::onPutSndTouch(const AVFrame* frame) {
    if (frame)
        touch_.putSamples(reinterpret_cast<const short*>(frame->data[0]), frame->nb_samples);
    else
        touch_.flush();
}

int SndVoiceChanger::onRecvSndTouch(AVFrame* frame) {
    const int count = int(touch_.numSamples());
    if (count == 0 ||
        avframe_get_audio_buffer(frame, sampleRate_, channels_, 0, AV_SAMPLE_FMT_S16, count) < 0)
        return 0;
    return int(touch_.receiveSamples(reinterpret_cast<short*>(frame->data[0]), count));
}

}  // namespace duzevuzuve
