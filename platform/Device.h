#pragma once

#include <string>
#include <vector>

#include "platform/Export.h"
#include "platform/Layer.h"

namespace platform {

// What the engine asks the device about. The host sets it at start-up, before the engine runs.
struct PLATFORM_API Device {
    Size screen{1920, 1080};  // points
    double scale = 1;         // pixels a point
    int refreshRate = 60;
    std::vector<std::string> languages{"en"};  // preferred first, as language tags
    std::string documents = ".";               // the folder of the user's own files

    enum Orientation { kUnknown, kPortrait, kPortraitUpsideDown, kLandscapeLeft, kLandscapeRight };
    Orientation orientation = kUnknown;  // how it is held; lying, where its top is

    static Device& current();
};

}  // namespace platform
