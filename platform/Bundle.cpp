#include "platform/Bundle.h"

#include <dlfcn.h>

#include <filesystem>

namespace platform {
namespace {

// Beside the library or program that this code is part of, else where an installation puts it.
std::string engineFolder() {
    Dl_info module{};
    dladdr(reinterpret_cast<void*>(&engineFolder), &module);
    const auto folder = std::filesystem::absolute(module.dli_fname).parent_path();
    for (const char* place : {"resources", "../resources", "../share/kestrom"}) {
        if (std::filesystem::is_directory(folder / place)) return folder / place;
    }
    return {};
}

}  // namespace

Bundle& Bundle::engine() {
    static Bundle bundle = [] {
        Bundle found;
        found.setFolder(engineFolder());
        return found;
    }();
    return bundle;
}

Bundle& Bundle::main() {
    static Bundle bundle;
    return bundle;
}

std::string Bundle::findImage(const std::string& name) const {
    if (name.empty() || folder_.empty()) return {};
    std::error_code unreadable;
    for (const char* suffix : {".png", ".jpg", ".webp", ""}) {
        const auto path = std::filesystem::path(folder_) / (name + suffix);
        if (std::filesystem::is_regular_file(path, unreadable)) return path;
    }
    return {};
}

std::string Bundle::find(const std::string& name, const std::string& type) const {
    if (name.empty() || folder_.empty()) return {};
    const auto path = std::filesystem::path(folder_) / (type.empty() ? name : name + "." + type);
    std::error_code unreadable;
    return std::filesystem::exists(path, unreadable) ? path.string() : "";
}

}  // namespace platform
