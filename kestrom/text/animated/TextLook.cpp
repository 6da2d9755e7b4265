/*
 * Merges a template's text with the user's wishes into one TextLook. A wish that is set wins over
 * the template, and numbers that decide the layout are brought into a range that it can work with.
 * Gradients that would show nothing special become "none", so the result can be compared as a
 * whole with an earlier one.
 */
#include "kestrom/text/animated/TextLook.h"

#include <algorithm>

namespace duzevuzuve {
namespace {

constexpr int kSmallestText = 68, kLargestText = 4096;

// Without transparent ends and with different colours; all others stand for "none".
std::optional<TextGradient> usable(const std::optional<TextGradient>& gradient) {
    // The product is 0 as soon as one end is transparent. The ends are compared without alpha, so
    // a gradient in alpha alone is "none" too.
    const bool seen = gradient && gradient->from.w() * gradient->to.w() > 0 &&
                      gradient->from.head<3>() != gradient->to.head<3>();
    return seen ? gradient : std::nullopt;
}

float getScaleX(const TextAttr& attr) {
    // A scale of 0, which is also what a missing one is read as, counts as 1. Only the ratio
    // matters: 50 across and 100 down give 0.5.
    const auto orOne = [](float scale) { return scale > 0 ? scale : 1; };
    return std::clamp(orOne(attr.horizonScale) / orOne(attr.verticalScale), 0.05f, 20.f);
}

}  // namespace

TextLook makeTextLook(const TextAttr& attr, const std::optional<Eigen::Vector4f>& solid,
                      const UserParam& user) {
    TextLook look;
    TextLetters& letters = look.letters;
    letters.text = user.text.value_or(attr.text);
    letters.fontPath = user.fontPath.value_or(attr.fontPath);
    letters.fontName = user.fontName.value_or("");
    letters.bold = user.bold.value_or(attr.bold);
    letters.lean = user.lean.value_or(attr.lean);
    letters.size = std::clamp(user.textSize.value_or(attr.fontSize), kSmallestText, kLargestText);
    letters.scaleX = getScaleX(attr);
    // Needs the size from above, after its limits: 0.1 at size 200 is 20 pixels. The fraction is
    // cut off.
    letters.charSpacing = std::clamp(user.charSpacing, 0.f, 100.f) * letters.size;
    letters.lineSpacing = user.lineSpacing > 0 ? std::min(user.lineSpacing, 100.f) : 1;
    letters.vertical = user.orientation.value_or(attr.orientation) == 1;

    look.arrangement = user.arrangement.value_or(attr.justification);
    look.fill = attr.applyFill;
    // The user's colour comes first, then that of the effects, then the template's.
    look.color = user.textColor.value_or(solid.value_or(attr.fillColor));
    look.gradient = usable(user.textGradient);
    look.outlineWidth = user.outlineWidth.value_or(attr.strokeWidth);
    look.outlineColor = user.outlineColor.value_or(attr.strokeColor);
    look.outlineGradient = usable(user.outlineGradient);
    look.glow = user.glow;
    look.shadow = user.shadow;
    look.background = user.background;
    if (look.background) look.background->gradient = usable(look.background->gradient);
    return look;
}

}  // namespace duzevuzuve
