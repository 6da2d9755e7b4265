/*
 * Works out the render size from a canvas and an aspect ratio. A change of either recomputes it at
 * once, while the render rate is kept independently. The update methods return whether they took
 * the new value.
 */
#include "kestrom/core/VideoSizeMgr.h"

#include <algorithm>
#include <cstdlib>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/SizeUtils.h"

namespace duzevuzuve {

bool VideoSizeMgr::updateVideoSizeRatio(KGL::Extent2D ratio) {
    if (ratio == ratio_) return false;
    ratio_ = ratio;
    updateVideoSize();
    return true;
}

bool VideoSizeMgr::updateCanvasSize(KGL::Extent2D size) {
    if (size == canvasSize_) return false;
    canvasSize_ = size;
    updateVideoSize();
    return true;
}

bool VideoSizeMgr::updateRenderRate(int rate) {
    // Small wobbles are ignored: from 30, a rate of 32 changes nothing and 33 is taken.
    if (std::abs(rate - renderRate_) < 3) return false;
    renderRate_ = std::max(rate, 8);
    return true;
}

void VideoSizeMgr::updateVideoSize() {
    KGL::Extent2D size = canvasSize_;
    if (ratio_.width > 0 && ratio_.height > 0) {
        const double across = static_cast<double>(canvasSize_.width) / ratio_.width;
        const double down = static_cast<double>(canvasSize_.height) / ratio_.height;
        // The smaller scale is the one that fits. A 1920x1080 canvas with ratio 1:1 has scales
        // 1920 and 1080, so the width shrinks to 1080. Without a valid ratio the canvas size is
        // used.
        if (across > down) {
            size.width = static_cast<uint32_t>(down * ratio_.width);
        } else {
            size.height = static_cast<uint32_t>(across * ratio_.height);
        }
    }
    size = limitMinSize(size, 32);
    // A film a thousand times as wide as high would grow past what any GPU holds.
    constexpr uint32_t longest = 8192;
    videoSize_ = {std::min(size.width, longest), std::min(size.height, longest)};
    av_log(nullptr, AV_LOG_INFO, "videoSize changed to %d-%d\n", videoSize_.width,
           videoSize_.height);
}

}  // namespace duzevuzuve
