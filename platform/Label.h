#pragma once

#include <array>
#include <optional>
#include <string>

#include "platform/Export.h"
#include "platform/ImageFile.h"

namespace platform {

// A text on a coloured rectangle, in the device's own font.
struct Label {
    enum Align { kStart, kCenter, kEnd };

    std::string text;
    int width = 0, height = 0;
    float fontSize = 17;  // made smaller until the text, wrapped at the width, fits
    Align horizontal = kCenter;
    Align vertical = kCenter;
    std::array<float, 4> color{0, 0, 0, 1};  // red, green, blue, alpha from 0 to 1
    std::array<float, 4> background{0, 0, 0, 0};
};

// Nothing for a label without a size, and before the engine has started.
PLATFORM_API std::optional<Image> drawLabel(const Label& label);

// Whoever can draw text says so here, at start-up.
using LabelDrawer = std::optional<Image> (*)(const Label& label);
PLATFORM_API void setLabelDrawer(LabelDrawer drawer);

}  // namespace platform
