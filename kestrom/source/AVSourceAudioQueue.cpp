/*
 * Keeps decoded sound by sample position and cuts it into the chunks that playback asks for.
 * pushQueue() turns times into positions, and updateAudioTarget() finds the place of a chunk,
 * drops what is too old and fills the target. The period of the last seek decides whether a
 * request is outdated, too early or can be served. Nothing here locks: AVSourceAudioRender holds
 * its waitMutex_ when it pushes or flushes.
 */
#include "kestrom/source/AVSourceAudioQueue.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {
namespace {

int64_t positionAt(int64_t us, int rate) {
    return av_rescale(us, rate, AV_TIME_BASE);
}

// Counted from where the timeline's period began, where samples are counted, too: so the halves of
// a cut clip agree on the place of each sample.
int64_t positionOf(const PlayPoint& point, int rate) {
    const int64_t counted = point.samplePos + positionAt(point.period.start, rate);
    const int64_t rounded = positionAt(point.getPtsUs(), rate);
    // Counted 1025 and rounded 1026 give 1025, a mere rounding difference; counted 1025 and
    // rounded 1030 give 1030, as the two then don't run in step.
    return std::abs(counted - rounded) <= 1 ? counted : rounded;
}

int64_t endOf(const AVFramePtr& frame) {
    return frame->pts + frame->nb_samples;
}

}  // namespace

void AVSourceAudioQueue::pushQueue(const SeekInfo& seek, std::vector<AVFramePtr> frames,
                                   bool complete) {
    if (beginSeek(seek)) next_ = kNowhere;
    if (!isComplete()) {
        for (AVFramePtr& frame : frames) {
            const bool timed = frame->pts != AV_NOPTS_VALUE;
            // At 48000, a frame of 1024 samples at 500000 us lies at 24000 and ends at 25024,
            // where a frame without a time would follow.
            frame->pts = timed ? positionAt(frame->pts, frame->sample_rate) : end_;
            end_ = endOf(frame);
            frames_.push_back(std::move(frame));
        }
    }
    // Comes last, because a complete queue takes no more frames.
    if (complete) AVSourceRenderQueue::complete();
}

std::vector<AVFramePtr> AVSourceAudioQueue::getFrom(int64_t us) const {
    std::vector<AVFramePtr> frames;
    for (const AVFramePtr& frame : frames_) {
        const int64_t first = std::max(positionAt(us, frame->sample_rate), frame->pts);
        if (first >= endOf(frame)) continue;
        // The clone shares the samples but has its own start and length, so the queued frame stays
        // whole. From position 1500, a frame at 1000 with 1024 samples gives a part at 1500 with
        // 524.
        AVFramePtr part(av_frame_clone(frame.get()));
        avframe_cut_samples(part.get(), int(first - frame->pts), 0);
        part->pts = first;
        frames.push_back(std::move(part));
    }
    return frames;
}

void AVSourceAudioQueue::flushQueue() {
    frames_.clear();
    next_ = kNowhere;
}

bool AVSourceAudioQueue::hasAvailSpace() const {
    // Before the first request next_ is kNowhere, and the oldest frame counts instead. With
    // mostAhead_ 2048 and end_ 10000, there is room at next_ 8000 but not at 7900.
    return frames_.empty() || end_ - std::max(next_, frames_.front()->pts) < mostAhead_;
}

bool AVSourceAudioQueue::updateAudioTarget(const PlayPoint& sourcePoint,
                                           SourceAudioRenderTarget& target) {
    const PlayPeriod& period = seek().sourcePeriod;
    if (period.largeThan(sourcePoint.period)) {
        target.status = MediaRenderStatus::kOutdated;
        return false;
    }
    if (!period.equal(sourcePoint.period)) {
        const bool held = !frames_.empty();
        target.status = MediaRenderStatus::kBehind;
        flushQueue();
        return held;
    }

    // Times are whole microseconds: chunk after chunk they may be a sample off.
    constexpr int kRoundingError = 2;
    const int64_t wanted = positionOf(sourcePoint, target.getFormat().sampleRate);
    // Small deviations are ignored to keep chunks seamless: with next_ 5000, a wanted 5002 still
    // plays from 5000, while 5003 moves it.
    if (std::abs(wanted - next_) > kRoundingError) next_ = wanted;
    // A chunk larger than the limit could otherwise never be gathered, and the request would stay
    // unready.
    mostAhead_ = std::max<int64_t>(mostAhead_, target.getSampleCount());

    const int64_t oldest = next_ - positionAt(kKeptUs, target.getFormat().sampleRate);
    const bool dropped = std::erase_if(frames_, [&](const AVFramePtr& frame) {
        return endOf(frame) <= oldest || !target.getFormat().equal(frame.get());
    });
    const int64_t end = frames_.empty() ? kNowhere : end_;
    // Part of a chunk is played only once the queue is complete; fill() leaves the rest silent. An
    // empty complete queue goes on to report the end.
    if (end < next_ + target.getSampleCount() && !isComplete()) {
        target.status = MediaRenderStatus::kNotReady;
        return dropped;
    }
    if (end <= next_) {
        target.status = MediaRenderStatus::kEndOfStream;
        return dropped;
    }
    fill(target);
    next_ += target.getSampleCount();
    target.status = MediaRenderStatus::kRendered;
    return true;
}

void AVSourceAudioQueue::fill(SourceAudioRenderTarget& target) const {
    const int channels = target.getFormat().channels;
    const auto format = static_cast<AVSampleFormat>(target.getFormat().format);
    const int count = target.getSampleCount();
    // Silence first, since frames may leave gaps. For next_ 1000 and count 1024, a frame from 1500
    // to 2524 then supplies 524 samples at offset 500.
    av_samples_set_silence(target.getFrameExtentData(), 0, count, channels, format);
    for (const AVFramePtr& frame : frames_) {
        const int64_t from = std::max(frame->pts, next_);
        const int64_t to = std::min(endOf(frame), next_ + count);
        if (from >= to) continue;
        av_samples_copy(target.getFrameExtentData(), frame->extended_data, int(from - next_),
                        int(from - frame->pts), int(to - from), channels, format);
    }
}

}  // namespace duzevuzuve
