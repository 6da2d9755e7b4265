#pragma once

#include <string>
#include <vector>

#include "kestrom/text/SkTextFontManager.h"
#include "kestrom/text/animated/TextLook.h"
#include "skia/core/SkSize.h"
#include "skia/core/SkTextBlob.h"

namespace duzevuzuve {

// A letter with its marks, or several that share a glyph: what an animated text draws and moves as
// one.
struct ClusterToken {
    std::string key;  // the same only for those that look the same
    std::string text;
    float width;
    sk_sp<SkTextBlob> blob;  // from the start of the baseline; null without glyphs
    bool isEmoji;
    bool isSpace;
    size_t offset;  // in the paragraph's text
    bool startsWord;
};

// All widths are whole pixels.
struct LineToken {
    std::vector<ClusterToken> clusters;  // from left to right
    float width = 0;
    bool rightToLeft = false;
};

struct ParaghToken {
    std::vector<LineToken> lines;
    float lineHeight = 0;
    float letterSpacing = 0;
    float padding = 0;         // at both ends of each line
    float baselineOffset = 0;  // what the baseline lies above the middle of its line; negative
    float extraOffset = 0;     // of the whole text, downwards

    int countClusters() const;
    // The room that all lines take.
    float getWidth() const;
    float getHeight() const { return lines.size() * lineHeight + extraOffset; }
};

// Breaks lines between words where the template's frame ends, or within one that has no room in a
// line, and makes the text smaller until all of them have room. The fonts, which must be those of
// the letters, keep the size that this ends with.
ParaghToken adapteTextToCanvas(const TextLetters& letters, const TextData& data,
                               SkTextFontManager& fonts);

// For texts without a template: lines as wide as they are, in the size that is asked for.
ParaghToken adapteCanvasToText(const TextLetters& letters, SkTextFontManager& fonts);

}  // namespace duzevuzuve
