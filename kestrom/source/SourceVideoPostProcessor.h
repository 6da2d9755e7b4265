#pragma once

#include "kestrom/media/filter/AVStreamFilter.h"
#include "kestrom/media/filter/VideoScaler.h"
#include "kestrom/media/filter/VideoStreamFpsLimiter.h"
#include "kestrom/source/SourceVideoRender.h"

namespace duzevuzuve {

// Brings decoded pictures to the size and rate that a video render asks for. Belongs to the thread
// that decodes.
class SourceVideoPostProcessor {
public:
    // True when the render's attributes have changed since the last look.
    bool checkPostProcessAttrFromRender(const SourceVideoRender& render);
    const SourceVideoRenderAttribute& attribute() const { return attribute_; }

    void updateResolution();
    void updateRate(int rate) { limiter_.setFps(rate); }
    void addPktPts(int64_t clipTime) { limiter_.addPktPts(clipTime); }

    // The receiver gets at most one frame, for the call.
    void limitAndScale(AVFrame* frame, AVStreamFilterDataReceiver* receiver);
    void scale(AVFrame* frame, AVStreamFilterDataReceiver* receiver);
    // With a seek's target in the clip's time; without one, the next frame is drawn in its time.
    void flush(int64_t target = AV_NOPTS_VALUE);

private:
    int generation_ = -1;
    SourceVideoRenderAttribute attribute_;
    VideoScaler scaler_;
    VideoStreamFpsLimiter limiter_;
};

}  // namespace duzevuzuve
