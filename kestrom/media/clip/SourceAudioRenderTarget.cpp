/*
 * Holds the audio frame for one chunk of a clip's sound and allocates it anew when its format or
 * sample count changes.
 */
#include "kestrom/media/clip/SourceAudioRenderTarget.h"

#include <algorithm>

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

SourceAudioRenderTarget::SourceAudioRenderTarget(const AVSampleAttributes& format, int samples)
    : format_(format), samples_(samples) {
    status = MediaRenderStatus::kNotReady;
    allocate();
}

void SourceAudioRenderTarget::setSinkSampleCount(int samples) {
    if (samples == samples_) return;
    samples_ = samples;
    allocate();
}

void SourceAudioRenderTarget::setSinkFormat(const AVSampleAttributes& format) {
    if (format.equal(format_)) return;
    format_ = format;
    allocate();
}

int64_t SourceAudioRenderTarget::getDurationUs() const {
    constexpr int kLowestRate = 8000;
    // Widened first, as the product soon exceeds 32 bits. 1024 samples at 48000 Hz give 21333 us.
    // The lowest rate keeps a format without a rate from dividing by zero.
    return int64_t{samples_} * AV_TIME_BASE / std::max(format_.sampleRate, kLowestRate);
}

void SourceAudioRenderTarget::allocate() {
    avframe_get_audio_buffer(frame_.get(), format_.sampleRate, format_.channels,
                             format_.channelLayout, format_.format, samples_);
}

}  // namespace duzevuzuve
