// How a text reads and looks.
#include <algorithm>
#include <utility>

#include "kestrom/app/UxEngineEffects.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/clip/JqPlayerClip.h"
#include "platform/Fonts.h"

using namespace lumbrey;
using Kind = JqMediaType;

// Picks the engine's clip by mediaType. Both steps go through orNone(), so a missing clip, or one
// without a configer, ends at the none handle and the setters below need no check of their own.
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

// What a text is never given, or what is taken away again, is as the engine or the template has it.
namespace {

struct OwnText {
    std::string words, font;
    lumbrey::Color color{0, 0, 0, 1}, stroke = color;
};

// Only a live template with themeEngineType 3 is asked for its defaults. For other texts the words
// and the font name are empty and both colors are opaque black.
OwnText ownText(const JqPlayerClip& clip) {
    if (clip.themeEngineType != 3 || !isAlive(clip.engineSubtitleClip)) return {};
    const UxEngineSubtitleSticker& text = *clip.engineSubtitleClip;
    return {text.getAEDefaultTextString("def_text", 0), text.getDefaultFontName(),
            text.getDefaultTextColor(), text.getDefaultStrokeColor()};
}

}  // namespace

void JqPlayerClip::setClipText(std::optional<std::string> words) {
    // Must be read before the new words replace the old ones: clearing words that were never set
    // leaves the engine alone, while clearing set ones brings the template's words back.
    const bool wasSet = clipText().has_value();
    clipText = std::move(words);
    if (!clipText() && !wasSet) return;
    const std::string shown = clipText().value_or(ownText(*this).words);
    // Lines are line breaks plus one. Going from one line to two stretches a caption by 2 / 1 = 2.
    // While plays() is false, as during syncData(), the count is kept but no size changes.
    const double before = std::exchange(textlineCount, std::ranges::count(shown, '\n') + 1);
    if (plays()) stretchCaption(textlineCount / before);
    text().setText(shown);
}

// Its letters stay as large as they are: with more lines it is higher.
void JqPlayerClip::stretchCaption(double times) {
    const bool isCaption = mediaType == Kind::kSubtitle || mediaType == Kind::kDynSubtitle;
    if (!isCaption || times == 1) return;
    const Size size = clipSizeToZero();
    // A size with both sides equal to clipScale() stays as it is. Another one grows in height
    // only: {0.4, 0.1} becomes {0.4, 0.2} when the lines double.
    if (size != Size{clipScale(), clipScale()})
        clipSizeToZero = Size{size.width, size.height * times};
    std::vector<std::shared_ptr<JqKeyFrameModel>> frames;
    for (const auto& frame : keyFrameArray()) {
        frames.push_back(copyOf(*frame));  // a copy of the caption may list it, too
        // The scale of a caption's key frame stands for a height, so it grows by the same factor,
        // from 0.1 to 0.2 for twice the lines.
        frames.back()->keyFrame_ClipScale *= times;
    }
    keyFrameArray = std::move(frames);
}

void JqPlayerClip::setTextFont(std::optional<std::string> name) {
    const bool wasSet = textFont().has_value();
    textFont = std::move(name);
    // A font that was never set and still isn't leaves the engine alone. Clearing a set one goes
    // back to the font from ownText().
    if (textFont() || wasSet) text().setTextFontName(textFont().value_or(ownText(*this).font));
}

void JqPlayerClip::setTextFontFilePath(const std::string& path) {
    // If registering yields no name, the text keeps its font, though the path has been stored.
    if (const std::string name = loadFontFile(path); !name.empty()) setTextFont(name);
}

// Leaves the text's font as it is: the user may have chosen another one since.
std::string JqPlayerClip::loadFontFile(const std::string& path) {
    textFontFilePath = path;
    return path.empty() ? "" : platform::registerFontFile(relativeSandboxDocPath(path));
}

void JqPlayerClip::setTextFontSize(double size) {
    textFontSize = size;
    if (isTemplateText() && themeEngineType == 3) return;  // knows its own
    constexpr double kEnginesOwn = 50;
    // A size of 12 reaches the engine as 60 for a caption and as 24 for a template. Zero or less
    // gives 50, which isn't multiplied.
    text().setTextFontSize(float(size > 0 ? size * (isTemplateText() ? 2 : 5) : kEnginesOwn));
}

void JqPlayerClip::setTextColor(Color color) {
    const bool wasSet = textColor().has_value();
    textColor = color;
    if (color || wasSet) showTextColor();
}

void JqPlayerClip::showTextColor() {
    text().setTextColor(fadedInTemplate(textColor().value_or(ownText(*this).color)));
}

// Templates know no other transparency of a text than that of its colors.
lumbrey::Color JqPlayerClip::fadedInTemplate(lumbrey::Color color) const {
    // Works on a copy, so the stored color keeps its own alpha and repeated calls don't fade it
    // further. An alpha of 0.8 on a clip at 0.5 is shown as 0.4.
    if (isTemplateText()) color.w *= float(clipAlpha());
    return color;
}

void JqPlayerClip::fadeTemplateText() {
    showTextColor();
    // Without this condition, a text whose stroke color was never set would be given the black
    // from ownText().
    if (textStrokeColor() || themeEngineType == 3) showTextStrokeColor();
    if (!textGradientColors().empty()) setTextGradientColors(textGradientColors());
    if (textShadow()) setTextShadow(true);
}

void JqPlayerClip::setTextGradientColors(std::vector<lumbrey::Color> colors) {
    textGradientColors = std::move(colors);
    // Only this list is faded. The stored colors stay as they were set, so fadeTemplateText() can
    // pass them in again.
    std::vector<lumbrey::Color> shown;
    for (const lumbrey::Color& color : textGradientColors())
        shown.push_back(fadedInTemplate(color));
    text().setTextGradientColor(false, shown, {});
}

void JqPlayerClip::setTextAliginType(int align) {
    textAliginType = align;
    text().setTextAligin(align);
}

void JqPlayerClip::setTextStrokeColor(Color color) {
    const bool wasSet = textStrokeColor().has_value();
    textStrokeColor = color;
    if (color || wasSet) showTextStrokeColor();
}

void JqPlayerClip::showTextStrokeColor() {
    text().setTextStrokeColor(fadedInTemplate(textStrokeColor().value_or(ownText(*this).stroke)));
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
    // Switching off sets blur and alpha to 0. In a template at clipAlpha() 0.5, the shadow's 0.5
    // becomes 0.25.
    text().setTextShadowColor(fadedInTemplate({0, 0, 0, on ? 0.5F : 0}));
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
    // The number is stored as given, but the engine only learns whether it is zero.
    orNone(dynSubtitleClip).setLoop(loop != 0);
}
