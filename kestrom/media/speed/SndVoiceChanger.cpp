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
    ready_.setChannels(channels_);
}

void SndVoiceChanger::onPutSndTouch(const AVFrame* frame) {
    if (!frame) return touch_.flush();
    const auto* samples = reinterpret_cast<const short*>(frame->data[0]);
    for (int left = frame->nb_samples; left > 0;) {
        const int run = onset_.framesBefore(samples, left, channels_, sampleRate_);
        touch_.putSamples(samples, run);
        samples += run * channels_;
        left -= run;
        if (left > 0) beginAnew();
    }
}

void SndVoiceChanger::beginAnew() {
    touch_.flush();
    ready_.moveSamples(touch_);
    touch_.clear();
}

void SndVoiceChanger::onFlushSndTouch() {
    touch_.clear();
    ready_.clear();
    onset_.clear();
}

int SndVoiceChanger::onRecvSndTouch(AVFrame* frame) {
    ready_.moveSamples(touch_);
    const int count = int(ready_.numSamples());
    if (count == 0 ||
        avframe_get_audio_buffer(frame, sampleRate_, channels_, 0, AV_SAMPLE_FMT_S16, count) < 0)
        return 0;
    return int(ready_.receiveSamples(reinterpret_cast<short*>(frame->data[0]), count));
}

}  // namespace duzevuzuve
