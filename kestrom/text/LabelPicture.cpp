#include "kestrom/text/LabelPicture.h"

#include "kestrom/text/AutoLineWarp.h"
#include "skia/core/SkCanvas.h"

namespace duzevuzuve {
namespace {

constexpr float kSmallestFont = 16;

Eigen::Vector4f toVector(const std::array<float, 4>& color) {
    return {color[0], color[1], color[2], color[3]};
}

// From the near edge to a text that leaves that much room.
int place(platform::Label::Align align, float room) {
    return room * int(align) / 2;
}

}  // namespace

std::optional<platform::Image> drawLabelPicture(const platform::Label& label) {
    TextPainterAttribute attribute;
    attribute.textColor = toVector(label.color);
    attribute.alignment = label.horizontal == platform::Label::kCenter ? kAlignCenter
                          : label.horizontal == platform::Label::kEnd  ? kAlignRight
                                                                       : kAlignLeft;
    FontDrawer drawer;
    TextLayout layout;
    for (float size = label.fontSize;; size *= 0.9f) {
        attribute.fontSize = size;
        drawer.setAttribute(attribute);
        layout = drawer.getTextLayout(joinLines(wrapLines(drawer, label.text, label.width)));
        const bool fits = layout.width <= label.width && layout.height <= label.height;
        if (fits || size <= kSmallestFont) break;
    }

    const int left = place(label.horizontal, label.width - layout.width);
    const int top = place(label.vertical, label.height - layout.height);
    const auto surface =
        drawer.draw(layout, SkIRect::MakeXYWH(-left, -top, label.width, label.height));
    if (!surface) return std::nullopt;
    const auto& b = label.background;
    surface->getCanvas()->drawColor(SkColor4f{b[0], b[1], b[2], b[3]}, SkBlendMode::kDstOver);

    platform::Image image{label.width, label.height, {}};
    SkPixmap pixels;
    surface->peekPixels(&pixels);
    for (int y = image.height - 1; y >= 0; --y) {
        const auto* row = reinterpret_cast<const uint8_t*>(pixels.addr32(0, y));
        image.rgba.insert(image.rgba.end(), row, row + image.width * 4);
    }
    return image;
}

}  // namespace duzevuzuve
