#pragma once

#include <vector>

#include "kestrom/vfx/VFXBitmap.h"
#include "kestrom/vfx/VFXDataObjects.h"
#include "kestrom/vfx/VFXShader.h"

namespace Vlm {

// A picture that a scene draws into and reads later.
struct VFXCanvas : KGL::UniqueIdHelper<VFXCanvas> {
    KGL::Extent2D size;
    Eigen::Vector4f background = Eigen::Vector4f::Zero();
    std::shared_ptr<VFXBitmap> colorBitmap = std::make_shared<VFXBitmap>();

    bool dirty = false;         // to be cleared before the next draw
    KGL::Extent2D sizeOnGpu{};  // of its texture, before limits
};

// What the commands of a scene draw with. Canvases lie on each other: what is drawn goes into the
// one begun last, and with none of them into the frame.
class VFXRendererBase {
public:
    virtual ~VFXRendererBase() = default;

    virtual void loadBitmap(VFXBitmap& bitmap, const VFXTextureData& data,
                            const std::vector<uint8_t>& pixels) = 0;

    void CanvasBegin(std::shared_ptr<VFXCanvas> canvas);
    void CanvasEnd();

    virtual void drawMesh(const std::shared_ptr<const VFXMesh>& mesh,
                          const std::shared_ptr<VFXShader>& shader) = 0;
    // To be called after the last draw of a frame.
    virtual void finishFrame();

protected:
    virtual void activeCanvas(VFXCanvas& canvas) = 0;
    virtual void deactiveCanvas(VFXCanvas& canvas) = 0;
    // Null: the frame.
    VFXCanvas* getCanvas() const { return canvases_.empty() ? nullptr : canvases_.back().get(); }

private:
    std::vector<std::shared_ptr<VFXCanvas>> canvases_;
};

}  // namespace Vlm
