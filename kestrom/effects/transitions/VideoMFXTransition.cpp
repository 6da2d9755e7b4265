/*
 * Draws a transition as a stack of moved frames. The object keeps one entry of a static table, and
 * doRender() interpolates each node's zoom and shift at the current ratio, then draws the nodes in
 * order into one target, so that later ones lie on top.
 */
#include "kestrom/effects/transitions/VideoMFXTransition.h"

#include <cmath>

#include "kestrom/graphics/StandardPainter.h"

namespace duzevuzuve {
namespace {

constexpr auto kFrom = &VideoTransRenderInfo::from;
constexpr auto kTo = &VideoTransRenderInfo::to;

// A shift of 2 is the whole width, so 2.081 ends just past the edge; halfway through, the frame
// stands at about 1.04.
const VideoMFXTransition::Scene kScenes[] = {
    {"slidelr", {{kTo}, {.frame = kFrom, .shift = {0, 2.081f}}}},
    {"sliderl", {{kTo}, {.frame = kFrom, .shift = {0, -2.04472f}}}},
    {"zoomin", {{.frame = kTo, .zoom = {1.15985f, 1}}}},
};

}  // namespace

std::span<const VideoMFXTransition::Scene> VideoMFXTransition::getScenes() {
    return kScenes;
}

// Only a reference to the scene is kept, so it must outlive the transition.
VideoMFXTransition::VideoMFXTransition(std::weak_ptr<EffectHost> host, const Scene& scene)
    : VideoTransition(std::move(host)), scene_(scene) {
    desc.name = scene.type;
}

MediaRenderState VideoMFXTransition::doRender(VideoCommRenderEnv& env, VideoTransRenderInfo& info) {
    const auto progress = float(info.getTransitionRatio());
    for (const SceneNode& node : scene_.nodes) {
        const float zoom = std::lerp(node.zoom[0], node.zoom[1], progress);
        const float shift = std::lerp(node.shift[0], node.shift[1], progress);
        // std::lerp returns equal ends exactly, so a node that stays still passes this exact
        // comparison at every ratio.
        if (zoom == 1 && shift == 0) {
            env.graphic->drawUnchanged(info.*node.frame, info.target);
            continue;
        }
        Eigen::Matrix4f place = Eigen::Vector4f(zoom, zoom, 1, 1).asDiagonal();
        place(0, 3) = shift;
        StandardPainter* painter = env.graphic->getStandardPainter();
        painter->resetUniforms();
        painter->texPremultied = 1;
        painter->setMVP(&place);
        painter->draw(env.graphic->getStandardVertexBuffer(), info.*node.frame, info.target,
                      nullptr, painter->getGsoIndex(PipelineBlendState::copy));
    }
    return {};
}

}  // namespace duzevuzuve
