#pragma once

#include <vector>

#include "kestrom/text/animated/AnimaValue.h"
#include "kestrom/text/animated/CurvePath.h"
#include "kestrom/text/animated/SkTextLayout.h"
#include "skia/core/SkRect.h"

namespace duzevuzuve {

struct TextFrame {
    SkISize canvas;
    SkISize cell;     // the picture of each letter
    int width;        // the lines are aligned in, around the middle of the canvas
    int arrangement;  // 1 left, 3 right, else centred
    bool vertical;    // the canvas lies on its side: scripts without ASCII letters stand upright
    int boxes;        // one behind each letter 1, line 2, or the whole text 3; else none
    float fontSize;
    CurvePath curve;
};

// One letter's picture on the canvas.
struct PlacedCluster {
    const ClusterToken* cluster;
    int index;  // among all of the text
    SkRect cell;
    float rotation;  // degrees
    SkPoint pivot;
    float alpha;
};

struct TextPlacement {
    std::vector<PlacedCluster> clusters;
    std::vector<SkRect> boxes;
};

// Where the letters of a text lie at one moment of its animation, which may be empty.
TextPlacement placeText(const ParaghToken& text, const std::vector<AnimaValue>& animation,
                        const TextFrame& frame);

}  // namespace duzevuzuve
