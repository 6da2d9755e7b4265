#include "kestrom/text/FontDrawer.h"

#include <algorithm>
#include <sstream>

#include "kestrom/text/ShapedParagraph.h"
#include "kestrom/text/Unicode.h"
#include "skia/core/SkCanvas.h"
#include "skia/core/SkFontMetrics.h"
#include "skia/core/SkPath.h"
#include "skia/core/SkSurface.h"
#include "skia/effects/SkGradientShader.h"
#include "skia/effects/SkImageFilters.h"

namespace duzevuzuve {
namespace {

constexpr float kSlant = -0.41421356f;  // 22.5 degrees

SkColor4f toSkia(const Eigen::Vector4f& color) {
    return {color[0], color[1], color[2], color[3]};
}

// Positions between pixels, so that a text keeps its shape while it grows.
SkFont prepare(SkFont font) {
    font.setSubpixel(true);
    font.setLinearMetrics(true);
    font.setHinting(SkFontHinting::kNone);
    if (font.getSkewX() != 0) font.setSkewX(kSlant);
    return font;
}

std::string_view withoutTrailingSpaces(std::string_view line) {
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

// A picture of that size; its top left corner shows that point of what is drawn.
template <class Draw>
std::shared_ptr<KGLTexture> drawPicture(Graphic* graphic, SkISize size, SkPoint corner,
                                        Draw&& draw) {
    if (size.isEmpty()) return nullptr;
    std::vector<uint32_t> pixels(size_t(size.width()) * size.height());
    auto surface = SkSurface::MakeRasterDirect(
        SkImageInfo::Make(size, kRGBA_8888_SkColorType, kPremul_SkAlphaType), pixels.data(),
        size.width() * sizeof(uint32_t));
    if (!surface) return nullptr;
    SkCanvas& canvas = *surface->getCanvas();
    canvas.translate(0, size.height());
    canvas.scale(1, -1);
    canvas.translate(-corner.x(), -corner.y());
    draw(canvas);
    auto texture =
        graphic->getKGLGraphic()->createTextTexture(pixels.data(), size.width(), size.height());
    if (texture) texture->premultiplied = true;
    return texture;
}

}  // namespace

std::vector<std::string> splitStringByLine(const std::string& text) {
    std::vector<std::string> lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);) lines.push_back(line);
    return lines;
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
    for (const std::string& text : splitStringByLine(text)) {
        TPlinelayout& line = layout.lines.emplace_back();
        LineBuilder builder(line);
        const ShapedParagraph shaped(withoutTrailingSpaces(text), font_, fallbackFont_);
        for (const FontCluster& cluster : shaped.clusters) {
            if (&cluster != &shaped.clusters.front()) builder.addSpace(attribute_.letterSpacing);
            builder.add(cluster);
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
    for (const FontCluster& cluster : ShapedParagraph(line, font_, fallbackFont_).clusters) {
        widths[cluster.offset + cluster.text.size()] = cluster.width + attribute_.letterSpacing;
    }
    for (size_t i = 1; i < widths.size(); ++i) widths[i] += widths[i - 1];
    return widths;
}

SkIRect FontDrawer::getDrawnPart(const TextLayout& layout) const {
    SkRect part = layout.ink;
    if (part.isEmpty()) return SkIRect::MakeEmpty();
    const float stroke = attribute_.getStrokeWidth() / 100 * font_.getSize() / 2;
    part.outset(stroke, stroke);
    if (attribute_.hasShadow()) {
        const Eigen::Vector2f offset = attribute_.getShadowOffset();
        const float blur = attribute_.getShadowBlurRadius() * 1.5f;
        part.join(part.makeOffset(offset.x(), offset.y()).makeOutset(blur, blur));
    }
    return part.makeOutset(1, 1).roundOut();
}

std::shared_ptr<KGLTexture> FontDrawer::draw(Graphic* graphic, const TextLayout& layout,
                                             const SkIRect& part) const {
    const SkPoint corner{SkScalar(part.left()), SkScalar(part.top())};
    return drawPicture(graphic, part.size(), corner, [&](SkCanvas& canvas) {
        if (attribute_.hasShadow()) {
            const Eigen::Vector2f offset = attribute_.getShadowOffset();
            const float sigma = attribute_.getShadowBlurRadius() / 2;
            SkPaint layer;
            layer.setImageFilter(
                SkImageFilters::DropShadow(offset.x(), offset.y(), sigma, sigma,
                                           toSkia(attribute_.shadowColor).toSkColor(), nullptr));
            canvas.saveLayer(nullptr, &layer);
        }
        // The outline lies half inside the letters; they cover that half.
        if (attribute_.strokeWidth > 0) {
            drawLines(canvas, layout, attribute_.strokeColor, attribute_.strokeGradient,
                      attribute_.getStrokeWidth() / 100 * font_.getSize());
        }
        drawLines(canvas, layout, attribute_.textColor, attribute_.textGradient, 0);
        canvas.restoreToCount(1);
    });
}

void FontDrawer::drawLines(SkCanvas& canvas, const TextLayout& layout, const Eigen::Vector4f& color,
                           const TextGradientColor& gradient, float strokeWidth) const {
    SkPaint paint(toSkia(color));
    paint.setAntiAlias(true);
    if (strokeWidth > 0) {
        paint.setStyle(SkPaint::kStrokeAndFill_Style);
        paint.setStrokeJoin(SkPaint::kRound_Join);
        paint.setStrokeWidth(strokeWidth);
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

    const SkRect box = path.computeTightBounds();
    const float size = font.getSize();
    SkScalar advance;
    font.getWidths(&glyph, 1, &advance);
    picture.left = box.left() / size;
    picture.bottom = -box.bottom() / size;
    picture.width = box.width() / size;
    picture.height = box.height() / size;
    picture.advance = advance / size;

    picture.texture =
        drawPicture(graphic, SkISize::Make(std::ceil(box.width()), std::ceil(box.height())),
                    {box.left(), box.top()}, [&](SkCanvas& canvas) {
                        canvas.clear(SK_ColorBLACK);
                        SkPaint white(SkColors::kWhite);
                        white.setAntiAlias(true);
                        canvas.drawPath(path, white);
                    });
    return picture;
}

}  // namespace duzevuzuve
