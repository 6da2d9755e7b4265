#pragma once

#include <memory>

#include "kestrom/media/filter/FFmpegStreamFilter.h"
#include "kestrom/media/filter/LibYuvScaleFilter.h"

namespace duzevuzuve {

// Brings decoded pictures down towards the size that will be shown, in a format that can be
// uploaded. Used by the video thread of one source.
class VideoScaler {
public:
    // 0 or less in either direction: no target.
    void checkResolution(int width, int height);
    // Returns the frame, untouched or with new content; its content is empty after a failure.
    AVFrame* scale(AVFrame* frame);
    void close();

private:
    bool isFarLarger(const AVFrame* frame) const;
    // Null for a frame that stays as it is.
    AVStreamFilter* findFilter(const AVFrame& frame);

    int width_ = 0;
    int height_ = 0;
    std::shared_ptr<LibYuvScaleFilter> yuvFilter_;
    std::shared_ptr<FFmpegStreamFilter> tenBitFilter_;
    std::shared_ptr<FFmpegStreamFilter> rgbaFilter_;
};

}  // namespace duzevuzuve
