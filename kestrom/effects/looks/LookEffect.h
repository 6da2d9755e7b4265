#pragma once

#include <memory>

#include "kestrom/effects/FrameProgram.h"
#include "kestrom/effects/VideoEffect.h"

namespace duzevuzuve {

// A fixed look: one pass over the frame by a program from the tables, without properties.
class LookEffect : public VideoEffect {
public:
    // All that there are.
    static const std::vector<FrameProgram>& getPrograms();

    LookEffect(std::weak_ptr<EffectHost> host, const FrameProgram& program);

    void deleteGpuResource(Graphic* graphic) override;

protected:
    std::vector<int64_t> getNewProgramTimes() const override { return {0}; }
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    const FrameProgram& program_;
    std::unique_ptr<FrameProgramPainter> painter_;
};

// The tables, a file each: looks that change each colour by itself, those that ask prepared
// pictures for it, and those that redraw the frame from the pixels around each.
std::vector<FrameProgram> getColorLooks();
std::vector<FrameProgram> getPictureLooks();
std::vector<FrameProgram> getDrawnLooks();

// The program of a look that makes a new colour of each pixel's, "vec3 look(vec3 c)", and leaves
// its alpha as it is.
std::string colorShader(const std::string& look);

}  // namespace duzevuzuve
