/*
 * Stores the canvas size and render rate and reports which updates took effect.
 */
#include "kestrom/core/CanvasSizeMgr.h"

#include <algorithm>
#include <cstdlib>

namespace duzevuzuve {

bool CanvasSizeMgr::updateCanvasSize(KGL::Extent2D size) {
    if (size == canvasSize_) return false;
    canvasSize_ = size;
    return true;
}

bool CanvasSizeMgr::updateRenderRate(int rate) {
    // At 60, a measured 61 is ignored and 62 is taken.
    if (std::abs(rate - renderRate_) < 2) return false;
    renderRate_ = std::max(rate, 8);
    return true;
}

}  // namespace duzevuzuve
