#pragma once

#include <Eigen/Core>
#include <optional>
#include <string>

#include "kestrom/text/animated/TextData.h"
#include "kestrom/text/animated/UserParam.h"

namespace duzevuzuve {

// Whatever decides which glyphs a text has, and where.
struct TextLetters {
    std::string text;
    std::string fontPath, fontName;  // the name comes first
    bool bold = false;
    bool lean = false;
    int size = 0;
    float scaleX = 1;
    int charSpacing = 0;  // pixels at the template's font size; 0: the template's
    float lineSpacing = 1;
    bool vertical = false;

    bool operator==(const TextLetters&) const = default;
};

// An animated text as it is to be drawn: what its template says, and what the user wants
// otherwise.
struct TextLook {
    TextLetters letters;
    int arrangement = 0;  // 1 left, 3 right, else centred

    bool fill = true;
    Eigen::Vector4f color{0, 0, 0, 1};
    std::optional<TextGradient> gradient;
    int outlineWidth = 0;  // pixels at the text size
    Eigen::Vector4f outlineColor{0, 0, 0, 1};
    std::optional<TextGradient> outlineGradient;
    UserParam::Glow glow;
    UserParam::Shadow shadow;
    std::optional<UserParam::Background> background;  // none: the template's

    bool operator==(const TextLook&) const = default;
};

// `solid` is the colour that an effect gives the letters.
TextLook makeTextLook(const TextAttr& attr, const std::optional<Eigen::Vector4f>& solid,
                      const UserParam& user);

}  // namespace duzevuzuve
