/*
 * Ties one scene to the renderer that plays it and to the bridge that carries its draws to the
 * GPU, all behind VlmFilter. Settings for drawing go to the bridge, pictures and the time to the
 * renderer. The graphic interface has to be set before the first draw, since the bridge draws
 * nothing without one.
 */
#pragma once

#include "kestrom/vfx/CustomGraphicRender.h"
#include "kestrom/vfx/VFXSceneRenderer.h"
#include "kestrom/vfx/VlmFilter.h"

namespace Vlm {

class FilterImplement : public VlmFilter {
public:
    // The renderer is built from the member scene_, as the parameter is already moved from by
    // then.
    explicit FilterImplement(std::shared_ptr<const VFXScene> scene)
        : scene_(std::move(scene)), renderer_(scene_, bridge_) {}

    void setGraphicApi(VlmGraphicApi* api) override { bridge_.setGraphicApi(api); }
    void setClientMatrix(const Eigen::Matrix4f& matrix) override {
        bridge_.setClientMatrix(matrix);
    }
    void setUserParams(const std::map<int, float>& params) override;

    bool drawSceneFilter(int64_t t, uint32_t image, uint32_t target) override;
    bool drawSceneTransition(int64_t t, uint32_t first, uint32_t second, uint32_t target,
                             uint32_t material) override;
    bool drawEffect(int64_t t, bool firstInSlot0, uint32_t first, uint32_t second, uint32_t target,
                    uint32_t material) override;
    bool drawSceneSubtitle(int64_t t, VlmSubtitle* subtitle, uint32_t target,
                           uint32_t material) override;
    bool drawEEEngine(int64_t t, const std::vector<VlmSlotInfo>& slots, uint32_t target) override;

    void deleteGpuResource() override;

    bool showsPictures() const override;
    float getSceneDuration() const override { return scene_->getDuration(); }
    const std::string& getScenePath() const override { return scene_->getPath(); }

private:
    void setSlot(int slot, uint32_t texture);
    void setMaterial(uint32_t material);
    bool draw(int64_t t, uint32_t target);

    // The order of these three matters: members are made in the order of declaration, and
    // renderer_ needs both others.
    const std::shared_ptr<const VFXScene> scene_;
    CustomGraphicRender bridge_;
    VFXSceneRenderer renderer_;
    // By slot number, shared with the renderer.
    std::map<int, std::shared_ptr<VFXBitmap>> slots_;
    int firstSlot_ = -1;  // the one that first pictures go to, once there was any
};

}  // namespace Vlm
