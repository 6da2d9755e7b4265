#pragma once

#include "kestrom/text/SkTextShaper.h"

// A piece of a text with the font that has its glyphs.
struct FontCluster : ShapedCluster {
    SkFont font;
};

// Text without line breaks as it is written: mixed scripts and directions, characters that the font
// lacks taken from other typefaces, in the size and style of the fallback font. A line of a longer
// paragraph needs that one's direction; otherwise the first letter tells it.
struct ShapedParagraph {
    ShapedParagraph(std::string_view text, const SkFont& font, const SkFont& fallbackFont,
                    bool ligatures = true, ShapeDirection direction = ShapeDirection::guess);

    std::vector<FontCluster> clusters;  // from left to right
    bool rightToLeft = false;           // where reading starts
};
