/*
 * Resamples interleaved float sound by a ratio that follows the speed. New samples are resampled
 * straight into the output_ queue, and a receive empties that queue into a single frame.
 */
#include "kestrom/media/speed/BQRVariantSpeedContext.h"

#include <rubberband/BQResampler.h>

#include <algorithm>

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

using RubberBand::BQResampler;

BQRVariantSpeedContext::BQRVariantSpeedContext(const std::string& curve) : VariantSpeedBase(curve) {
    BQRVariantSpeedContext::onSetAudioParams();
}

// Defined here because the header only declares BQResampler, and unique_ptr needs the whole type
// to delete it.
BQRVariantSpeedContext::~BQRVariantSpeedContext() = default;

void BQRVariantSpeedContext::onSetAudioParams() {
    BQResampler::Parameters parameters;
    parameters.quality = BQResampler::FastestTolerable;
    parameters.dynamism = BQResampler::RatioOftenChanging;
    parameters.ratioChange = BQResampler::SmoothRatioChange;
    parameters.referenceSampleRate = sampleRate_;
    resampler_ = std::make_unique<BQResampler>(parameters, channels_);
    // Emptied before the size changes, or old bytes would be counted as frames of the new channel
    // count.
    output_.clear();
    output_.setSampleSize(channels_ * sizeof(float));
}

void BQRVariantSpeedContext::onPutSamples(const uint8_t* data, int offset, int count) {
    // The 256 is room beyond the expected amount: 1024 samples at speed 2 have a ratio of 0.5 and
    // get 512 + 256 = 768.
    resample(reinterpret_cast<const float*>(data) + offset * channels_, count,
             int(count * ratio_ + 256), false);
}

void BQRVariantSpeedContext::onEOF() {
    resample(nullptr, 0, 1024, true);
}

void BQRVariantSpeedContext::resample(const float* samples, int count, int room, bool final) {
    auto* out = reinterpret_cast<float*>(output_.ptrEnd(room));
    // Only what the resampler really made is added to the queue, not all of the reserved room.
    output_.putSamples(resampler_->resampleInterleaved(out, room, samples, count, ratio_, final));
}

void BQRVariantSpeedContext::onClear() {
    resampler_->reset();
    output_.clear();
}

int BQRVariantSpeedContext::onReceiveSamples(AVFrame* frame) {
    const int count = int(output_.numSamples());
    if (count == 0 ||
        avframe_get_audio_buffer(frame, sampleRate_, channels_, 0, AV_SAMPLE_FMT_FLT, count) < 0)
        return 0;
    return int(output_.receiveSamples(frame->data[0], count));
}

}  // namespace duzevuzuve
