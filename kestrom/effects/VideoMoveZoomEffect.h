#pragma once

#include "kestrom/effects/VideoEffect.h"

namespace duzevuzuve {

// "movezoom": a camera that moves evenly over the picture from the effect's start to its end.
// "sposition" and "szoom" say where it starts, "movedelta" and "zoomdelta" how far it goes; the
// frame reaches from -1 to 1. Key frames of these change nothing.
class VideoMoveZoomEffect : public VideoEffect {
public:
    explicit VideoMoveZoomEffect(std::weak_ptr<EffectHost> host);

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    Eigen::Vector2f startPosition_{0, 0};
    Eigen::Vector2f movement_{0, 0};
    double startZoom_ = 1;
    double zoomChange_ = 0;
};

}  // namespace duzevuzuve
