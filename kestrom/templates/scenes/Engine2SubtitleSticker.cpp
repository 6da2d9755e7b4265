#include "kestrom/templates/scenes/Engine2SubtitleSticker.h"

#include <algorithm>

#include "kestrom/core/FFmpeg.h"

using namespace duzevuzuve;

namespace Engine2 {

void Engine2SubtitleHelper::checkFont(Graphic* graphic, TextPainter& painter) {
    if (!painter.updateEngine2TextTexture(graphic, letters_)) return;
    characters_.clear();
    for (const auto& [codepoint, glyph] : letters_.characters) {
        Character& character = characters_[codepoint];
        character.texture = glyph.texture ? glyph.texture->getUniqueID() : 0;
        character.x = glyph.left, character.y = glyph.bottom;
        character.width = glyph.width, character.height = glyph.height;
        character.advance = glyph.advance;
    }
}

uint32_t Engine2SubtitleHelper::getColorTexHandle() const {
    return letters_.color ? letters_.color->getUniqueID() : 0;
}

const Vlm::VlmFontCharacter* Engine2SubtitleHelper::getFontCharacter(int index) const {
    return &characters_.at(letters_.text[size_t(index)]);
}

Engine2SubtitleSticker::Engine2SubtitleSticker(std::weak_ptr<EffectHost> host)
    : VideoEngine2Effect(std::move(host), "eng2stlsticker", kEngineTextSticker) {
    TextAttributeConfiger::addSubtitleProp(desc);
}

bool Engine2SubtitleSticker::onCheckProp(const std::string& name, const PropValue& value) {
    return configer_.onCheckSubtitleProp(name, value) ||
           VideoEngine2Effect::onCheckProp(name, value);
}

bool Engine2SubtitleSticker::onCheckStrProp(const std::string& name, const PropStrValue& value) {
    return configer_.onCheckSubtitleStrProp(name, value) ||
           VideoEngine2Effect::onCheckStrProp(name, value);
}

void* Engine2SubtitleSticker::QueryInterface(std::string_view id) {
    return id == "textconfiger" ? &configer_ : VideoEngine2Effect::QueryInterface(id);
}

bool Engine2SubtitleSticker::somethingDirty() {
    return configer_.getPainter().isDirty() || VideoEngine2Effect::somethingDirty();
}

// How fast the scene plays may depend on the number of letters.
MediaRenderState Engine2SubtitleSticker::doRender(VideoCommRenderEnv& env,
                                                  VideoCustomRenderInfo& info) {
    letters_.checkFont(env.graphic, configer_.getPainter());
    return VideoEngine2Effect::doRender(env, info);
}

int64_t Engine2SubtitleSticker::getDesignTime(int64_t t, int64_t duration) const {
    const int64_t letters = letters_.getTextLength();
    if (!characterDuration_ || !sceneDuration_ || !letters)
        return VideoEngine2Effect::getDesignTime(t, duration);
    changeTimeToApplyPlayMode(t, duration, getDesignSpan());
    const int64_t textDuration = letters * std::min(characterDuration_, kFarthestUs);
    return window_.getStartUs() +
           std::max<int64_t>(av_rescale_rnd(t, sceneDuration_, textDuration, AV_ROUND_DOWN), 0);
}

bool Engine2SubtitleSticker::drawScene(VideoCommRenderEnv&, const VideoCustomRenderInfo& info,
                                       int64_t designTime) {
    return filter_->drawSceneSubtitle(designTime, &letters_, info.target->getUniqueID(),
                                      getMaterialHandle());
}

void Engine2SubtitleSticker::deleteGpuResource(Graphic* graphic) {
    letters_.deleteGpuResources();
    VideoEngine2Effect::deleteGpuResource(graphic);
}

}  // namespace Engine2
