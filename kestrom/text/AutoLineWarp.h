#pragma once

#include "kestrom/text/FontDrawer.h"
#include "kestrom/text/WordBreaker.h"

namespace duzevuzuve {

// The line in pieces that are no wider than that, if its words allow it.
std::vector<std::string> wrapLine(const FontDrawer& drawer, const std::string& line,
                                  const std::vector<TextRange>& words, float maxWidth);

// Breaks the lines of a text so that a caption stays within the canvas.
class AutoLineWarp {
public:
    explicit AutoLineWarp(const std::string& text);

    // Where a caption lies and how large it is. One line of text takes lineHeight * scale of the
    // canvas's height.
    struct Place {
        float canvasAspect = 1;
        float scale = 1;
        float lineHeight = 0.1f;

        bool operator==(const Place&) const = default;
    };
    // Answers whether the text may have changed; a caption that stays as it is costs nothing.
    bool wrap(const FontDrawer& drawer, const Place& place);
    const std::string& getText() const { return wrapped_; }

    // To be called after a change of the font.
    void resetContext() { wrapped_.clear(); }

private:
    struct Line {
        std::string text;
        std::vector<TextRange> words;
    };

    std::vector<Line> lines_;
    std::string wrapped_;
    Place place_;  // of the last wrap
};

}  // namespace duzevuzuve
