#include "kestrom/media/speed/SndVoiceChanger.h"

#include <algorithm>
#include <cmath>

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
    if (!frame) return finish();
    const auto* samples = reinterpret_cast<const short*>(frame->data[0]);
    for (int left = frame->nb_samples; left > 0;) {
        const int run = onset_.framesBefore(samples, left, channels_, sampleRate_);
        touch_.putSamples(samples, run);
        tail_.put(samples, run, channels_, sampleRate_);
        owed_ += run / (tone_.tempo() * tone_.rate());
        take();
        samples += run * channels_;
        left -= run;
        if (left > 0) finish();
    }
}

void SndVoiceChanger::take() {
    owed_ -= touch_.numSamples();
    ready_.moveSamples(touch_);
}

void SndVoiceChanger::finish() {
    while (owed_ >= 0.5) {
        const std::vector<short>& more = tail_.turn();
        if (more.empty()) break;
        touch_.putSamples(more.data(), unsigned(more.size()) / channels_);
        take();
    }
    // The fraction of a sample stays owed, or a film with many pauses would get shorter.
    const long tooMany = std::max(std::lround(-owed_), 0L);
    ready_.adjustAmountOfSamples(ready_.numSamples() - unsigned(tooMany));
    owed_ += double(tooMany);
    touch_.clear();
}

void SndVoiceChanger::onFlushSndTouch() {
    touch_.clear();
    ready_.clear();
    onset_.clear();
    tail_.clear();
    owed_ = 0;
}

int SndVoiceChanger::onRecvSndTouch(AVFrame* frame) {
    const int count = int(ready_.numSamples());
    if (count == 0 ||
        avframe_get_audio_buffer(frame, sampleRate_, channels_, 0, AV_SAMPLE_FMT_S16, count) < 0)
        return 0;
    return int(ready_.receiveSamples(reinterpret_cast<short*>(frame->data[0]), count));
}

}  // namespace duzevuzuve
