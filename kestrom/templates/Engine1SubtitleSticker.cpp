#include "kestrom/templates/Engine1SubtitleSticker.h"

#include "kestrom/graphics/StandardPainter.h"

using namespace duzevuzuve;

namespace Engine1 {

Engine1SubtitleSticker::Engine1SubtitleSticker(std::weak_ptr<EffectHost> host)
    : VideoEngine1Effect(std::move(host), "eng1stlsticker", kEngineTextSticker) {
    TextAttributeConfiger::addSubtitleProp(desc);
}

bool Engine1SubtitleSticker::onCheckProp(const std::string& name, const PropValue& value) {
    return configer_.onCheckSubtitleProp(name, value) ||
           VideoEngine1Effect::onCheckProp(name, value);
}

bool Engine1SubtitleSticker::onCheckStrProp(const std::string& name, const PropStrValue& value) {
    return configer_.onCheckSubtitleStrProp(name, value) ||
           VideoEngine1Effect::onCheckStrProp(name, value);
}

void* Engine1SubtitleSticker::QueryInterface(std::string_view id) {
    return id == "textconfiger" ? &configer_ : VideoEngine1Effect::QueryInterface(id);
}

bool Engine1SubtitleSticker::somethingDirty() {
    return configer_.getPainter().isDirty() || VideoEngine1Effect::somethingDirty();
}

bool Engine1SubtitleSticker::drawTheme(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info) {
    KGLTexture* text = getText(env.graphic);
    if (!text) return true;
    VideoCustomRenderInfo filled = info;
    filled.restartImages(text);
    filled.addImages(getSlotPictures(env));
    filled.addImages(info.images);
    const auto [time, duration] = getEffectTimePoint(info.pts);
    return renderEngineImage(env, filled, time, duration);
}

KGLTexture* Engine1SubtitleSticker::getText(Graphic* graphic) {
    if (configer_.getPainter().updateEngine1TextTexture(graphic, text_)) mirroredText_ = nullptr;
    const TextureLayout layout{.flip = vmirror_, .mirror = hmirror_};
    if (!text_ || layout == TextureLayout()) return text_.get();
    if (!mirroredText_ || layout != layout_) {
        mirroredText_ = graphic->getKGLGraphic()->createRenderTarget(text_->size);
        if (!mirroredText_) return nullptr;
        layout_ = layout;
        StandardPainter* painter = graphic->getStandardPainter();
        painter->resetUniforms();
        painter->texPremultied = text_->premultiplied;
        painter->draw(graphic->getStandardVertexBuffer(layout), text_.get(), mirroredText_.get(),
                      nullptr, painter->getGsoIndex(PipelineBlendState::copy));
    }
    return mirroredText_->colorTexture.get();
}

void Engine1SubtitleSticker::deleteGpuResource(Graphic* graphic) {
    text_ = nullptr;
    mirroredText_ = nullptr;
    VideoEngine1Effect::deleteGpuResource(graphic);
}

}  // namespace Engine1
