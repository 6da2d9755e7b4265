#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "lumbrey/records/Export.h"
#include "lumbrey/records/Values.h"
#include "platform/Label.h"

// Lists where a label's text goes:
// maker.addAlignType(VwMaker::kTop).addAlignType(VwMaker::kCenter).
struct LUMBREY_API VwMaker {
    enum AlignType { kTop = 10, kLeft, kBottom, kRight, kCenter };

    VwMaker& addAlignType(int type) {
        typeArray.push_back(type);
        return *this;
    }

    std::vector<int> typeArray;
};

// A label that pins its text to an edge or the centre. Without a list it is an ordinary label.
struct LUMBREY_API VwVerticalAlignLabel : platform::Label {
    std::vector<int> typeArray;
    void textAlign(const std::function<void(VwMaker&)>& fill);

    // Where a text goes that would ordinarily take this rectangle.
    lumbrey::Rect textRectForBounds(lumbrey::Rect bounds, lumbrey::Rect text) const;
    std::optional<platform::Image> draw() const;
};
