#pragma once

#include <map>
#include <mutex>

#include "kestrom/templates/ImageFilterData.h"

namespace VAV {

// The filter files that were drawn last. Any thread.
class ImageFilterDataCache {
public:
    static ImageFilterDataCache& getInstance();

    // The first filter of the file; null when it has none.
    std::shared_ptr<ImageFilterData> getImageFilterData(const std::string& path);

    void setMaxCacheSize(int files);  // 0 keeps none
    void clearCache();

private:
    void shrinkLocked(size_t files);

    std::mutex mutex_;  // not held while a file is read
    std::map<std::string, std::shared_ptr<ImageFilterData>> files_;  // by fileVersion()
    size_t most_ = 5;
};

}  // namespace VAV
