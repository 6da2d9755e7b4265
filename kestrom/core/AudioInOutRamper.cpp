/*
 * Holds frames in a list and changes their gain in place before they are handed out. ramp() adds
 * frames and fades in once enough samples are there, getRampedFrame() releases the oldest while
 * enough newer ones stay behind, and endRamper() fades out what is left and frees the rest for
 * release. A new run needs reBeginRamper() first.
 */
#include "kestrom/core/AudioInOutRamper.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/Assert.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/GainRamp.h"

namespace duzevuzuve {

void AudioInOutRamper::setRamSamples(int samples) {
    ramSamples_ = std::max(samples, 100);
}

void AudioInOutRamper::reBeginRamper(int fadeInSamples) {
    audioList_.clear();
    bufferedSamples_ = 0;
    fadeInSamples_ = fadeInSamples;
    bEof_ = false;
}

void AudioInOutRamper::ramp(AVFrame* frame) {
    KESTROM_ASSERT(!bEof_);
    AVFramePtr own(avframe_new_move(frame));
    if (!own) return;
    bufferedSamples_ += own->nb_samples;
    audioList_.push_back(std::move(own));
    fadeIn(false);
}

void AudioInOutRamper::endRamper(int fadeOutSamples) {
    // A run shorter than its fade-in is still waiting for it, so it is applied now to whatever is
    // held.
    fadeIn(true);
    // A second call must not fade the same samples out again.
    if (bEof_) return;
    bEof_ = true;
    fade(Side::kOut, fadeOutSamples);
}

AVFramePtr AudioInOutRamper::getRampedFrame() {
    if (audioList_.empty()) return nullptr;
    const int behind = bufferedSamples_ - audioList_.front()->nb_samples;
    // With 1000 samples to hold back and frames of 480, three frames leave 960 behind the first,
    // so it waits; a fourth makes it 1440 and the first goes out.
    if (!bEof_ && behind < ramSamples_) return nullptr;
    AVFramePtr frame = std::move(audioList_.front());
    audioList_.pop_front();
    bufferedSamples_ = behind;
    return frame;
}

std::vector<AVFramePtr> AudioInOutRamper::getRampedFrames() {
    std::vector<AVFramePtr> frames;
    while (AVFramePtr frame = getRampedFrame()) frames.push_back(std::move(frame));
    return frames;
}

void AudioInOutRamper::fadeIn(bool force) {
    if (!force && bufferedSamples_ < fadeInSamples_) return;
    // Setting the length to 0 makes the fade-in happen once per run.
    fade(Side::kIn, std::exchange(fadeInSamples_, 0));
}

// Forward from the first held sample, or backward from the last one, the gain grows from 0 to 1.
void AudioInOutRamper::fade(Side side, int samples) {
    if (audioList_.empty() || samples == 0) return;
    const RampFunction ramp = getRampFunction(audioList_.front()->format);
    if (!ramp) return;
    const bool forward = side == Side::kIn;
    int left = std::min(bufferedSamples_, samples);
    const double step = 1.0 / std::max(left, 1);
    double gain = 0;
    const auto apply = [&](const AVFramePtr& frame) {
        const int count = std::min(left, frame->nb_samples);
        // Fading out 600 samples over frames of 480 takes the whole last frame, then 120 samples
        // of the one before it, from sample 360 on.
        const int first = forward ? 0 : frame->nb_samples - count;
        // The gain lives outside the lambda so that the ramp continues from one frame into the
        // next.
        ramp(frame->extended_data, first, count, frame->channels, forward, step, &gain);
        left -= count;
        return left == 0;
    };
    if (forward) {
        // Used as a loop that stops at the frame where no samples are left to fade.
        std::any_of(audioList_.begin(), audioList_.end(), apply);
    } else {
        std::any_of(audioList_.rbegin(), audioList_.rend(), apply);
    }
}

}  // namespace duzevuzuve
