#pragma once

#include <filesystem>
#include <string>

namespace lumbrey {

// Materials are downloaded: a path in one may name only what lies in its folder. Any other becomes
// empty.
inline void keepInside(std::string& path) {
    const auto inner = std::filesystem::path(path).relative_path().lexically_normal();
    path = !inner.empty() && *inner.begin() == ".." ? "" : inner.string();
}

}  // namespace lumbrey
