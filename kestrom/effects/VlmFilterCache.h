#pragma once

#include <functional>
#include <memory>
#include <string>

namespace Vlm {

class VlmFilter;

// The scene files of a timeline, each loaded once. The scene engine registers its cache at
// start-up; without it there are no scenes.
class VlmFilterCache {
public:
    virtual ~VlmFilterCache() = default;
    virtual std::shared_ptr<VlmFilter> createFilter(const std::string& path) = 0;

    static std::shared_ptr<VlmFilterCache> createFilterCache() {
        return maker() ? maker()() : nullptr;
    }
    static void registerMaker(std::function<std::shared_ptr<VlmFilterCache>()> make) {
        maker() = std::move(make);
    }

private:
    static std::function<std::shared_ptr<VlmFilterCache>()>& maker() {
        static std::function<std::shared_ptr<VlmFilterCache>()> make;
        return make;
    }
};

}  // namespace Vlm
