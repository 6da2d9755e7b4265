/*
 * Carries a film's frames through a queue from their owner's thread to the one that runs the
 * network, and keeps what was found under each frame's time. sendFrame() fills the queue and a
 * null frame closes it; runTask() takes one frame out, converts it and has it looked at. Results
 * are written under taskMutex_ and no longer once done_ is set, so after waitComplete() they can
 * be read without a lock.
 */
#include "kestrom/analysis/objects/YoloObjDetTask.h"

#include <chrono>
#include <thread>

#include "kestrom/core/TimeCost.h"
#include "kestrom/media/filter/FilterDescriptions.h"

namespace duzevuzuve {

void YoloObjDetTask::sendFrame(const AVFrame* frame, const std::function<bool()>& cancel) {
    if (!frame) {
        frames_.finish();
        return;
    }
    // Asks again after a failed wait, so that a stop or a cancellation gets through while the
    // queue stays full.
    while (!stopped_ && !cancel() && !frames_.waitUtilCanPush()) {
    }
    if (!stopped_) frames_.pushSafe(AVFramePtr(av_frame_clone(frame)));
}

void YoloObjDetTask::waitComplete(const std::function<bool()>& cancel) {
    while (!done_ && !stopped_ && !cancel()) {
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    std::lock_guard lock(taskMutex_);  // a frame that is being looked at comes to its end
    finish();
}

// Both callers hold taskMutex_. Whichever comes second finds done_ set, so the totals are logged
// once.
void YoloObjDetTask::finish() {
    if (done_) return;
    done_ = true;
    av_log(nullptr, AV_LOG_INFO, "YoloObjDetTask detectCost %f detectCount %d\n",
           static_cast<double>(detectCost_) / 1e6, detectCount_);
}

bool YoloObjDetTask::runTask(YoloModelDetector& detector) {
    std::lock_guard lock(taskMutex_);
    if (done_ || stopped_) return false;
    const AVFramePtr frame = frames_.popSafe(true);
    if (!frame) {
        // An empty queue isn't the end yet: true keeps the task in the runner's round until the
        // queue is closed and used up.
        if (!frames_.drained()) return true;
        finish();
        return false;
    }
    if (detector.isBuilded()) {
        prepare(detector, frame.get());
        detectObjects(detector, frame.get());
    } else {
        visualObjects_[frame->pts] = {};
    }
    ++detectCount_;
    return true;
}

// The network sees the whole picture upright, stretched to its input's size.
void YoloObjDetTask::prepare(const YoloModelDetector& detector, const AVFrame* frame) {
    if (prepared_) return;
    prepared_ = true;
    const int width = detector.inputWidth(), height = detector.inputHeight();
    if (frame->width == width && frame->height == height &&
        frame->format == detector.pixelFormat() && orientation_ == kOrientation0) {
        return;
    }
    const bool turned = isQuarterTurned(orientation_);
    std::string filter;
    // Scaling comes before turning, so a quarter turn swaps the sides: for an input of 640 x 384
    // the frame is scaled to 384 x 640 first.
    const auto scaleBy = [&](int factor) {
        filter += getFFmpegImageScaleDesc(frame, factor * (turned ? height : width),
                                          factor * (turned ? width : height)) +
                  ",";
    };
    // In two steps from much larger pictures, or most of their pixels would count for nothing.
    if (int64_t{frame->width} * frame->height / (int64_t{width} * height) >= 8) scaleBy(2);
    // For an input of 640 x 640, a frame of 1920 x 1080 has 5 times the pixels and takes this step
    // alone; 3840 x 2160 has 20 times and passes through 1280 x 1280 first.
    scaleBy(1);
    filter += getFFmpegImageRotateDesc(frame, orientation_);
    filter += "," + getFFmpegImageFormatDesc(frame, detector.pixelFormat());
    preFilter_ = std::make_unique<SafeFilter>(filter);
    // The proportions of the upright picture, which stretching loses: 1920 x 1080 with a quarter
    // turn gives 0.5625.
    const float aspect = static_cast<float>(frame->width) / static_cast<float>(frame->height);
    aspect_ = {turned ? 1 / aspect : aspect, 1};
}

void YoloObjDetTask::detectObjects(YoloModelDetector& detector, AVFrame* frame) {
    const TimeCostStatistic cost(&detectCost_);
    AVFrame* converted = preFilter_ ? preFilter_->sendRecvFrame(frame) : frame;
    if (!converted) return;
    const cv::Size size(detector.inputWidth(), detector.inputHeight());
    detector.detect(converted, [&](int64_t, const cv::Mat& candidates) {
        visualObjects_[frame->pts] = findMostVisible(candidates, size, aspect_);
    });
}

}  // namespace duzevuzuve
