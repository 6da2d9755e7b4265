#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kestrom/graphics/Graphic.h"
#include "kestrom/text/SkTextFontManager.h"
#include "kestrom/text/TextPainterAttribute.h"
#include "skia/core/SkSurface.h"
#include "skia/core/SkTextBlob.h"

class SkCanvas;

namespace duzevuzuve {

// One line of a text, in pixels.
struct TPlinelayout {
    float ascent = 0, descent = 0, leading = 0;
    float width = 0;
    float x = 0, baseline = 0;  // from the top left corner of the text
    sk_sp<SkTextBlob> glyphs;   // null for a blank line
};

struct TextLayout {
    std::vector<TPlinelayout> lines;
    float width = 0, height = 0;
    SkRect ink = SkRect::MakeEmpty();  // what the glyphs cover, which may reach beyond the size

    float getAspect() const { return height > 0 ? width / height : 1; }
};

// A glyph by itself: white on black, and where it lies beside its neighbours in units of the font
// size.
struct GlyphPicture {
    std::shared_ptr<KGLTexture> texture;
    float left = 0, bottom = 0, width = 0, height = 0;
    float advance = 0;
};

// Lays texts out and draws them with the CPU: one block of lines with outline, gradients and a
// shadow. Pictures have the bottom row first.
class FontDrawer {
public:
    // To be called whenever an attribute has changed.
    void setAttribute(const TextPainterAttribute& attribute);

    float getFontHeight() const;  // from line to line
    TextLayout getTextLayout(const std::string& text) const;
    // For each byte of a line, and for its end, how wide the text before it is.
    std::vector<float> getTextWidths(const std::string& line) const;

    // The part of the picture that isn't empty, seen from the top left corner of the text.
    SkIRect getDrawnPart(const TextLayout& layout) const;
    // The same without the soft edges of a shadow, which draw() can fade out towards those of its
    // part.
    SkIRect getSharpPart(const TextLayout& layout) const;
    sk_sp<SkSurface> draw(const TextLayout& layout, const SkIRect& part,
                          bool fadeShadow = false) const;

    // Without a texture when no font has the character, or it is blank.
    GlyphPicture drawChar(Graphic* graphic, char32_t codepoint) const;

private:
    // Where there are letters with their outlines, and where the shadow of such a place falls.
    SkIRect getLetters(const TextLayout& layout) const;
    SkIRect getShadow(const SkIRect& letters) const;
    float getStrokePixels() const;
    Eigen::Vector2i getShadowPixels() const;

    void drawShadow(SkCanvas& canvas, const TextLayout& layout, const SkIRect& part,
                    bool fade) const;
    void drawLetters(SkCanvas& canvas, const TextLayout& layout) const;
    void drawLines(SkCanvas& canvas, const TextLayout& layout, const Eigen::Vector4f& color,
                   const TextGradientColor& gradient, float strokeWidth) const;

    TextPainterAttribute attribute_;
    SkTextFontManager fonts_;
    SkFont font_;
    SkFont fallbackFont_;
};

// Null for a picture that couldn't be made.
std::shared_ptr<KGLTexture> uploadPicture(Graphic* graphic, const sk_sp<SkSurface>& picture);

// The texts between line breaks; a break at the very end starts no further line.
std::vector<std::string> splitStringByLine(const std::string& text);

}  // namespace duzevuzuve
