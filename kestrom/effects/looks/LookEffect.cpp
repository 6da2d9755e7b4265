/*
 * Runs one program from the look tables over the frame. getPrograms() joins the three tables, and
 * each effect refers to its entry there, building a painter at the first render and again after a
 * release.
 */
#include "kestrom/effects/looks/LookEffect.h"

#include <algorithm>
#include <iterator>

namespace duzevuzuve {

const std::vector<FrameProgram>& LookEffect::getPrograms() {
    // Built at the first call and never changed, as effects keep references into it. That call
    // must come after static initialisation: the picture looks copy strings from namespace scope.
    static const std::vector<FrameProgram> programs = [] {
        std::vector<FrameProgram> all;
        for (auto&& looks : {getColorLooks(), getPictureLooks(), getDrawnLooks()}) {
            std::ranges::copy(looks, std::back_inserter(all));
        }
        return all;
    }();
    return programs;
}

LookEffect::LookEffect(std::weak_ptr<EffectHost> host, const FrameProgram& program)
    : VideoEffect(std::move(host)), program_(program) {
    desc.name = program.type;
}

MediaRenderState LookEffect::doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) {
    if (!painter_) painter_ = std::make_unique<FrameProgramPainter>(program_);
    painter_->progress = float(getNormEffectTime(info.pts));
    // Microseconds to seconds, divided as double before the precision drops to float: 1500000
    // becomes 1.5.
    painter_->seconds = float(double(getEffectTime(info.pts)) / 1e6);
    // If the program can't draw, the picture goes through without the look.
    if (!painter_->drawFrames(*env.graphic, {info.getImage(0)}, info.target)) info.directDraw(env);
    return {};
}

void LookEffect::deleteGpuResource(Graphic* graphic) {
    painter_ = nullptr;
    VideoEffect::deleteGpuResource(graphic);
}

std::string colorShader(const std::string& look) {
    // The text comes before main(), so it may bring helpers and constants along with look().
    return look + R"(
void main() {
    vec4 color = texture2D(tex0, uv);
    color = straight(color);
    color.rgb = look(color.rgb);
    gl_FragColor = multiplied(color);
}
)";
}

}  // namespace duzevuzuve
