#pragma once

#include <cstdint>

#include "kestrom/core/Extent2D.h"

namespace duzevuzuve {

// The canvas and the rate that media is prepared for. Each update returns whether it changed
// anything; small wobbles of the measured rate don't count.
class CanvasSizeMgr {
public:
    bool updateCanvasSize(KGL::Extent2D size);
    bool updateRenderRate(int rate);

    KGL::Extent2D getCanvasSize() const { return canvasSize_; }
    int getRenderRate() const { return renderRate_; }

private:
    KGL::Extent2D canvasSize_{720, 1280};
    int renderRate_ = 60;
};

}  // namespace duzevuzuve
