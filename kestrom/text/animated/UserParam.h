#pragma once

#include <Eigen/Core>
#include <optional>
#include <string>

namespace duzevuzuve {

// From the left edge to the right one. R, G, B, A from 0 to 1, as all colours here.
struct TextGradient {
    Eigen::Vector4f from, to;

    bool operator==(const TextGradient&) const = default;
};

// Indices of letters, both included.
struct CharacterRange {
    int first, last;

    bool operator==(const CharacterRange&) const = default;
};

// What the user wants otherwise than the template of an animated text has it. What isn't set stays
// the template's.
struct UserParam {
    std::optional<std::string> text;
    std::optional<std::string> fontPath;  // a font file
    std::optional<std::string> fontName;
    std::optional<int> textSize;  // pixels, 68 at least; less where the text has no room
    std::optional<bool> bold;
    std::optional<bool> lean;
    std::optional<int> arrangement;  // 1 left, 2 centre, 3 right
    std::optional<int> orientation;  // 0 horizontal, 1 vertical
    float charSpacing = 0;           // in text sizes; 0: the template's
    float lineSpacing = 1;           // in line heights

    std::optional<Eigen::Vector4f> textColor;
    std::optional<TextGradient> textGradient;
    std::optional<int> outlineWidth;  // pixels at the text size
    std::optional<Eigen::Vector4f> outlineColor;
    std::optional<TextGradient> outlineGradient;

    std::string effectPath;  // a file of effects that replace the template's

    struct Glow {
        bool on = false;
        float length = 0;    // 0 to 1
        float strength = 0;  // 0 to 1
        Eigen::Vector4f color{1, 1, 1, 1};

        bool operator==(const Glow&) const = default;
    } glow;

    struct Shadow {
        float radius = 0;              // above 0: there is one, with sharp edges
        Eigen::Vector2f offset{0, 0};  // -1 to 1, to the right and down
        Eigen::Vector4f color{0, 0, 0, 1};

        bool operator==(const Shadow&) const = default;
    } shadow;

    struct Background {
        int mode = 0;      // a box for each letter 1, line 2, or the whole text 3; 0: none
        float radius = 0;  // of the corners
        // 1 covers what is behind; 0: the template's boxes, with this gradient.
        float transparency = 1;
        Eigen::Vector4f color{0, 0, 0, 1};
        std::optional<TextGradient> gradient;

        bool operator==(const Background&) const = default;
    };
    std::optional<Background> background;

    bool operator==(const UserParam&) const = default;
};

}  // namespace duzevuzuve
