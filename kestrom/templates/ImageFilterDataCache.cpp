#include "kestrom/templates/ImageFilterDataCache.h"

#include <algorithm>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/PathUtils.h"

namespace VAV {

ImageFilterDataCache& ImageFilterDataCache::getInstance() {
    static ImageFilterDataCache cache;
    return cache;
}

std::shared_ptr<ImageFilterData> ImageFilterDataCache::getImageFilterData(const std::string& path) {
    const std::string version = fileVersion(path);
    {
        std::lock_guard lock(mutex_);
        if (const auto known = files_.find(version); known != files_.end()) return known->second;
    }
    const auto filters = ImageFilterData::loadFiltersFromFile(path);
    if (filters.empty()) return nullptr;
    const auto filter = filters[0];
    filter->lastUsed = av_gettime_relative();
    std::lock_guard lock(mutex_);
    if (most_ > 0) {
        shrinkLocked(most_ - 1);
        files_[version] = filter;
    }
    return filter;
}

void ImageFilterDataCache::setMaxCacheSize(int files) {
    std::lock_guard lock(mutex_);
    most_ = size_t(std::max(files, 0));
    shrinkLocked(most_);
}

void ImageFilterDataCache::clearCache() {
    std::lock_guard lock(mutex_);
    files_.clear();
}

void ImageFilterDataCache::shrinkLocked(size_t files) {
    while (files_.size() > files) {
        files_.erase(std::ranges::min_element(
            files_, {}, [](const auto& entry) { return entry.second->lastUsed.load(); }));
    }
}

}  // namespace VAV
