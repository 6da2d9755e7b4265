#include "kestrom/source/AVSourceAudioQueue.h"

#include <algorithm>
#include <utility>

namespace duzevuzuve {

void AVSourceAudioQueue::pushQueue(const SeekInfo& seek, std::vector<AVFramePtr> frames,
                                   bool complete) {
    beginSeek(seek);
    if (!isComplete()) {
        for (AVFramePtr& frame : frames) sound_.pushAudio(std::move(frame));
    }
    if (complete) AVSourceRenderQueue::complete();
}

bool AVSourceAudioQueue::updateAudioTarget(const PlayPoint& sourcePoint,
                                           SourceAudioRenderTarget& target) {
    const int before = sound_.audioSize();
    const int wanted = target.getFrameSize();
    capacity_ = std::max(capacity_, wanted);
    const PlayPeriod& period = seek().sourcePeriod;
    if (period.largeThan(sourcePoint.period)) {
        target.status = MediaRenderStatus::kOutdated;
    } else if (!period.equal(sourcePoint.period)) {
        target.status = MediaRenderStatus::kBehind;
        flushQueue();
    } else if (before < wanted && !isComplete()) {
        target.status = MediaRenderStatus::kNotReady;
    } else if (before == 0) {
        target.status = MediaRenderStatus::kEndOfStream;
    } else {
        fill(sourcePoint.getPtsUs(), target);
        target.status = MediaRenderStatus::kRendered;
    }
    return sound_.audioSize() != before;
}

// Silence before the clip begins and after it ends.
void AVSourceAudioQueue::fill(int64_t time, SourceAudioRenderTarget& target) {
    const AVSampleAttributes& format = target.getFormat();
    const int64_t early = std::max<int64_t>(-time, 0) * format.sampleRate / AV_TIME_BASE;
    const int lead =
        static_cast<int>(std::min<int64_t>(early, target.getSampleCount())) * format.frameBytes;
    const int wanted = target.getFrameSize();
    uint8_t* data = target.getFrameData();
    std::fill_n(data, lead, uint8_t{0});
    const int got = lead + sound_.readAudio(data + lead, wanted - lead);
    std::fill_n(data + got, wanted - got, uint8_t{0});
}

}  // namespace duzevuzuve
