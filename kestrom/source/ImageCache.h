#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

#include "kestrom/core/UxImage.h"

namespace duzevuzuve {

// Decoded still pictures by the fileVersion() of their files, the ones used last kept longest.
class ImageCache {
public:
    using ImagePtr = std::shared_ptr<Oriel::UxAVFrameImage>;

    ImagePtr get(const std::string& path);  // null when it isn't there
    void put(const std::string& path, const ImagePtr& image);
    void setMaxSize(int64_t bytes);
    int64_t getSize() const;  // bytes of pixels
    void clear();

private:
    struct Entry {
        std::string path;
        ImagePtr image;
    };
    using Entries = std::list<Entry>;

    void removeLocked(Entries::iterator entry);
    void trimLocked();

    mutable std::mutex mutex_;
    Entries entries_;  // least recently used first
    std::unordered_map<std::string, Entries::iterator> byPath_;
    int64_t size_ = 0;
    int64_t maxSize_ = 0;  // nothing is kept until somebody allows it
};

// The one of this process.
ImageCache& GetImageCache();

}  // namespace duzevuzuve
