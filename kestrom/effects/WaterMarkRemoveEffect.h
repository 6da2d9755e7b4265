#pragma once

#include <memory>

#include "kestrom/effects/VideoTransformEffect.h"
#include "kestrom/graphics/FullFramePainter.h"

namespace duzevuzuve {

// "wmremove": covers a rectangle, for instance a logo in the film. Each of its columns runs from
// the colour at the rectangle's top edge to the one at its bottom edge. "position" is the middle of
// the rectangle, "scale" its size as a part of the frame's.
class WaterMarkRemoveEffect : public VideoTransformEffect {
public:
    explicit WaterMarkRemoveEffect(std::weak_ptr<EffectHost> host);

    // Inside another effect, which says before each frame what to cover: from 0 to 1 across the
    // frame, y upwards.
    void setCoverArea(const Eigen::Vector2f& topLeft, const Eigen::Vector2f& size);

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    std::vector<int64_t> getNewProgramTimes() const override { return {0}; }
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    class Painter;

    std::shared_ptr<Painter> painter_;
    // The render thread's, while nested.
    Eigen::Vector2f coverTopLeft_{0, 1};
    Eigen::Vector2f coverSize_{1, 1};
};

}  // namespace duzevuzuve
