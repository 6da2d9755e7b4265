/*
 * Turns one text and its looks into textures. The setters only mark the state as changed; the next
 * call that needs a layout rebuilds it, and the update methods draw if their picture is older than
 * the layout or missing. dirty_ stands for the layout and imageDirty_ for the drawing, so a size
 * query can renew the layout without losing the redraw that is due. One mutex guards the members,
 * and the methods ending in Locked expect it to be held.
 */
#include "kestrom/text/TextPainter.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kestrom/text/Unicode.h"
#include "kestrom/text/WordBreaker.h"

namespace duzevuzuve {
namespace {

constexpr int kMaxSide = 3072;            // of one texture of a caption
constexpr int64_t kMaxPixels = 64 << 20;  // of all of them; what comes after these isn't drawn
constexpr int kMaxBox = 8192;

Eigen::Vector2f normSize(const TextLayout& layout, float lineHeight) {
    const float height = lineHeight * layout.lines.size();
    return {layout.getAspect() * height, height};
}

// Whole characters are taken off until the rest fits.
std::string shorten(const FontDrawer& drawer, const std::string& line, float maxWidth) {
    const std::string dots = "...";
    // Read by byte offset: widths[end] is the width of what lies before end, and back() that of
    // the whole line.
    const std::vector<float> widths = drawer.getTextWidths(line);
    const float room = maxWidth - drawer.getTextWidths(dots).back();
    size_t length = 0;
    for (size_t end : breakCharacters(line)) {
        if (widths[end] > room) break;
        length = end;
    }
    while (length > 0 && line[length - 1] == ' ') --length;
    return line.substr(0, length) + dots;
}

// That part of the text's picture in the middle of one of that size, or at its side.
std::shared_ptr<KGLTexture> drawInBox(Graphic* graphic, const FontDrawer& drawer,
                                      const TextLayout& layout, const SkRect& part, int width,
                                      int height, int alignment) {
    if (width > kMaxBox || height > kMaxBox) return nullptr;
    // What the box has to spare. For a part 100 wide in a width of 200, x is 50 in the centre and
    // the box starts 50 pixels before the part. A part larger than its box has nothing to spare
    // and loses its right or lower end.
    const float right = std::max(width - part.width(), 0.f);
    const int x = alignment == kAlignCenter ? right / 2 : alignment == kAlignRight ? right : 0;
    const int y = std::max(height - part.height(), 0.f) / 2;
    const SkIRect box =
        SkIRect::MakeXYWH(std::floor(part.left()) - x, std::floor(part.top()) - y, width, height);
    return uploadPicture(graphic, drawer.draw(layout, box, true));
}

// The text's own room. Where outlines, hard shadows or leaning letters reach beyond one of its
// sides, it moves there, and grows only if there is nothing to spare on the other one. A shadow
// that is as soft as it is far changes nothing: the letters stay as large as they are without it,
// and in their place.
SkRect findRoom(const FontDrawer& drawer, const TextLayout& layout) {
    const SkRect drawn = SkRect::Make(drawer.getSharpPart(layout));
    // Letters drawn from -5 to 90 in a length of 100 keep the size 100 and start at -5; from 8 to
    // 105 they start at 5. From -5 to 103 the size has to grow to 108.
    const auto cover = [](float length, float from, float to) {
        const float size = std::max(length, to - from);
        return std::pair(from < 0 ? from : to > length ? to - size : 0, size);
    };
    const auto [left, width] = cover(layout.width, drawn.left(), drawn.right());
    const auto [top, height] = cover(layout.height, drawn.top(), drawn.bottom());
    return SkRect::MakeXYWH(left, top, width, height);
}

// A fixed aspect only adds room: 100 x 50 becomes 200 x 50 for an aspect of 4, and 100 x 100 for
// 1. Outside 0.02 to 100 it is ignored.
Eigen::Vector2f getBoxSize(const SkRect& room, float aspect) {
    Eigen::Vector2f size(std::max(room.width(), 1.f), std::max(room.height(), 1.f));
    if (aspect >= 0.02f && aspect <= 100) {
        size.x() = std::max(size.x(), aspect * size.y());
        size.y() = size.x() / aspect;
    }
    return size;
}

std::string fitIntoBox(const FontDrawer& drawer, const std::string& text, float maxWidth,
                       size_t maxLines) {
    std::vector<std::string> fitted = wrapLines(drawer, text, maxWidth);
    const bool tooLong = fitted.size() > maxLines;
    if (tooLong) {
        // A single line is filled to its end, not only to the end of a word.
        if (maxLines == 1) {
            fitted[0] = text;
            std::replace(fitted[0].begin(), fitted[0].end(), '\n', ' ');
        }
        fitted.resize(maxLines);
    }
    // Dropped lines are marked with dots even if the last one kept would fit. With none dropped,
    // dots appear only where that line is too wide.
    if (tooLong || drawer.getTextWidths(fitted.back()).back() > maxWidth) {
        fitted.back() = shorten(drawer, fitted.back(), maxWidth);
    }
    return joinLines(fitted);
}

}  // namespace

void TextPainter::setText(const std::string& text) {
    std::lock_guard lock(mutex_);
    if (text == text_) return;
    text_ = text;
    dirty_ = true;
}

void TextPainter::setRealFontSize(float size) {
    std::lock_guard lock(mutex_);
    // Compared with the last size accepted, so slow drift still counts: from 40, 40.4 is ignored
    // and 40.8 is taken.
    if (std::abs(size - attribute_.realFontSize) <= 0.5f) return;
    attribute_.realFontSize = size;
    dirty_ = true;
}

bool TextPainter::updateLayoutLocked() {
    if (!dirty_) return false;
    dirty_ = false;
    drawer_.setAttribute(attribute_);
    layout_ = drawer_.getTextLayout(text_);
    // The new layout is that of the unwrapped text, so a caption has to be wrapped again even at
    // the same place.
    wrappedFor_.reset();
    imageDirty_ = true;
    return true;
}

// Whether to draw, because of a change or because there is no picture yet.
bool TextPainter::takeImageDirtyLocked(bool missing) {
    // The exchange stands first so that the flag is cleared even when the picture is missing;
    // otherwise the next update would draw the same again.
    return std::exchange(imageDirty_, false) || missing;
}

bool TextPainter::updateNormalTextLayoutTexture(Graphic* graphic,
                                                SubtitleAffineTransformer& transformer,
                                                std::vector<MeshTextureMap>& strips) {
    std::lock_guard lock(mutex_);
    updateLayoutLocked();
    const CaptionPlace place{transformer.getCanvasAspect(), transformer.getAffineInfo().scale.y(),
                             transformer.getLineCanvasHeightRatio()};
    // An empty wrappedFor_ differs from any place, so a renewed layout passes here once; after
    // that, only another aspect, scale or line height does.
    if (attribute_.autoWrap && place != wrappedFor_) {
        wrappedFor_ = place;
        layout_ = drawer_.getTextLayout(wrapCaption(drawer_, text_, place));
        imageDirty_ = true;
    }
    if (!takeImageDirtyLocked(strips.empty())) return false;
    transformer.setVideoAspect(layout_.getAspect());
    transformer.setLineCount(layout_.lines.size());
    drawStripsLocked(graphic, strips);
    return true;
}

void TextPainter::drawStripsLocked(Graphic* graphic, std::vector<MeshTextureMap>& strips) const {
    const SkIRect picture = drawer_.getDrawnPart(layout_);
    strips.clear();
    int64_t pixels = 0;
    for (int top = picture.top(); top < picture.bottom(); top += kMaxSide) {
        for (int left = picture.left(); left < picture.right(); left += kMaxSide) {
            const SkIRect shown =
                SkIRect::MakeLTRB(left, top, std::min(left + kMaxSide, picture.right()),
                                  std::min(top + kMaxSide, picture.bottom()));
            // Neighbours share the pixels at their seam, so that smoothing doesn't show it.
            const SkIRect drawn = shown.makeOutset(1, 1);
            pixels += int64_t(drawn.width()) * drawn.height();
            if (pixels > kMaxPixels) return;
            MeshTextureMap& strip = strips.emplace_back();
            strip.texture = uploadPicture(graphic, drawer_.draw(layout_, drawn));
            const auto x = [&](int x) { return x * 2 / layout_.width - 1; };
            const auto y = [&](int y) { return 1 - y * 2 / layout_.height; };
            // Leaves out the extra pixel on each side: of 3074 drawn pixels, the inner 3072 land
            // on the quad.
            const float u = 1.f / drawn.width(), v = 1.f / drawn.height();
            strip.meshes.addMeshRect(
                {x(shown.left()), x(shown.right()), y(shown.bottom()), y(shown.top())},
                {u, 1 - u, v, 1 - v});
        }
    }
}

std::shared_ptr<KGLTexture> TextPainter::drawText(Graphic* graphic, float boxAspect,
                                                  float lineHeight) {
    std::lock_guard lock(mutex_);
    updateLayoutLocked();
    if (layout_.lines.empty()) return nullptr;
    lineHeight = std::max(lineHeight, 0.01f);
    // With a font height of 48 and a lineHeight of 0.5, the box is 97 pixels high and takes 2
    // lines. At 0.4 it still takes 2, as part of a line doesn't count.
    const int height = drawer_.getFontHeight() / lineHeight + 1;
    const int width = boxAspect * height;
    const size_t maxLines = std::max(int(1 / lineHeight), 1);
    TextLayout layout = layout_;
    if (layout.width > width || layout.lines.size() > maxLines) {
        layout = drawer_.getTextLayout(fitIntoBox(drawer_, text_, width, maxLines));
    }
    return drawInBox(graphic, drawer_, layout, SkRect::MakeWH(layout.width, layout.height), width,
                     height, kAlignCenter);
}

bool TextPainter::updateEngine1TextTexture(Graphic* graphic, std::shared_ptr<KGLTexture>& texture) {
    std::lock_guard lock(mutex_);
    updateLayoutLocked();
    if (!takeImageDirtyLocked(!texture)) return false;
    // Copies, because shrinking the letters must not change the size that later calls draw in.
    FontDrawer drawer = drawer_;
    TextLayout layout = layout_;
    SkRect room = findRoom(drawer, layout);
    Eigen::Vector2f size = getBoxSize(room, attribute_.fixAspect);
    if (const float side = size.maxCoeff(); side > kMaxBox) {
        TextPainterAttribute smaller = attribute_;
        // A side of 16368 halves the font size, and letter spacing and shadow shrink with it.
        // Sizes below 16 are raised to 16, so the box may still come out too large.
        smaller.realFontSize = attribute_.getDrawnFontSize() * (kMaxBox - 8) / side;
        drawer.setAttribute(smaller);
        layout = drawer.getTextLayout(text_);
        room = findRoom(drawer, layout);
        size = getBoxSize(room, attribute_.fixAspect);
    }
    // Of one that is too long even in the smallest letters, the start is drawn.
    const auto side = [](float pixels) {
        // Rounds up to a multiple of 4, so 101 becomes 104, and stays within what drawInBox()
        // accepts.
        return std::min((int(std::ceil(pixels)) + 3) & ~3, kMaxBox);
    };
    texture = drawInBox(graphic, drawer, layout, room, side(size.x()), side(size.y()),
                        attribute_.alignment);
    return true;
}

bool TextPainter::updateEngine2TextTexture(Graphic* graphic,
                                           Engine2FontCharTextureCollection& letters) {
    std::lock_guard lock(mutex_);
    // The layout isn't used here, but this call also hands the attributes to the drawer.
    updateLayoutLocked();
    if (!takeImageDirtyLocked(!letters.color)) return false;
    letters = {};
    for (const Utf8Character& character : decodeUtf8(text_)) {
        const char32_t codepoint = character.codepoint;
        if (codepoint == ' ' || codepoint == '\n') continue;
        letters.text.push_back(codepoint);
        // A letter is drawn once however often it comes: "banana" gives six entries in text and
        // three pictures.
        auto [entry, added] = letters.characters.try_emplace(codepoint);
        if (added) entry->second = drawer_.drawChar(graphic, codepoint);
    }
    // The colour also shows that letters has been filled, since a text of spaces leaves the other
    // two members empty.
    letters.color = graphic->getKGLGraphic()->createSolidColorTexture(attribute_.textColor);
    return true;
}

Eigen::Vector2f TextPainter::getNormalTextSize(float lineHeight) {
    std::lock_guard lock(mutex_);
    updateLayoutLocked();
    return normSize(layout_, lineHeight);
}

// Wraps whether or not autoWrap is set, and leaves layout_ and wrappedFor_ alone, so trying out
// places doesn't disturb the caption.
Eigen::Vector2f TextPainter::getNormalAutoWrapTextSize(const CaptionPlace& place,
                                                       std::string& wrapped) {
    std::lock_guard lock(mutex_);
    updateLayoutLocked();
    wrapped = wrapCaption(drawer_, text_, place);
    return normSize(drawer_.getTextLayout(wrapped), place.lineHeight);
}

}  // namespace duzevuzuve
