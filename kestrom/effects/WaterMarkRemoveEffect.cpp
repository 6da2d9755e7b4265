/*
 * Paints over a rectangle by blending, in each column, the pixels at its top and bottom edges. The
 * rectangle comes from setCoverArea() when the effect is nested in another, and otherwise from the
 * key-framed position and scale. doRender() builds the painter when it is missing, hands it the
 * rectangle and draws the whole frame.
 */
#include "kestrom/effects/WaterMarkRemoveEffect.h"

#include "kestrom/graphics/CoordinateSpace.h"

namespace duzevuzuve {

class WaterMarkRemoveEffect::Painter : public FullFramePainter {
public:
    // The rectangle hangs down from wmTl, as y points upwards. With wmTl.y 0.75 and wmSize.y 0.5
    // the bottom is 0.25, and a pixel at y 0.5 gets half of each edge's colour. Pixels outside
    // take the picture unchanged. A height of 0 covers nothing, since y can't be both above the
    // bottom and at most the top, so the division does no harm.
    Painter()
        : FullFramePainter(R"(
precision highp float;
varying vec2 uv;
uniform sampler2D tex0;
uniform vec2 wmTl;
uniform vec2 wmSize;

void main() {
    float top = wmTl.y, bottom = wmTl.y - wmSize.y;
    bool covered = uv.x >= wmTl.x && uv.x <= wmTl.x + wmSize.x &&
                   uv.y > bottom && uv.y <= top;
    vec4 above = texture2D(tex0, vec2(uv.x, covered ? top : uv.y));
    vec4 below = texture2D(tex0, vec2(uv.x, covered ? bottom : uv.y));
    gl_FragColor = covered ? mix(below, above, (uv.y - bottom) / wmSize.y) : above;
}
)") {
        // Registered by address, so what doRender() assigns to the members later reaches the
        // shader.
        uniforms_.addUniformValue("tex0", &tex_);
        uniforms_.addUniformValue("wmTl", &topLeft);
        uniforms_.addUniformValue("wmSize", &size);
        smooth = false;
    }

    UniformFloat2 topLeft;
    UniformFloat2 size;

private:
    UniformSampler tex_ = 0;
};

WaterMarkRemoveEffect::WaterMarkRemoveEffect(std::weak_ptr<EffectHost> host)
    : VideoTransformEffect(std::move(host)) {
    desc.name = "wmremove";
}

void WaterMarkRemoveEffect::setCoverArea(const Eigen::Vector2f& topLeft,
                                         const Eigen::Vector2f& size) {
    coverTopLeft_ = topLeft;
    coverSize_ = size;
}

MediaRenderState WaterMarkRemoveEffect::doRender(VideoCommRenderEnv& env,
                                                 VideoCustomRenderInfo& info) {
    if (!painter_) painter_ = std::make_shared<Painter>();
    // Nested, the rectangle is already in the shader's coordinates and needs no conversion.
    if (isNested()) {
        painter_->topLeft = coverTopLeft_;
        painter_->size = coverSize_;
    } else {
        const int64_t t = getEffectTime(info.pts);
        const Eigen::Vector2f size = getAffineScale(env, t);
        const Eigen::Vector2f middle = NCSToGCS(getAffineTranslate(env, t, info.duration));
        // From the middle, half the width to the left and half the height up: middle (0.5, 0.5)
        // and size (0.4, 0.2) give (0.3, 0.6).
        painter_->topLeft = Eigen::Vector2f(middle + Eigen::Vector2f(-size.x(), size.y()) / 2);
        painter_->size = size;
    }
    painter_->draw(env.graphic->getStandardVertexBuffer(), info.getImage(0), info.target, nullptr,
                   0);
    return {};
}

void WaterMarkRemoveEffect::deleteGpuResource(Graphic* graphic) {
    // The next doRender() builds it again.
    painter_ = nullptr;
    VideoTransformEffect::deleteGpuResource(graphic);
}

void* WaterMarkRemoveEffect::QueryInterface(std::string_view id) {
    return id == "wmremove" ? this : VideoTransformEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
