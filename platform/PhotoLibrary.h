#pragma once

#include <functional>
#include <optional>
#include <string>

#include "platform/Export.h"

namespace platform {

// The user's photos and films, which other apps know by identifiers. The host may bring its own
// library at start-up; at first, identifiers are the names of files in the user's folder for
// pictures.
struct PLATFORM_API PhotoLibrary {
    struct Asset {
        bool isVideo = false;
        bool isInCloud = false;  // only there: it must be loaded first
        std::string file;        // empty while it is
    };

    // Nothing for an identifier that the library doesn't know. Any thread.
    std::function<std::optional<Asset>(const std::string& identifier)> find;

    static PhotoLibrary& current();
};

}  // namespace platform
