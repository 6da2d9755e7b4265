// How a text reads and looks.
#include <algorithm>

#include "kestrom/app/UxEngineEffects.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/clip/JqPlayerClip.h"
#include "platform/Fonts.h"

using namespace lumbrey;
using Kind = JqMediaType;

OrielTextAttributeConfiger& JqPlayerClip::text() const {
    switch (mediaType) {
        case Kind::kSubtitle:
            return orNone(orNone(subtitleClip).getTextAttributeConfiger());
        case Kind::kDynSubtitle:
            return orNone(orNone(dynSubtitleClip).getTextAttributeConfiger());
        case Kind::kFxSubtitle:
        case Kind::kTextWatermark:
            return orNone(orNone(engineSubtitleClip).getTextAttributeConfiger());
        default:
            return none<OrielTextAttributeConfiger>();
    }
}

void JqPlayerClip::setClipText(std::optional<std::string> words) {
    clipText = std::move(words);
    if (!clipText()) return;
    textlineCount = double(std::ranges::count(*clipText(), '\n') + 1);
    text().setText(*clipText());
}

void JqPlayerClip::setTextFont(std::optional<std::string> name) {
    textFont = std::move(name);
    if (textFont()) text().setTextFontName(*textFont());
}

void JqPlayerClip::setTextFontFilePath(const std::string& path) {
    textFontFilePath = path;
    if (path.empty()) return;
    const std::string name = platform::registerFontFile(relativeSandboxDocPath(path));
    if (!name.empty()) setTextFont(name);
}

void JqPlayerClip::setTextFontSize(double size) {
    textFontSize = size;
    const bool isTemplate = mediaType == Kind::kFxSubtitle || mediaType == Kind::kTextWatermark;
    if (isTemplate && themeEngineType == 3) return;  // knows its own
    text().setTextFontSize(float(size * (isTemplate ? 2 : 5)));
}

void JqPlayerClip::setTextColor(Color color) {
    textColor = color;
    if (!color) return;
    const bool isTemplate = mediaType == Kind::kFxSubtitle || mediaType == Kind::kTextWatermark;
    if (isTemplate) color->w *= float(clipAlpha());
    text().setTextColor(*color);
}

void JqPlayerClip::setTextGradientColors(std::vector<lumbrey::Color> colors) {
    textGradientColors = std::move(colors);
    text().setTextGradientColor(false, textGradientColors(), {});
}

void JqPlayerClip::setTextAliginType(int align) {
    textAliginType = align;
    text().setTextAligin(align);
}

void JqPlayerClip::setTextStrokeColor(Color color) {
    textStrokeColor = color;
    if (color) text().setTextStrokeColor(*color);
}

void JqPlayerClip::setTextStrokeWidth(double width) {
    textStrokeWidth = width;
    text().setTextStrokeWidth(float(3 * width));
}

void JqPlayerClip::setTextBold(bool on) {
    textBold = on;
    text().setTextBold(on);
}

void JqPlayerClip::setTextItalic(bool on) {
    textItalic = on;
    text().setTextItalic(on);
}

void JqPlayerClip::setTextShadow(bool on) {
    textShadow = on;
    text().setTextShadowBlurRaduis(on ? 10 : 0);
    text().setTextShadowColor({0, 0, 0, on ? 0.5F : 0});
    text().setTextShadowOffset(on ? UxVec2{10, 10} : UxVec2());
}

void JqPlayerClip::setTextKern(float kern) {
    textKern = kern;
    text().setTextKern(kern);
}

void JqPlayerClip::setAutoWarp(bool on) {
    autoWarp = on;
    orNone(subtitleClip).setAutoWarp(on);
}

Size JqPlayerClip::getAutoWarpTextSize() const {
    const UxVec2 size = orNone(subtitleClip).getTextCurrentCacheNormSize();
    return {size.x, size.y};
}

void JqPlayerClip::setMotion_director(int direction) {
    motion_director = direction;
    orNone(dynSubtitleClip).setMoveDir(direction);
}

void JqPlayerClip::setMotion_speed(float speed) {
    motion_speed = speed;
    orNone(dynSubtitleClip).setMoveSpeed(speed);
}

void JqPlayerClip::setMotion_loop(int loop) {
    motion_loop = loop;
    orNone(dynSubtitleClip).setLoop(loop != 0);
}
