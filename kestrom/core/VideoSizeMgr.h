#pragma once

#include "kestrom/core/Extent2D.h"

namespace duzevuzuve {

// The size a timeline renders at: the largest one of the project's aspect ratio in the canvas.
class VideoSizeMgr {
public:
    bool updateVideoSizeRatio(KGL::Extent2D ratio);
    bool updateCanvasSize(KGL::Extent2D size);
    bool updateRenderRate(int rate);

    KGL::Extent2D getVideoSizeRatio() const { return ratio_; }
    KGL::Extent2D getCanvasSize() const { return canvasSize_; }
    KGL::Extent2D getVideoSize() const { return videoSize_; }
    int getRenderRate() const { return renderRate_; }

private:
    void updateVideoSize();

    KGL::Extent2D ratio_;
    KGL::Extent2D canvasSize_;
    KGL::Extent2D videoSize_;
    int renderRate_ = 0;
};

}  // namespace duzevuzuve
