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
    void flush();

private:
    int generation_ = -1;
    SourceVideoRenderAttribute attribute_;
    VideoScaler scaler_;
    VideoStreamFpsLimiter limiter_;
};

}  // namespace duzevuzuve
