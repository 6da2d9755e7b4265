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
        const int got = sound_.readAudio(target.getFrameData(), wanted);
        std::fill_n(target.getFrameData() + got, wanted - got, uint8_t{0});
        target.status = MediaRenderStatus::kRendered;
    }
    return sound_.audioSize() != before;
}

}  // namespace duzevuzuve
