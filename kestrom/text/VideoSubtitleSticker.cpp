/*
 * Draws a caption as textured strips, laid out for the size it will have on the frame. A new line
 * height goes to the transformer, other properties to the configer or the base class. Each render
 * reads these back, brings the strips up to date and draws them in turn. It leaves their size in a
 * snapshot, while getTextNormSize measures the present text by itself.
 */
#include "kestrom/text/VideoSubtitleSticker.h"

#include "kestrom/core/SizeUtils.h"

namespace duzevuzuve {
namespace {

// Sizes are told for a line that can be read, even while the caption's own can't.
float getMeasuredLineHeight(float lineHeight) {
    return lineHeight < 0.01f ? 0.1f : lineHeight;
}

}  // namespace

VideoSubtitleSticker::VideoSubtitleSticker(std::weak_ptr<EffectHost> host)
    : VideoSticker(std::move(host)) {
    desc.name = "subtitle";
    desc.addProp("lineHeight", 0.1f, 0.01f, 20.f);
    TextAttributeConfiger::addSubtitleProp(desc);
}

bool VideoSubtitleSticker::onCheckProp(const std::string& name, const PropValue& value) {
    if (name == "lineHeight") {
        transformer_.setLineCanvasHeightRatio(value.getFloatValue(-1));
        return true;
    }
    return configer_.onCheckSubtitleProp(name, value) || VideoSticker::onCheckProp(name, value);
}

bool VideoSubtitleSticker::onCheckStrProp(const std::string& name, const PropStrValue& value) {
    return configer_.onCheckSubtitleStrProp(name, value);
}

Eigen::Vector2f VideoSubtitleSticker::getTextNormSize() const {
    // A configer of its own, filled from the properties, leaves the painter that doRender works
    // with untouched.
    TextAttributeConfiger text;
    text.copyFrom(*this);
    return text.getPainter().getNormalTextSize(
        getMeasuredLineHeight(float(getFloatVal("lineHeight"))));
}

MediaRenderState VideoSubtitleSticker::doRender(VideoCommRenderEnv& env,
                                                VideoCustomRenderInfo& info) {
    const TimePoint point = getEffectTimePoint(info.pts);
    transformer_.setCanvasAspect(getSizeRatio(info.target->size, kOrientation0));
    setAffineInfo(env, transformer_, point.first, false);

    const float lineHeight = transformer_.getLineCanvasHeightRatio();
    TextPainter& painter = configer_.getPainter();
    // The scale comes from setAffineInfo, so that call has to go first. A line height of 0.1 at
    // scale 2 on a target 1080 pixels high asks for 216 pixels.
    painter.setRealFontSize(lineHeight * transformer_.getAffineInfo().scale.y() *
                            info.target->size.height);
    painter.updateNormalTextLayoutTexture(env.graphic, transformer_, strips_);
    transformer_.applyAffine();  // a moving caption asks for its size before it is drawn
    // A line height of 0.005 counts as 0.1 here, so three lines are 0.3 high, and an aspect of 4
    // makes them 1.2 wide.
    const float height = getMeasuredLineHeight(lineHeight) * transformer_.getLineCount();
    normSize_.set({transformer_.getVideoAspect() * height, height});

    for (MeshTextureMap& strip : strips_) {
        drawSticker(env, info, transformer_, point, strip.texture.get(),
                    strip.meshes.getVertexBuffer(vmirror_, hmirror_));
    }
    return {};
}

void VideoSubtitleSticker::deleteGpuResource(Graphic* graphic) {
    strips_.clear();
    VideoSticker::deleteGpuResource(graphic);
}

void* VideoSubtitleSticker::QueryInterface(std::string_view id) {
    if (id == "subtitle") return this;
    if (id == "textconfiger") return &configer_;
    return VideoSticker::QueryInterface(id);
}

}  // namespace duzevuzuve
