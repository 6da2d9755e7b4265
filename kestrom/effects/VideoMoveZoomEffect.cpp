/*
 * Draws the picture through one matrix that scales and shifts it, worked out anew for each frame
 * from the effect's progress and four properties. No position is carried over from the frame
 * before.
 */
#include "kestrom/effects/VideoMoveZoomEffect.h"

#include <cmath>

#include "kestrom/graphics/StandardPainter.h"

namespace duzevuzuve {

VideoMoveZoomEffect::VideoMoveZoomEffect(std::weak_ptr<EffectHost> host)
    : VideoEffect(std::move(host)) {
    desc.name = "movezoom";
    desc.addProp("sposition", startPosition_);
    desc.addProp("movedelta", movement_);
    desc.addProp("szoom", startZoom_, 1, 100);
    desc.addProp("zoomdelta", zoomChange_, -100, 100);
}

bool VideoMoveZoomEffect::onCheckProp(const std::string& name, const PropValue& value) {
    if (name == "sposition") {
        startPosition_ = value.getVec2Value(-1);
    } else if (name == "movedelta") {
        movement_ = value.getVec2Value(-1);
    } else if (name == "szoom") {
        startZoom_ = value.getFloatValue(-1);
    } else if (name == "zoomdelta") {
        zoomChange_ = value.getFloatValue(-1);
    } else {
        return VideoEffect::onCheckProp(name, value);
    }
    return true;
}

MediaRenderState VideoMoveZoomEffect::doRender(VideoCommRenderEnv& env,
                                               VideoCustomRenderInfo& info) {
    const double t = getNormEffectTime(info.pts);
    // A zoom that runs below zero counts by its size, so the picture isn't turned over: 1 - 3 * 1
    // gives 2.
    const auto zoom = float(std::abs(startZoom_ + zoomChange_ * t));
    // The shift is scaled too: at zoom 1.5 a position of 0.2 lies at 0.3.
    const Eigen::Vector2f shift = zoom * (startPosition_ + float(t) * movement_);
    Eigen::Matrix4f place = Eigen::Vector4f(zoom, zoom, 1, 1).asDiagonal();
    place.block<2, 1>(0, 3) = shift;

    // The quad reaches from shift - zoom to shift + zoom. Zoom 1.5 with shift 0.3 leaves 1.2 and
    // covers the frame; zoom 1 with shift 0.1 leaves 0.9, a bare strip that needs clearing.
    const bool covers = zoom - shift.cwiseAbs().maxCoeff() >= 1;
    if (!covers) env.graphic->getKGLGraphic()->clearRenderTargetColor(info.target, {0, 0, 0, 0});
    StandardPainter* painter = env.graphic->getStandardPainter();
    painter->resetUniforms();
    painter->texPremultied = 1;
    painter->setMVP(&place);
    painter->draw(env.graphic->getStandardVertexBuffer(), info.getImage(0), info.target, nullptr,
                  painter->getGsoIndex(PipelineBlendState::copy));
    return {};
}

}  // namespace duzevuzuve
