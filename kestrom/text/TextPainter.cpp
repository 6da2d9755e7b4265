#include "kestrom/text/TextPainter.h"

#include <cmath>

namespace duzevuzuve {
namespace {

constexpr int kMaxStripWidth = 3072;

Eigen::Vector2f normSize(const TextLayout& layout, float lineHeight) {
    const float height = lineHeight * layout.lines.size();
    return {layout.getAspect() * height, height};
}

// Whole characters are taken off until the rest fits.
std::string shorten(const FontDrawer& drawer, const std::string& line, float maxWidth) {
    const std::string dots = "...";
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

std::string fitIntoBox(const FontDrawer& drawer, const std::string& text, float maxWidth,
                       size_t maxLines) {
    std::vector<std::string> fitted;
    for (const std::string& line : splitStringByLine(text)) {
        for (std::string& piece : wrapLine(drawer, line, breakWords(line), maxWidth)) {
            fitted.push_back(std::move(piece));
        }
    }
    const bool tooLong = fitted.size() > maxLines;
    if (tooLong) {
        // A single line is filled to its end, not only to the end of a word.
        if (maxLines == 1) fitted[0] = text;
        fitted.resize(maxLines);
    }
    if (tooLong || drawer.getTextWidths(fitted.back()).back() > maxWidth) {
        fitted.back() = shorten(drawer, fitted.back(), maxWidth);
    }
    std::string result;
    for (const std::string& line : fitted) result += (result.empty() ? "" : "\n") + line;
    return result;
}

}  // namespace

void TextPainter::setText(const std::string& text) {
    std::lock_guard lock(mutex_);
    if (text == text_) return;
    text_ = text;
    wrapper_.reset();
    dirty_ = true;
}

void TextPainter::setRealFontSize(float size) {
    std::lock_guard lock(mutex_);
    if (std::abs(size - attribute_.realFontSize) <= 0.5f) return;
    attribute_.realFontSize = size;
    dirty_ = true;
}

bool TextPainter::updateLayoutLocked() {
    if (!dirty_) return false;
    dirty_ = false;
    drawer_.setAttribute(attribute_);
    layout_ = drawer_.getTextLayout(text_);
    if (wrapper_) wrapper_->resetContext();
    imageDirty_ = true;
    return true;
}

bool TextPainter::updateNormalTextLayoutTexture(Graphic* graphic,
                                                SubtitleAffineTransformer& transformer,
                                                std::vector<MeshTextureMap>& strips) {
    std::lock_guard lock(mutex_);
    updateLayoutLocked();
    if (attribute_.autoWrap && !text_.empty()) {
        if (!wrapper_) wrapper_.emplace(text_);
        if (wrapper_->wrap(drawer_,
                           {transformer.getCanvasAspect(), transformer.getAffineInfo().scale.y(),
                            transformer.getLineCanvasHeightRatio()})) {
            layout_ = drawer_.getTextLayout(wrapper_->getText());
            imageDirty_ = true;
        }
    }
    if (!imageDirty_ && !strips.empty()) return false;
    imageDirty_ = false;
    transformer.setVideoAspect(layout_.getAspect());
    transformer.setLineCount(layout_.lines.size());
    drawStripsLocked(graphic, strips);
    return true;
}

void TextPainter::drawStripsLocked(Graphic* graphic, std::vector<MeshTextureMap>& strips) const {
    const SkIRect picture = drawer_.getDrawnPart(layout_);
    strips.clear();
    strips.resize(picture.width() / kMaxStripWidth + 1);
    const int width = (picture.width() + strips.size() - 1) / strips.size();
    for (size_t i = 0; i < strips.size(); ++i) {
        SkIRect shown = picture;
        shown.fLeft += i * width;
        shown.fRight = std::min(shown.left() + width, picture.right());
        // Neighbours share the pixels at their seam, so that smoothing doesn't show it.
        SkIRect drawn = shown.makeOutset(strips.size() > 1, 0);
        strips[i].texture = drawer_.draw(graphic, layout_, drawn);
        if (!strips[i].texture) continue;
        const auto u = [&](int x) { return float(x - drawn.left()) / drawn.width(); };
        const auto x = [&](int x) { return x * 2 / layout_.width - 1; };
        const auto y = [&](int y) { return 1 - y * 2 / layout_.height; };
        strips[i].meshes.addMeshRect(
            {x(shown.left()), x(shown.right()), y(shown.bottom()), y(shown.top())},
            {u(shown.left()), u(shown.right()), 0, 1});
    }
}

std::shared_ptr<KGLTexture> TextPainter::drawText(Graphic* graphic, float boxAspect,
                                                  float lineHeight) {
    std::lock_guard lock(mutex_);
    updateLayoutLocked();
    if (layout_.lines.empty()) return nullptr;
    const int height = drawer_.getFontHeight() / lineHeight + 1;
    const int width = boxAspect * height;
    const size_t maxLines = std::max(int(1 / lineHeight), 1);
    TextLayout layout = layout_;
    if (layout.width > width || layout.lines.size() > maxLines) {
        layout = drawer_.getTextLayout(fitIntoBox(drawer_, text_, width, maxLines));
    }
    const int left = std::max(width - layout.width, 0.f) / 2;
    const int top = std::max(height - layout.height, 0.f) / 2;
    return drawer_.draw(graphic, layout, SkIRect::MakeXYWH(-left, -top, width, height));
}

Eigen::Vector2f TextPainter::getNormalTextSize(float lineHeight) {
    std::lock_guard lock(mutex_);
    updateLayoutLocked();
    return normSize(layout_, lineHeight);
}

Eigen::Vector2f TextPainter::getNormalAutoWrapTextSize(const AutoLineWarp::Place& place,
                                                       std::string& wrapped) {
    std::lock_guard lock(mutex_);
    updateLayoutLocked();
    AutoLineWarp wrapper(text_);
    wrapper.wrap(drawer_, place);
    wrapped = wrapper.getText();
    return normSize(drawer_.getTextLayout(wrapped), place.lineHeight);
}

}  // namespace duzevuzuve
