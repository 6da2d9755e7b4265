#pragma once

#include "kestrom/core/EngineSettings.h"
#include "kestrom/core/Extent2D.h"
#include "kestrom/kgl/Geometry.h"

namespace duzevuzuve {

// Fits the picture into the preview's surface, with bars where the shapes differ. All sizes are
// pixels.
class SurfaceViewportCalculator {
public:
    void setRealSurfaceSize(KGL::Extent2D size) { change(realSurfaceSize_, size); }
    void setContentSize(KGL::Extent2D size) { change(contentSize_, size); }
    void setMaxSize(KGL::Extent2D size) { change(maxSize_, size); }

    KGL::Extent2D maxSize() const { return maxSize_; }
    // What the timeline should draw for this surface: no more pixels than the largest size.
    KGL::Extent2D limitedSize() const { return limitedSize_; }
    const KGL::Viewport& viewport() const { return viewport_; }

private:
    void change(KGL::Extent2D& size, KGL::Extent2D newSize);
    void update();

    KGL::Extent2D realSurfaceSize_;
    KGL::Extent2D contentSize_;
    KGL::Extent2D maxSize_ = getMaxPreviewSize();
    KGL::Extent2D limitedSize_;
    KGL::Viewport viewport_;
};

}  // namespace duzevuzuve
