/*
 * Works out two results from the surface, content and largest sizes: how many pixels to draw, and
 * where on the surface the picture goes. The header's setters all pass through change(), which
 * stores a new size and has update() recompute both, so the getters never read a stale value.
 */
#include "kestrom/playback/SurfaceViewportCalculator.h"

#include <algorithm>

#include "kestrom/core/SizeUtils.h"

extern "C" {
#include <libavutil/log.h>
}

namespace duzevuzuve {

void SurfaceViewportCalculator::change(KGL::Extent2D& size, KGL::Extent2D newSize) {
    if (size == newSize) return;
    size = newSize;
    update();
}

void SurfaceViewportCalculator::update() {
    const auto [width, height] = realSurfaceSize_;
    const auto [contentWidth, contentHeight] = contentSize_;
    limitedSize_ = limitPixels(realSurfaceSize_, maxSize_);
    // Before the first frame there is no content to fit in.
    if (contentWidth == 0 || contentHeight == 0) {
        viewport_ = {0, 0, float(width), float(height)};
        return;
    }
    const double byWidth = double(width) / contentWidth;
    const double byHeight = double(height) / contentHeight;
    auto fittedWidth = width;
    auto fittedHeight = height;
    // The smaller scale wins, so the whole picture stays visible. Content of 1920x1080 on a
    // 1080x1920 surface gives scales of 0.5625 and about 1.78: the width stays 1080, the height
    // becomes 607.
    if (byWidth <= byHeight)
        fittedHeight = std::min(uint32_t(byWidth * contentHeight), height);
    else
        fittedWidth = std::min(uint32_t(byHeight * contentWidth), width);
    // Both halves are unsigned integer divisions, so an odd rest puts the extra pixel after the
    // picture: (1920 - 607) / 2 is 656, which leaves 657 below. The std::min above keeps the
    // differences from wrapping around.
    viewport_ = {float((width - fittedWidth) / 2), float((height - fittedHeight) / 2),
                 float(fittedWidth), float(fittedHeight)};
    av_log(nullptr, AV_LOG_INFO,
           "SurfaceViewportCalculator realWSize(%dx%d)-limitWSize(%dx%d)-contentSize(%dx%d)\n",
           width, height, limitedSize_.width, limitedSize_.height, contentWidth, contentHeight);
    av_log(nullptr, AV_LOG_INFO, "SurfaceViewportCalculator viewport(%f-%f, %f-%f)\n", viewport_.x,
           viewport_.y, viewport_.width, viewport_.height);
}

}  // namespace duzevuzuve
