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

// Whether a symbolic link in the folder or below it leads out of it. Nothing of such a package is
// used.
bool hasLinkOut(const std::string& folder);

// The JSON that describes a package. Empty when it can't be read, or the package has a link out.
std::string readDescription(const std::string& folder, const std::string& name = "config.json");

}  // namespace lumbrey
