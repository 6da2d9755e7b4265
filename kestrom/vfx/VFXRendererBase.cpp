/*
 * Keeps the stack of open canvases and tells the derived renderer when one begins or ends.
 */
#include "kestrom/vfx/VFXRendererBase.h"

namespace Vlm {

void VFXRendererBase::CanvasBegin(std::shared_ptr<VFXCanvas> canvas) {
    // Called before the push, so getCanvas() still gives the canvas below; deactiveCanvas()
    // likewise runs before the pop.
    activeCanvas(*canvas);
    canvases_.push_back(std::move(canvas));
}

void VFXRendererBase::CanvasEnd() {
    if (canvases_.empty()) return;
    deactiveCanvas(*canvases_.back());
    canvases_.pop_back();
}

void VFXRendererBase::finishFrame() {
    while (!canvases_.empty()) CanvasEnd();  // a frame may leave some open
}

}  // namespace Vlm
