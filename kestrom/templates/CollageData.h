#pragma once

#include <Eigen/Core>
#include <string>

#include "kestrom/templates/Texture2D.h"

namespace VAV {

// A rectangle in NCS.
struct CollageArea {
    Eigen::Vector2f center{0, 0};
    Eigen::Vector2f halfSize{0, 0};
};

// Where a collage shows its clips, read from a template file; never changed afterwards.
struct CollageData {
    // A picture over the whole collage: a clip seen through it, or a decoration.
    struct Layer {
        enum Kind { kOver = 1, kAdd = 2, kMultiply = 3, kSlot = 4 };
        Kind kind;
        std::shared_ptr<Texture2D> picture;
        int slot = -1;  // whose clip is seen as far as the picture's first channel is bright
    };

    // Both answer null, with the reason in the log, for what is no such file or has no slots.
    // Boxes, in a text file.
    static std::shared_ptr<const CollageData> loadBoxes(const std::string& path);
    // Layers, in a binary file.
    static std::shared_ptr<const CollageData> loadLayers(const std::string& path);

    // -1 where none is. The first of several.
    int pickSlot(const Eigen::Vector2f& point) const;

    float aspect = 1;  // width / height
    std::vector<CollageArea> slots;
    std::vector<CollageArea> seen;  // the part of each slot's clip that isn't covered; by slot
    std::vector<Layer> layers;      // the lowest first; none in a collage of boxes
};

}  // namespace VAV
