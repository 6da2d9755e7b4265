#pragma once

#include <memory>
#include <span>

#include "kestrom/effects/FrameProgram.h"
#include "kestrom/effects/VideoTransition.h"

namespace duzevuzuve {

// A transition that blends two still frames, each pixel at its own place: fades, wipes and masks.
class ShaderTransition : public VideoTransition {
public:
    // All that there are.
    static std::span<const FrameProgram> getPrograms();

    ShaderTransition(std::weak_ptr<EffectHost> host, const FrameProgram& program);

    void deleteGpuResource(Graphic* graphic) override;

protected:
    bool doTickSource(VideoCommRenderEnv& env, int64_t t) override;
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoTransRenderInfo& info) override;

private:
    const FrameProgram& program_;
    std::unique_ptr<FrameProgramPainter> painter_;
};

}  // namespace duzevuzuve
