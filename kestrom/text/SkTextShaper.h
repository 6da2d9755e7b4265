#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "skia/core/SkFont.h"
#include "skia/core/SkPoint.h"
#include "skia/core/SkTextBlob.h"

// Turns text into glyphs: HarfBuzz chooses and places them, Skia's font measures them, so that the
// result is what Skia draws. Any thread.

struct ShapedGlyph {
    SkGlyphID id;
    SkPoint offset;  // from the pen, y downwards
    float advance;   // of the pen
};

// The smallest piece of a text that can be drawn by itself: a character with its marks, or several
// that share a glyph.
struct ShapedCluster {
    std::string text;
    uint32_t offset;  // of its first byte
    std::vector<ShapedGlyph> glyphs;
    float width;  // all advances

    bool isSpace() const { return text == " " || text == "\t"; }
    bool isMissing() const { return !glyphs.empty() && glyphs[0].id == 0; }
};

enum class ShapeDirection { guess, leftToRight, rightToLeft };

// A stretch of text in one direction and script; the clusters come from left to right. Advances are
// whole pixels unless the font has subpixel positions. Of very long texts only the start is shaped.
// Empty when the font can't be used. Without ligatures, letters share a glyph only where their
// script demands it.
std::vector<ShapedCluster> shapeLine(std::string_view text, const SkFont& font,
                                     ShapeDirection direction, bool ligatures = true);

// Null for a cluster without glyphs.
sk_sp<SkTextBlob> buildClusterBlob(const ShapedCluster& cluster, const SkFont& font);
