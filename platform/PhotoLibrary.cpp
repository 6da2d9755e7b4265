/*
 * Provides the process-wide library, whose find at first looks up names below Pictures in the home
 * folder.
 */
#include "platform/PhotoLibrary.h"

#include <cstdlib>
#include <filesystem>

#include "platform/ImageFile.h"

namespace platform {
namespace {

std::optional<PhotoLibrary::Asset> findPicture(const std::string& name) {
    const char* home = std::getenv("HOME");
    // Normalised before the test, so that "a/../../b" shows up as "../b" and is refused, while
    // "a/../b" is simply "b".
    const auto inner = std::filesystem::path(name).lexically_normal();
    if (!home || inner.empty() || inner.is_absolute() || *inner.begin() == "..") return {};
    const auto file = std::filesystem::path(home) / "Pictures" / inner;
    std::error_code unreadable;
    if (!std::filesystem::is_regular_file(file, unreadable)) return {};
    // Whatever can't be read as a picture counts as a film.
    return PhotoLibrary::Asset{.isVideo = !readImageInfo(file), .file = file};
}

}  // namespace

PhotoLibrary& PhotoLibrary::current() {
    static PhotoLibrary library{findPicture};
    return library;
}

}  // namespace platform
