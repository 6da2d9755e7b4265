#pragma once

#include <Eigen/Core>
#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

namespace duzevuzuve {

// Colours that change along the text, from left to right.
struct TextGradientColor {
    std::vector<Eigen::Vector4f> colors;
    std::vector<float> stops;  // 0 to 1, one for each colour; none: evenly spread

    bool isUsable() const {
        return colors.size() >= 2 && (stops.empty() || stops.size() == colors.size());
    }
    bool operator==(const TextGradientColor&) const = default;
};

enum TextAlignment { kAlignLeft, kAlignCenter = 2, kAlignRight = 3 };

// How a text looks. Colours are R, G, B, A from 0 to 1.
struct TextPainterAttribute {
    std::string fontName;  // empty: "Helvetica"
    std::string fontPath;  // a font file, which comes before the name
    bool bold = false;
    bool italic = false;
    int alignment = kAlignLeft;
    float letterSpacing = 0;  // pixels
    bool autoWrap = false;    // at the edge of the canvas
    float fixAspect = 0;      // width / height of the texture; below 0.02 that of the text

    Eigen::Vector4f textColor{0, 0, 0, 1};
    TextGradientColor textGradient;
    float strokeWidth = 0;  // of the outline, in percent of the size that the text is drawn in
    Eigen::Vector4f strokeColor{0, 0, 0, 0};
    TextGradientColor strokeGradient;
    float shadowBlurRadius = 0;
    Eigen::Vector2f shadowOffset{0, 0};  // to the right and down
    Eigen::Vector4f shadowColor{0, 0, 0, 0};

    // Letter spacing and shadow are meant for the font size. Where the text is drawn in another,
    // its real size, they grow with it.
    float fontSize = 0;
    float realFontSize = 0;

    // What a template says of its text, beside the looks. Painters get their text by setText().
    std::string text;
    int orientation = 0;                // 1: the lines run from top to bottom
    Eigen::Vector4f frame{0, 0, 0, 0};  // left, top, right, bottom; 0 to 1 from the top left corner

    float getDrawnFontSize() const {
        return fontWithin(realFontSize > 0 ? realFontSize : fontSize);
    }
    float getLetterSpacing() const { return letterSpacing * getScale(); }
    float getStrokeWidth() const { return within(0, strokeWidth, 1000); }  // in percent, too
    bool hasOpaqueLetters() const {
        const auto opaque = [](const Eigen::Vector4f& color) { return color.w() >= 1; };
        return textGradient.isUsable() ? std::ranges::all_of(textGradient.colors, opaque)
                                       : opaque(textColor);
    }
    bool hasShadow() const {
        return shadowBlurRadius > 0 || shadowOffset.cwiseAbs().maxCoeff() > 0.00001f;
    }
    Eigen::Vector2f getShadowOffset() const {
        const auto pixels = [&](float offset) {
            return within(-10000, offset * getScale(), 10000);
        };
        return {pixels(shadowOffset.x()), pixels(shadowOffset.y())};
    }
    float getShadowBlurRadius() const { return within(0, shadowBlurRadius * getScale(), 1000); }

private:
    // Also of what is no number.
    static float within(float min, float value, float max) {
        return std::min(std::max(min, value), max);
    }
    static float fontWithin(float size) { return within(16, size, 512); }
    float getScale() const { return getDrawnFontSize() / fontWithin(fontSize); }
};

}  // namespace duzevuzuve
