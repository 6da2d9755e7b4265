/*
 * Plain settings for vertical sync, the video mode and a display's own modes. The first two
 * compare member by member, so that a change in any setting can be detected.
 */
#pragma once

#include "kestrom/core/Extent2D.h"

namespace KGL {

struct VsyncDescriptor {
    bool enabled = false;
    uint32_t refreshRate = 60;  // Hz
    uint32_t interval = 1;      // frames

    bool operator==(const VsyncDescriptor&) const = default;
};

struct VideoModeDescriptor {
    Extent2D resolution;
    int32_t colorBits = 32;
    int32_t depthBits = 24;
    int32_t stencilBits = 8;
    bool fullscreen = false;
    uint32_t swapChainSize = 2;

    bool operator==(const VideoModeDescriptor&) const = default;
};

struct DisplayModeDescriptor {
    Extent2D resolution;
    uint32_t refreshRate = 0;  // Hz
};

}  // namespace KGL
