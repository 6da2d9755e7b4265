#pragma once

#include "kestrom/graphics/Graphic.h"

namespace duzevuzuve {

// Targets that an effect keeps from frame to frame. Each gives a canvas-sized scratch target
// instead where one will do.

// As many pixels as the canvas, at another aspect.
class FixAspectTargetStore {
public:
    std::shared_ptr<KGLRenderTarget> getTarget(Graphic* graphic, float aspect);
    void deleteGpuResource(Graphic*) { target_ = nullptr; }

private:
    std::shared_ptr<KGLRenderTarget> target_;
    float aspect_ = -1;
    KGL::Extent2D canvasSize_;
};

// The size of another target.
class BackupTargetStore {
public:
    std::shared_ptr<KGLRenderTarget> getTarget(Graphic* graphic, const KGLRenderTarget* like);
    void deleteGpuResource(Graphic*) { target_ = nullptr; }

private:
    std::shared_ptr<KGLRenderTarget> target_;
};

// A picture's size, scaled down where it has many more pixels than the canvas.
class AutoScaleTargetStore {
public:
    // Answers whether the next target will be a new one.
    bool refreshSize(Graphic* graphic, KGL::Extent2D size);
    KGLRenderTarget* getTarget(Graphic* graphic, KGL::Extent2D size);
    void deleteGpuResource(Graphic*) { target_ = nullptr; }

private:
    std::shared_ptr<KGLRenderTarget> target_;
    KGL::Extent2D size_;
    KGL::Extent2D canvasSize_;
};

}  // namespace duzevuzuve
