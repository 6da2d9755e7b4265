#include "lumbrey/utils/VwVerticalAlignLabel.h"

#include <cmath>

using lumbrey::Rect;

void VwVerticalAlignLabel::textAlign(const std::function<void(VwMaker&)>& fill) {
    VwMaker maker;
    fill(maker);
    typeArray = maker.typeArray;
}

// The centre is that between the edges which come before it in the list.
Rect VwVerticalAlignLabel::textRectForBounds(Rect bounds, Rect text) const {
    const double centerX = (bounds.width - text.width) / 2;
    const double centerY = (bounds.height - text.height) / 2;
    bool hasTop = false, hasLeft = false, hasBottom = false, hasRight = false;
    for (const int type : typeArray) {
        switch (type) {
            case VwMaker::kTop:
                hasTop = true, text.y = bounds.y;
                break;
            case VwMaker::kLeft:
                hasLeft = true, text.x = bounds.x;
                break;
            case VwMaker::kBottom:
                hasBottom = true, text.y = bounds.height - text.height;
                break;
            case VwMaker::kRight:
                hasRight = true, text.x = bounds.width - text.width;
                break;
            case VwMaker::kCenter:
                if (hasTop || (hasBottom && !hasLeft)) {
                    text.x = centerX;
                } else {
                    text.y = centerY;
                    if (!hasLeft && !hasRight) text.x = centerX;
                }
        }
    }
    return text;
}

std::optional<platform::Image> VwVerticalAlignLabel::draw() const {
    // A text half as large as the label tells where any text goes.
    const Rect text =
        textRectForBounds({0, 0, 2, 2}, {double(horizontal) / 2, double(vertical) / 2, 1, 1});
    platform::Label label = *this;
    label.horizontal = Align(std::lround(text.x * 2));
    label.vertical = Align(std::lround(text.y * 2));
    return platform::drawLabel(label);
}
