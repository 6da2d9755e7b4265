#pragma once

#include <string>

namespace lumbrey {

// What the session wants to know of a file. Everything is 0 for one that can't be read.
struct MediaFacts {
    double duration = 0;           // seconds
    double width = 0, height = 0;  // upright
    double rotation = 0;           // degrees from what is stored
};

// Looks into the file only when it is new or has changed since the last time. Main thread only.
const MediaFacts& mediaFacts(const std::string& path);

}  // namespace lumbrey
