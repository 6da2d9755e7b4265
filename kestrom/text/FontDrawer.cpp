#include "kestrom/text/FontDrawer.h"

#include <algorithm>
#include <sstream>

#include "kestrom/text/ShapedParagraph.h"
#include "kestrom/text/SkiaContext.h"
#include "kestrom/text/WordBreaker.h"
#include "skia/core/SkBitmap.h"
#include "skia/core/SkCanvas.h"
#include "skia/core/SkFontMetrics.h"
#include "skia/core/SkImage.h"
#include "skia/core/SkMaskFilter.h"
#include "skia/core/SkPath.h"
#include "skia/core/SkSurface.h"
#include "skia/effects/SkDiscretePathEffect.h"
#include "skia/effects/SkGradientShader.h"

namespace duzevuzuve {
namespace {

constexpr float kSlant = -0.41421356f;  // 22.5 degrees

// Positions between pixels, so that a text keeps its shape while it grows.
SkFont prepare(SkFont font) {
    font.setSubpixel(true);
    font.setLinearMetrics(true);
    font.setHinting(SkFontHinting::kNone);
    if (font.getSkewX() != 0) font.setSkewX(kSlant);
    return font;
}

std::string withoutTrailingSpaces(const std::string& line) {
    return line.substr(0, line.find_last_not_of(" \t\r") + 1);
}

void reserveHeight(TPlinelayout& line, const SkFont& font) {
    SkFontMetrics metrics;
    font.getMetrics(&metrics);
    line.ascent = std::max(line.ascent, -metrics.fAscent);
    line.descent = std::max(line.descent, metrics.fDescent);
    line.leading = std::max(line.leading, metrics.fLeading);
}

// Collects the glyphs of a line; neighbours in the same font become one run.
class LineBuilder {
public:
    explicit LineBuilder(TPlinelayout& line) : line_(line) {}

    void add(const FontCluster& cluster) {
        if (!ids_.empty() && cluster.font != font_) flush();
        font_ = cluster.font;
        for (const ShapedGlyph& glyph : cluster.glyphs) {
            ids_.push_back(glyph.id);
            positions_.push_back({pen_ + glyph.offset.x(), glyph.offset.y()});
            pen_ += glyph.advance;
        }
    }
    void addSpace(float width) { pen_ += width; }

    // Answers what the glyphs cover around the start of the baseline.
    SkRect finish() {
        flush();
        line_.glyphs = builder_.make();
        line_.width = pen_;
        return ink_;
    }

private:
    void flush() {
        if (ids_.empty()) return;
        reserveHeight(line_, font_);
        const auto& run = builder_.allocRunPos(font_, ids_.size());
        std::copy(ids_.begin(), ids_.end(), run.glyphs);
        std::copy(positions_.begin(), positions_.end(), run.points());

        std::vector<SkRect> bounds(ids_.size());
        font_.getBounds(ids_.data(), ids_.size(), bounds.data(), nullptr);
        for (size_t i = 0; i < bounds.size(); ++i) {
            ink_.join(bounds[i].makeOffset(positions_[i]));
        }
        ids_.clear();
        positions_.clear();
    }

    TPlinelayout& line_;
    SkTextBlobBuilder builder_;
    SkFont font_;
    std::vector<SkGlyphID> ids_;
    std::vector<SkPoint> positions_;
    SkRect ink_ = SkRect::MakeEmpty();
    float pen_ = 0;
};

// The room between the letters of a line. A letter's marks, which are clusters by themselves, stay
// with it.
class LetterSpacing {
public:
    LetterSpacing(const std::string& line, float room) : room_(room) {
        if (room != 0) letterEnds_ = breakCharacters(line);
    }

    bool isNone() const { return room_ == 0; }
    float after(const FontCluster& cluster) const {
        const size_t end = cluster.offset + cluster.text.size();
        return std::binary_search(letterEnds_.begin(), letterEnds_.end(), end) ? room_ : 0;
    }
    float between(const FontCluster& a, const FontCluster& b) const {
        return after(a.offset < b.offset ? a : b);
    }

private:
    float room_;
    std::vector<size_t> letterEnds_;
};

// Shows that part of what is drawn on it, the bottom row first.
sk_sp<SkSurface> makeSurface(const SkIRect& part, SkColorType type) {
    auto surface = SkSurface::MakeRaster(SkImageInfo::Make(part.size(), type, kPremul_SkAlphaType));
    if (!surface) return nullptr;
    surface->getCanvas()->translate(-part.left(), part.bottom());
    surface->getCanvas()->scale(1, -1);
    return surface;
}

// What is drawn from now on fades out towards the picture's edges, over that length.
void clipSoftly(SkCanvas& canvas, SkISize size, float length) {
    constexpr SkColor kColors[] = {SK_ColorTRANSPARENT, SK_ColorBLACK, SK_ColorBLACK,
                                   SK_ColorTRANSPARENT};
    for (const SkPoint end : {SkPoint{float(size.width()), 0}, {0, float(size.height())}}) {
        const SkPoint ends[] = {{0, 0}, end};
        const float edge = std::min(length / end.length(), 0.5f);
        const float stops[] = {0, edge, 1 - edge, 1};
        canvas.clipShader(
            SkGradientShader::MakeLinear(ends, kColors, stops, 4, SkTileMode::kClamp));
    }
}

}  // namespace

std::vector<std::string> splitStringByLine(const std::string& text) {
    std::vector<std::string> lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);) lines.push_back(line);
    return lines;
}

std::shared_ptr<KGLTexture> uploadPicture(Graphic* graphic, const sk_sp<SkSurface>& picture) {
    SkPixmap pixels;
    if (!picture || !picture->peekPixels(&pixels)) return nullptr;
    auto texture =
        graphic->getKGLGraphic()->createTextTexture(pixels.addr(), pixels.width(), pixels.height());
    if (texture) texture->premultiplied = true;
    return texture;
}

void FontDrawer::setAttribute(const TextPainterAttribute& attribute) {
    if (attribute.fontName != attribute_.fontName || attribute.fontPath != attribute_.fontPath) {
        fonts_ = SkTextFontManager();
        fonts_.setFontName(attribute.fontName);
        fonts_.setFontPath(attribute.fontPath);
    }
    fonts_.setBold(attribute.bold);
    fonts_.setLean(attribute.italic);
    fonts_.setSize(attribute.getDrawnFontSize());
    font_ = prepare(fonts_.getFont());
    fallbackFont_ = prepare(fonts_.getFallbackFont());
    attribute_ = attribute;
}

float FontDrawer::getFontHeight() const {
    return font_.getSpacing();
}

TextLayout FontDrawer::getTextLayout(const std::string& text) const {
    TextLayout layout;
    std::vector<SkRect> ink;
    for (const std::string& lineText : splitStringByLine(text)) {
        TPlinelayout& line = layout.lines.emplace_back();
        LineBuilder builder(line);
        const std::string shown = withoutTrailingSpaces(lineText);
        const LetterSpacing spacing(shown, attribute_.getLetterSpacing());
        const ShapedParagraph shaped(shown, font_, fallbackFont_, spacing.isNone());
        const FontCluster* previous = nullptr;
        for (const FontCluster& cluster : shaped.clusters) {
            if (previous) builder.addSpace(spacing.between(*previous, cluster));
            builder.add(cluster);
            previous = &cluster;
        }
        ink.push_back(builder.finish());
        reserveHeight(line, font_);  // even where all glyphs come from smaller fonts
        // Slanted letters lean out of their line.
        if (font_.getSkewX() != 0) line.width -= (line.ascent + line.descent) / 3 * kSlant;
        layout.width = std::max(layout.width, line.width);
    }

    for (size_t i = 0; i < layout.lines.size(); ++i) {
        TPlinelayout& line = layout.lines[i];
        if (i > 0) layout.height += layout.lines[i - 1].leading;
        line.baseline = layout.height + line.ascent;
        layout.height = line.baseline + line.descent;
        const float room = layout.width - line.width;
        line.x = attribute_.alignment == kAlignCenter  ? room / 2
                 : attribute_.alignment == kAlignRight ? room
                                                       : 0;
        layout.ink.join(ink[i].makeOffset(line.x, line.baseline));
    }
    return layout;
}

std::vector<float> FontDrawer::getTextWidths(const std::string& line) const {
    std::vector<float> widths(line.size() + 1);
    const LetterSpacing spacing(line, attribute_.getLetterSpacing());
    const ShapedParagraph shaped(line, font_, fallbackFont_, spacing.isNone());
    for (const FontCluster& cluster : shaped.clusters) {
        widths[cluster.offset + cluster.text.size()] = cluster.width + spacing.after(cluster);
    }
    for (size_t i = 1; i < widths.size(); ++i) widths[i] += widths[i - 1];
    return widths;
}

SkIRect FontDrawer::getLetters(const TextLayout& layout) const {
    constexpr int kFar = 1 << 20;
    const float room = getStrokePixels() / 2 + 1;
    const SkRect letters = layout.ink.makeOutset(room, room);
    SkIRect part = SkIRect::MakeLTRB(-kFar, -kFar, kFar, kFar);
    const bool any =
        !layout.ink.isEmpty() && letters.isFinite() && part.intersect(letters.roundOut());
    return any ? part : SkIRect::MakeEmpty();
}

SkIRect FontDrawer::getShadow(const SkIRect& letters) const {
    const Eigen::Vector2i offset = getShadowPixels();
    const int blur = std::ceil(attribute_.getShadowBlurRadius() * 1.5f);
    return letters.makeOffset(offset.x(), offset.y()).makeOutset(blur, blur);
}

SkIRect FontDrawer::getDrawnPart(const TextLayout& layout) const {
    SkIRect part = getLetters(layout);
    if (!part.isEmpty() && attribute_.hasShadow()) part.join(getShadow(part));
    return part;
}

SkIRect FontDrawer::getSharpPart(const TextLayout& layout) const {
    const int soft = std::ceil(attribute_.getShadowBlurRadius());
    const auto beyond = [soft](int offset) { return offset - std::clamp(offset, -soft, soft); };
    const Eigen::Vector2i offset = getShadowPixels();
    SkIRect part = getLetters(layout);
    if (!part.isEmpty()) part.join(part.makeOffset(beyond(offset.x()), beyond(offset.y())));
    return part;
}

sk_sp<SkSurface> FontDrawer::draw(const TextLayout& layout, const SkIRect& part,
                                  bool fadeShadow) const {
    auto surface = makeSurface(part, kRGBA_8888_SkColorType);
    if (!surface) return nullptr;
    drawLetters(*surface->getCanvas(), layout);
    if (attribute_.hasShadow()) drawShadow(*surface->getCanvas(), layout, part, fadeShadow);
    return surface;
}

// Only the letters' coverage is blurred: that is four times faster than blurring a picture of them.
void FontDrawer::drawShadow(SkCanvas& canvas, const TextLayout& layout, const SkIRect& part,
                            bool fade) const {
    // Those whose shadow falls into this part.
    const Eigen::Vector2i offset = getShadowPixels();
    SkIRect letters = getShadow(part.makeOffset(-2 * offset.x(), -2 * offset.y()));
    if (!letters.intersect(getLetters(layout))) return;
    auto coverage = makeSurface(letters, kAlpha_8_SkColorType);
    if (!coverage) return;
    drawLetters(*coverage->getCanvas(), layout);

    // Not by the paint that draws it: there a mask filter blurs the image's rectangle instead.
    SkPaint blur;
    blur.setMaskFilter(
        SkMaskFilter::MakeBlur(kNormal_SkBlurStyle, attribute_.getShadowBlurRadius() / 2));
    SkBitmap sharp, soft;
    SkIPoint corner;  // of the blurred one, which is larger
    if (!coverage->makeImageSnapshot()->asLegacyBitmap(&sharp) ||
        !sharp.extractAlpha(&soft, &blur, &corner))
        return;
    soft.setImmutable();  // or asImage() copies it

    SkPaint paint(toSkia(attribute_.shadowColor));
    paint.setBlendMode(SkBlendMode::kDstOver);  // behind the letters, which are there already
    canvas.save();
    canvas.resetMatrix();
    if (fade) clipSoftly(canvas, part.size(), attribute_.getShadowBlurRadius());
    canvas.translate(corner.x(), corner.y());
    canvas.drawImage(soft.asImage(), letters.left() - part.left() + offset.x(),
                     part.bottom() - letters.bottom() - offset.y(), SkSamplingOptions(), &paint);
    canvas.restore();
}

void FontDrawer::drawLetters(SkCanvas& canvas, const TextLayout& layout) const {
    // The outline lies half inside the letters; they cover that half.
    if (attribute_.strokeWidth > 0) {
        drawLines(canvas, layout, attribute_.strokeColor, attribute_.strokeGradient,
                  getStrokePixels());
    }
    drawLines(canvas, layout, attribute_.textColor, attribute_.textGradient, 0);
}

float FontDrawer::getStrokePixels() const {
    return attribute_.getStrokeWidth() / 100 * font_.getSize();
}

Eigen::Vector2i FontDrawer::getShadowPixels() const {
    return attribute_.getShadowOffset().array().round().matrix().cast<int>();
}

void FontDrawer::drawLines(SkCanvas& canvas, const TextLayout& layout, const Eigen::Vector4f& color,
                           const TextGradientColor& gradient, float strokeWidth) const {
    SkPaint paint(toSkia(color));
    paint.setAntiAlias(true);
    if (strokeWidth > 0) {
        paint.setStyle(SkPaint::kStrokeAndFill_Style);
        paint.setStrokeJoin(SkPaint::kRound_Join);
        paint.setStrokeWidth(strokeWidth);
        // A pen that is wider than a dot leaves a hole around it, unless the dot has corners.
        const float size = font_.getSize();
        if (strokeWidth > size / 20) paint.setPathEffect(SkDiscretePathEffect::Make(size / 64, 0));
    } else if (attribute_.strokeWidth > 0 && !attribute_.hasOpaqueLetters()) {
        paint.setBlendMode(SkBlendMode::kSrc);  // or the outline's colour would show through them
    }
    if (gradient.isUsable()) {
        std::vector<SkColor> colors;
        for (const auto& stop : gradient.colors) colors.push_back(toSkia(stop).toSkColor());
        const SkPoint ends[] = {{0, 0}, {layout.width, 0}};
        paint.setAlphaf(1);
        paint.setShader(SkGradientShader::MakeLinear(
            ends, colors.data(), gradient.stops.empty() ? nullptr : gradient.stops.data(),
            colors.size(), SkTileMode::kClamp));
    }
    for (const TPlinelayout& line : layout.lines) {
        if (line.glyphs) canvas.drawTextBlob(line.glyphs, line.x, line.baseline, paint);
    }
}

GlyphPicture FontDrawer::drawChar(Graphic* graphic, char32_t codepoint) const {
    GlyphPicture picture;
    SkFont font = font_;
    if (!font.unicharToGlyph(codepoint)) altFont(font = fallbackFont_, codepoint);
    const SkGlyphID glyph = font.unicharToGlyph(codepoint);
    SkPath path;
    if (!glyph || !font.getPath(glyph, &path)) return picture;

    const SkIRect box = path.computeTightBounds().roundOut();
    const float size = font.getSize();
    SkScalar advance;
    font.getWidths(&glyph, 1, &advance);
    picture.left = box.left() / size;
    picture.bottom = -box.bottom() / size;
    picture.width = box.width() / size;
    picture.height = box.height() / size;
    picture.advance = advance / size;

    auto surface = makeSurface(box, kRGBA_8888_SkColorType);
    if (!surface) return picture;
    surface->getCanvas()->clear(SK_ColorBLACK);
    SkPaint white(SkColors::kWhite);
    white.setAntiAlias(true);
    surface->getCanvas()->drawPath(path, white);
    picture.texture = uploadPicture(graphic, surface);
    return picture;
}

}  // namespace duzevuzuve
