/*
 * Draws a scene that moves the letters of a text one by one. Before a frame, doRender() has
 * checkFont() bring the glyphs up to date, as getDesignTime() needs their number. drawScene() then
 * hands letters_ to the filter, which reads text and glyphs through the VlmSubtitle methods.
 */
#include "kestrom/templates/scenes/Engine2SubtitleSticker.h"

#include <algorithm>

#include "kestrom/core/FFmpeg.h"

namespace Engine2 {

void Engine2SubtitleHelper::checkFont(Graphic* graphic, TextPainter& painter) {
    if (!painter.updateEngine2TextTexture(graphic, letters_)) return;
    // The entries hold texture numbers and measures of the former glyphs, so all are built again.
    // They go by codepoint: a letter that occurs twice in the text has one entry.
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
    // The pointer leads into characters_ and holds until checkFont() rebuilds the map or the
    // resources are deleted.
    return &characters_.at(letters_.text[size_t(index)]);
}

// How fast the scene plays may depend on the number of letters.
MediaRenderState Engine2SubtitleSticker::doRender(VideoCommRenderEnv& env,
                                                  VideoCustomRenderInfo& info) {
    letters_.checkFont(env.graphic, configer_.getPainter());
    return TextSticker::doRender(env, info);
}

int64_t Engine2SubtitleSticker::getDesignTime(int64_t t, int64_t duration) const {
    const int64_t letters = letters_.getTextLength();
    // Zero letters or a zero duration leave no pace per letter, and textDuration below must not be
    // 0 as it is the divisor.
    if (!characterDuration_ || !sceneDuration_ || !letters)
        return TextSticker::getDesignTime(t, duration);
    changeTimeToApplyPlayMode(t, duration, getDesignSpan());
    // Ten letters of 100,000 take 1,000,000; if the scene's part is 500,000, a t of 200,000 lies
    // 100,000 after windowStart_. The property may be as large as int64_t allows, hence the cap
    // before multiplying.
    const int64_t textDuration = letters * std::min(characterDuration_, kFarthestUs);
    return windowStart_ +
           std::max<int64_t>(av_rescale_rnd(t, sceneDuration_, textDuration, AV_ROUND_DOWN), 0);
}

bool Engine2SubtitleSticker::drawScene(VideoCommRenderEnv&, const VideoCustomRenderInfo& info,
                                       int64_t designTime) {
    return filter_->drawSceneSubtitle(designTime, &letters_, info.target->getUniqueID(),
                                      getMaterialHandle());
}

void Engine2SubtitleSticker::deleteGpuResource(Graphic* graphic) {
    letters_.deleteGpuResources();
    TextSticker::deleteGpuResource(graphic);
}

}  // namespace Engine2
