/*
 * Makes filters that share one scene per version of a file, and registers the maker of this cache.
 */
#include "kestrom/vfx/VlmFilterCacheImplement.h"

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/vfx/FilterImplement.h"

namespace Vlm {

std::shared_ptr<VlmFilter> VlmFilterCacheImplement::createFilter(const std::string& path) {
    const std::string version = fileVersion(path);
    std::shared_ptr<const VFXScene> scene;
    {
        std::lock_guard lock(mutex_);
        // The map holds scenes weakly, the filters own them; entries that no filter keeps alive
        // are dropped here.
        std::erase_if(scenes_, [](const auto& entry) { return entry.second.expired(); });
        if (const auto it = scenes_.find(version); it != scenes_.end()) scene = it->second.lock();
    }
    if (scene) {
        av_log(nullptr, AV_LOG_INFO, "Velmora hit Scene %s\n", path.c_str());
    } else {
        scene = std::make_shared<const VFXScene>(path);
        // Two threads that miss together both read the file. The later entry replaces the other,
        // and both filters keep the scene they got.
        std::lock_guard lock(mutex_);
        // A file that isn't there yet is looked for again.
        if (scene->getFrameByTime(0)) scenes_[version] = scene;
    }
    return std::make_shared<FilterImplement>(std::move(scene));
}

void registerSceneEngine() {
    VlmFilterCache::registerMaker([] { return std::make_shared<VlmFilterCacheImplement>(); });
}

}  // namespace Vlm
