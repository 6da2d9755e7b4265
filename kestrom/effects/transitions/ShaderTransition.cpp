/*
 * Draws transitions whose whole effect is one shader over the two frames. join() wraps a blending
 * function into a program, and kPrograms pairs the programs with type names and mask pictures.
 * Each transition refers to its table entry and owns a painter, built ahead of the cut by
 * doTickSource() or, failing that, by the first doRender(). Leaving the retention range drops the
 * painter again.
 */
#include "kestrom/effects/transitions/ShaderTransition.h"

namespace duzevuzuve {
namespace {

// A program is a function that joins the pixels of both frames.
std::string join(const std::string& function) {
    // For a frame of 16 by 9 the factors are 1 and 0.5625, so x runs from -0.5 to 0.5 and y from
    // about -0.28 to 0.28.
    return R"(
// Where the point lies from the centre. The frame's longer side keeps its length, so that circles
// and angles are true.
vec2 fromCentre() {
    float aspect = resolution.x / resolution.y;
    return (uv - 0.5) * vec2(min(aspect, 1.0), min(1.0 / aspect, 1.0));
}
)" + function +
           R"(
void main() { gl_FragColor = join(texture2D(tex0, uv), texture2D(tex1, uv)); }
)";
}

// A point changes when progress passes its share of the full turn, softened over edge, which is
// 2.5 degrees. At a quarter turn the old clip stays until 0.25 and is gone at about 0.257.
const std::string kClock = join(R"(
vec4 join(vec4 from, vec4 to) {
    const float pi = 3.14159, edge = 1.0 / 144.0;
    vec2 p = -fromCentre();
    float turn = (atan(p.x, p.y) + pi) / (2.0 * pi);  // clockwise from the top
    return mix(to, from, clamp((turn + edge - progress) / edge, 0.0, 1.0));
}
)");

// The factor makes the radius 1 in the corners of a square frame. In one of 16 by 9 the corners
// lie at about 0.81, so the circle has covered all of it before progress reaches 1.
const std::string kCircle = join(R"(
vec4 join(vec4 from, vec4 to) {
    const float edge = 0.01;
    float radius = length(fromCentre()) * 1.41421;
    return mix(to, from, clamp((radius + edge - progress) / edge, 0.0, 1.0));
}
)");

const std::string kFade = join("vec4 join(vec4 from, vec4 to) { return mix(from, to, progress); }");

// The mask says for each point from which progress on it shows the next clip.
const std::string kStretchedMask = join(R"(
vec4 join(vec4 from, vec4 to) {
    return texture2D(tex2, vec2(uv.x, 1.0 - uv.y)).r < progress ? to : from;
}
)");

// The same with a square mask that keeps its shape: its middle covers the frame.
const std::string kSquareMask = join(R"(
vec4 join(vec4 from, vec4 to) {
    vec2 p = 0.5 + fromCentre() * vec2(1.0, -1.0);
    return texture2D(tex2, p).r < progress ? to : from;
}
)");

std::string flash(const std::string& color) {
    // The halves meet in the plain colour at 0.5; at 0.25 and 0.75 it has half the weight.
    return join("const vec4 middle = vec4(vec3(" + color + R"(), 1.0);

vec4 join(vec4 from, vec4 to) {
    return progress < 0.5 ? mix(from, middle, 2.0 * progress)
                          : mix(middle, to, 2.0 * progress - 1.0);
}
)");
}

// The two frames are tex0 and tex1, so a mask is tex2. The table must stay below the strings it
// copies, as a file's globals are initialised from top to bottom.
const FrameProgram kPrograms[] = {
    {"clockshow", kClock},
    {"roundshow", kCircle},
    {"dissolve", kFade},
    {"dissolveblind", kStretchedMask, {4}},
    {"dissolveheart", kSquareMask, {5}},
    {"dissolvemosaic", kSquareMask, {33}},
    {"dissolveround", kSquareMask, {34}},
    {"flashblack", flash("0.0")},
    {"flashwhite", flash("1.0")},
};

}  // namespace

std::span<const FrameProgram> ShaderTransition::getPrograms() {
    // The view stays valid because the table lives as long as the program, which the transitions'
    // references rely on too.
    return kPrograms;
}

ShaderTransition::ShaderTransition(std::weak_ptr<EffectHost> host, const FrameProgram& program)
    : VideoTransition(std::move(host)), program_(program) {
    desc.name = program.type;
}

// Building the program takes longer than a frame: it's drawn small and unseen while the cut is
// still ahead.
bool ShaderTransition::doTickSource(VideoCommRenderEnv& env, int64_t t) {
    // Goes first, as it drops the painter outside the retention range; the check below then keeps
    // it from being built again there.
    const bool runs = VideoTransition::doTickSource(env, t);
    if (runs || painter_ || !getRange().getRetentionRange().isInRange(t)) return runs;
    painter_ = std::make_unique<FrameProgramPainter>(program_);
    const KGL::Extent2D size{20, 12};
    const auto frame = env.graphic->getKGLGraphic()->createRenderTarget(size);
    const auto target = env.graphic->getKGLGraphic()->createRenderTarget(size);
    // One texture serves as both clips, since only the building matters and the result is thrown
    // away.
    painter_->drawFrames(*env.graphic, {frame->colorTexture.get(), frame->colorTexture.get()},
                         target.get());
    return false;
}

MediaRenderState ShaderTransition::doRender(VideoCommRenderEnv& env, VideoTransRenderInfo& info) {
    // Playback may start inside the transition, with no earlier tick to prepare the painter.
    if (!painter_) painter_ = std::make_unique<FrameProgramPainter>(program_);
    painter_->progress = float(info.getTransitionRatio());
    if (!painter_->drawFrames(*env.graphic, {info.from, info.to}, info.target)) {
        info.directDraw(env);
    }
    return {};
}

void ShaderTransition::deleteGpuResource(Graphic* graphic) {
    painter_ = nullptr;
    VideoTransition::deleteGpuResource(graphic);
}

}  // namespace duzevuzuve
