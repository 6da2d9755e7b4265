#include "kestrom/source/ImageCache.h"

#include <algorithm>

namespace duzevuzuve {

ImageCache& GetImageCache() {
    static ImageCache cache;
    return cache;
}

ImageCache::ImagePtr ImageCache::get(const std::string& path) {
    std::lock_guard lock(mutex_);
    const auto found = byPath_.find(path);
    if (found == byPath_.end()) return nullptr;
    entries_.splice(entries_.end(), entries_, found->second);
    return found->second->image;
}

void ImageCache::put(const std::string& path, const ImagePtr& image) {
    std::lock_guard lock(mutex_);
    if (image->getByteCount() > maxSize_) return;
    if (const auto old = byPath_.find(path); old != byPath_.end()) removeLocked(old->second);
    byPath_[path] = entries_.insert(entries_.end(), {path, image});
    size_ += image->getByteCount();
    trimLocked();
}

void ImageCache::setMaxSize(int64_t bytes) {
    std::lock_guard lock(mutex_);
    maxSize_ = std::max<int64_t>(bytes, 0);
    trimLocked();
}

int64_t ImageCache::getSize() const {
    std::lock_guard lock(mutex_);
    return size_;
}

void ImageCache::clear() {
    std::lock_guard lock(mutex_);
    while (!entries_.empty()) removeLocked(entries_.begin());
}

void ImageCache::removeLocked(Entries::iterator entry) {
    size_ -= entry->image->getByteCount();
    byPath_.erase(entry->path);
    entries_.erase(entry);
}

void ImageCache::trimLocked() {
    while (size_ > maxSize_) removeLocked(entries_.begin());
}

}  // namespace duzevuzuve
