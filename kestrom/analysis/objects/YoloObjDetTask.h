#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>

#include "kestrom/analysis/objects/VisualObject.h"
#include "kestrom/analysis/objects/YoloModelDetector.h"
#include "kestrom/core/AVDataConcurrentQueue.h"
#include "kestrom/core/VideoOrientation.h"
#include "kestrom/media/filter/SafeFilter.h"

namespace duzevuzuve {

// The frames of one film in which objects are looked for. Its owner hands them over one by one and
// then a null one, waits, and reads what was found; meanwhile the YoloObjDetTaskRunner works.
class YoloObjDetTask {
public:
    explicit YoloObjDetTask(VideoOrientation orientation) : orientation_(orientation) {}

    // The owner's thread. A few frames wait in line, then this waits for room. The frame stays the
    // caller's.
    void sendFrame(const AVFrame* frame, const std::function<bool()>& cancel);
    // Until every frame is done, or the task is cancelled or stopped.
    void waitComplete(const std::function<bool()>& cancel);
    // By the frames' times. A frame in which nothing strikes the eye has an entry without a class.
    const std::map<int64_t, VisualObject>& visualObjects() const { return visualObjects_; }
    // Any thread: nothing more is looked for.
    void stop() { stopped_ = true; }

    // The runner's thread: looks at one frame at most. False once the task is over.
    bool runTask(YoloModelDetector& detector);

private:
    void finish();
    void prepare(const YoloModelDetector& detector, const AVFrame* frame);
    void detectObjects(YoloModelDetector& detector, AVFrame* frame);

    const VideoOrientation orientation_;
    AVDataConcurrentQueue<AVFrame> frames_;
    std::atomic<bool> stopped_ = false;
    std::atomic<bool> done_ = false;

    std::mutex taskMutex_;  // held while a frame is looked at; guards all below until done_
    std::map<int64_t, VisualObject> visualObjects_;
    bool prepared_ = false;
    std::unique_ptr<SafeFilter> preFilter_;  // null when frames come as the network wants them
    cv::Point2f aspect_ = {1, 1};
    int64_t detectCost_ = 0;  // us
    int detectCount_ = 0;
};

}  // namespace duzevuzuve
