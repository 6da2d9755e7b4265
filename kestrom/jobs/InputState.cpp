/*
 * Tells whether a file was shortened or overwritten since the object was made, by keeping its size
 * and eight small samples and later measuring and reading at the same offsets again.
 */
#include "kestrom/jobs/InputState.h"

#include <filesystem>
#include <fstream>

#include "kestrom/core/PathUtils.h"

namespace duzevuzuve {
namespace {

int64_t sizeOf(const std::string& path) {
    const std::string file = translateFilePath(path);
    std::error_code error;
    const bool regular = std::filesystem::is_regular_file(file, error);
    const auto size = regular ? std::filesystem::file_size(file, error) : 0;
    return error ? 0 : int64_t(size);
}

}  // namespace

// The members are set in the order of the class: readSamples needs path_ and size_ ready.
InputState::InputState(const std::string& path)
    : path_(path), size_(sizeOf(path)), samples_(readSamples()) {}

bool InputState::hasChanged() const {
    std::error_code error;
    if (size_ == 0 || !std::filesystem::exists(translateFilePath(path_), error)) return false;
    return sizeOf(path_) < size_ || readSamples() != samples_;
}

// None from the very beginning, where a recorder writes the length when it ends.
std::string InputState::readSamples() const {
    constexpr int64_t kPlaces = 8, kBytes = 64;
    std::string samples;
    std::ifstream file;
    if (size_ > 0) file.open(translateFilePath(path_), std::ios::binary);
    // Under 512 bytes nothing is sampled and just the size counts. For 6400 bytes the offsets run
    // from 736 to 6336.
    for (int64_t i = 1; file && i <= kPlaces && size_ >= kPlaces * kBytes; ++i) {
        char bytes[kBytes];
        file.seekg(size_ * i / kPlaces - kBytes);
        if (file.read(bytes, kBytes)) samples.append(bytes, kBytes);
    }
    return samples;
}

}  // namespace duzevuzuve
