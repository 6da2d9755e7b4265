#pragma once

#include "kestrom/vfx/VFXRendererBase.h"
#include "kestrom/vfx/VFXScene.h"
#include "kestrom/vfx/VlmSubtitle.h"

namespace Vlm {

// Plays a scene: runs the commands of one frame after the other and keeps what they share. Used by
// one thread at a time.
class VFXSceneRenderer {
public:
    VFXSceneRenderer(std::shared_ptr<const VFXScene> scene, VFXRendererBase& renderer)
        : scene_(std::move(scene)), renderer_(renderer) {}

    // What the host puts into the scene's numbered places; null empties one.
    void setImageSlot(int slot, std::shared_ptr<VFXBitmap> bitmap) {
        imageSlots_[slot] = std::move(bitmap);
    }
    void setTextSlot(int slot, const VlmSubtitle* text) { textSlots_[slot] = text; }

    // Microseconds. False when the scene has no frames.
    bool renderWithTime(int64_t t);
    // Forgets everything but the scene: slots, too.
    void clearCacheData();

    // The rest is for the commands. All of these answer null for what isn't there.
    const VFXScene& getScene() const { return *scene_; }
    VFXRendererBase& getRenderer() const { return renderer_; }
    int64_t getTime() const { return time_; }

    std::shared_ptr<VFXShader> getShader(uint64_t id);
    std::shared_ptr<VFXBitmap> getBitmap(uint64_t id);
    std::shared_ptr<VFXBitmap> getImageSlot(int slot) const;
    const VlmSubtitle* getTextSlot(int slot) const;

    std::shared_ptr<VFXCanvas> getCanvas(uint64_t id) const;
    std::shared_ptr<VFXCanvas> createCanvasIfNeed(uint64_t id, KGL::Extent2D size);

    // What meshes are drawn with until it changes, in later frames too.
    std::shared_ptr<VFXShader> currentShader;
    const std::shared_ptr<const VFXMesh> particleSquare =
        std::make_shared<VFXMesh>(makeRectangle(1));
    const std::shared_ptr<const VFXMesh> glyphSquare = std::make_shared<VFXMesh>(makeRectangle(2));

private:
    std::shared_ptr<VFXCanvas> findFreeCanvas(KGL::Extent2D size);

    const std::shared_ptr<const VFXScene> scene_;
    VFXRendererBase& renderer_;
    int64_t time_ = 0;

    std::map<uint64_t, std::shared_ptr<VFXShader>> shaders_;
    std::map<uint64_t, std::shared_ptr<VFXBitmap>> bitmaps_;
    std::map<uint64_t, std::shared_ptr<VFXCanvas>> canvases_;
    std::vector<std::shared_ptr<VFXCanvas>> canvasPool_;  // for scenes that don't keep theirs
    std::map<int, std::shared_ptr<VFXBitmap>> imageSlots_;
    std::map<int, const VlmSubtitle*> textSlots_;
};

}  // namespace Vlm
