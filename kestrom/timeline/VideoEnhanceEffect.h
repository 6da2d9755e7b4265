#pragma once

#include "kestrom/timeline/KeyFrameMapper.h"
#include "kestrom/timeline/PictureCorrection.h"
#include "kestrom/timeline/VideoEffect.h"

namespace duzevuzuve {

// "venhance": livelier colours, more contrast and sharpness at one touch. "filterprop" limits them
// to the left part of the frame, to compare. Every clip has one, switched off at first.
class VideoEnhanceEffect : public VideoEffect {
public:
    explicit VideoEnhanceEffect(std::weak_ptr<Timeline> timeline);

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    KeyFrameMapper<float> proportion_;
    std::unique_ptr<FullFramePainter> colors_;
    PictureCorrection correction_;
};

}  // namespace duzevuzuve
