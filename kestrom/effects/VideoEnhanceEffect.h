#pragma once

#include "kestrom/effects/KeyFrameMapper.h"
#include "kestrom/effects/PictureCorrection.h"
#include "kestrom/effects/VideoEffect.h"

namespace duzevuzuve {

// "venhance": livelier colours, more contrast and sharpness at one touch. "filterprop" limits them
// to the left part of the frame, to compare. Every clip has one, switched off at first.
class VideoEnhanceEffect : public VideoEffect {
public:
    explicit VideoEnhanceEffect(std::weak_ptr<EffectHost> host);

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    std::vector<int64_t> getNewProgramTimes() const override { return {0}; }
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    KeyFrameMapper<float> proportion_;
    std::unique_ptr<FullFramePainter> colors_;
    PictureCorrection correction_;
};

}  // namespace duzevuzuve
