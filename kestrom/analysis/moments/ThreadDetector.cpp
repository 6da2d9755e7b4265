/*
 * Passes frames through a bounded queue to a detector that works on its own thread. sendFrame()
 * fills the queue, and the thread's loop empties it until it is drained or told to quit.
 */
#include "kestrom/analysis/moments/ThreadDetector.h"

#include "kestrom/core/TimeCost.h"

namespace duzevuzuve {

ThreadDetector::ThreadDetector(std::unique_ptr<DetectCommon> detector)
    : detector_(std::move(detector)) {
    threadName_ = "detector";
    startThread();
}

void ThreadDetector::sendFrame(const AVFrame* frame) {
    while (!isQuit() && !frames_.waitUtilCanPush()) {
    }
    // The clone holds its own reference to the pixels, so the caller may let go of the frame at
    // once.
    if (!isQuit()) frames_.pushSafe(AVFramePtr(av_frame_clone(frame)));
}

void ThreadDetector::finish() {
    // The queue must be closed first, or the loop would wait for more frames and the thread would
    // not end.
    frames_.finish();
    waitThreadExit();
}

void ThreadDetector::threadLoopInternal() {
    int64_t cost = 0;  // us
    while (!isQuit() && !frames_.drained()) {
        const AVFramePtr frame = frames_.popSafe(true);
        if (!frame) continue;
        const TimeCostStatistic statistic(&cost);
        detector_->detect(frame.get());
        ++loopCount_;
    }
    av_log(nullptr, AV_LOG_INFO, "analyse detectCost %f detectCount %lld\n", double(cost) / 1e6,
           static_cast<long long>(loopCount_));
}

}  // namespace duzevuzuve
