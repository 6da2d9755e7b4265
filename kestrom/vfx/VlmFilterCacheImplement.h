#pragma once

#include <map>
#include <mutex>

#include "kestrom/effects/VlmFilterCache.h"
#include "kestrom/vfx/VFXScene.h"

namespace Vlm {

// Filters of the same file share what was read, for as long as one of them is there.
class VlmFilterCacheImplement : public VlmFilterCache {
public:
    std::shared_ptr<VlmFilter> createFilter(const std::string& path) override;

private:
    std::mutex mutex_;                                             // not held while a file is read
    std::map<std::string, std::weak_ptr<const VFXScene>> scenes_;  // by fileVersion()
};

// Timelines then have scenes.
void registerSceneEngine();

}  // namespace Vlm
