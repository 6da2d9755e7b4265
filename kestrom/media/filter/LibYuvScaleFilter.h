#pragma once

#include <memory>

#include "kestrom/media/filter/AVStreamFilter.h"
#include "kestrom/media/filter/FFmpegStreamFilter.h"

namespace duzevuzuve {

// Frames this close to the target in either direction aren't worth scaling.
constexpr int kScaleTolerance = 32;

// Shrinks pictures to a size as planar or semi-planar 4:2:0. Each output must be received before
// the next push.
class LibYuvScaleFilter : public AVStreamFilter {
public:
    LibYuvScaleFilter(int width, int height);

    int push(AVFrame* frame) override;
    int recv(AVFrame* frame) override;
    int flush() override;
    void close() override;

private:
    const AVFrame* toYuv420(AVFrame* frame);
    int scale(const AVFrame* frame);

    const int width_;
    const int height_;
    AVFramePtr output_ = newAVFrame();
    AVFramePtr converted_ = newAVFrame();
    FFmpegStreamFilter formatFilter_;  // for what libyuv can't convert
    bool hasOutput_ = false;
    bool ended_ = false;
};

}  // namespace duzevuzuve
