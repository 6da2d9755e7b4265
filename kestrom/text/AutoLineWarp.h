#pragma once

#include "kestrom/text/FontDrawer.h"

namespace duzevuzuve {

// The lines of the text, broken between words where they are wider than that. Where a new line
// would be read in another direction than the whole, it begins with an invisible mark.
std::vector<std::string> wrapLines(const FontDrawer& drawer, const std::string& text,
                                   float maxWidth);
std::string joinLines(const std::vector<std::string>& lines);

// Where a caption lies and how large it is. One line of text takes lineHeight * scale of the
// canvas's height.
struct CaptionPlace {
    float canvasAspect = 1;
    float scale = 1;
    float lineHeight = 0.1f;

    bool operator==(const CaptionPlace&) const = default;
};

// The text with the line breaks that keep a caption within the canvas.
std::string wrapCaption(const FontDrawer& drawer, const std::string& text,
                        const CaptionPlace& place);

}  // namespace duzevuzuve
