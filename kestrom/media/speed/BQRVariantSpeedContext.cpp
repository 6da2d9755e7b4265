#include "kestrom/media/speed/BQRVariantSpeedContext.h"

#include <rubberband/BQResampler.h>

#include <algorithm>

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

using RubberBand::BQResampler;

BQRVariantSpeedContext::BQRVariantSpeedContext(const std::string& curve) : VariantSpeedBase(curve) {
    BQRVariantSpeedContext::onSetAudioParams();
}

BQRVariantSpeedContext::~BQRVariantSpeedContext() = default;

void BQRVariantSpeedContext::onSetAudioParams() {
    BQResampler::Parameters parameters;
    parameters.quality = BQResampler::FastestTolerable;
    parameters.dynamism = BQResampler::RatioOftenChanging;
    parameters.ratioChange = BQResampler::SmoothRatioChange;
    parameters.referenceSampleRate = sampleRate_;
    resampler_ = std::make_unique<BQResampler>(parameters, channels_);
    output_.clear();
}

void BQRVariantSpeedContext::onPutSamples(const uint8_t* data, int offset, int count) {
    resample(reinterpret_cast<const float*>(data) + offset * channels_, count,
             int(count * ratio_ + 256), false);
}

void BQRVariantSpeedContext::onEOF() {
    resample(nullptr, 0, 1024, true);
}

void BQRVariantSpeedContext::resample(const float* samples, int count, int room, bool final) {
    const size_t used = output_.size();
    output_.resize(used + size_t(room) * channels_);
    const int made =
        resampler_->resampleInterleaved(output_.data() + used, room, samples, count, ratio_, final);
    output_.resize(used + size_t(made) * channels_);
}

void BQRVariantSpeedContext::onClear() {
    resampler_->reset();
    output_.clear();
}

int BQRVariantSpeedContext::onReceiveSamples(AVFrame* frame) {
    const int count = int(output_.size()) / channels_;
    if (count == 0 ||
        avframe_get_audio_buffer(frame, sampleRate_, channels_, 0, AV_SAMPLE_FMT_FLT, count) < 0)
        return 0;
    std::copy(output_.begin(), output_.end(), reinterpret_cast<float*>(frame->data[0]));
    output_.clear();
    return count;
}

}  // namespace duzevuzuve
