#pragma once

#include <memory>
#include <string>

#include "kestrom/core/multi_inherit_enable_shared_from_this.h"

namespace Vlm {
class VlmFilter;
}

namespace duzevuzuve {

class SourceManager;

// What an effect asks of the timeline that it lives on. Any thread may call it.
class EffectHost : public virtual multi_inherit_enable_shared_from_this {
public:
    virtual double getTlVideoAspect() const = 0;
    // Plays the files that an effect draws with.
    virtual std::shared_ptr<SourceManager> getSourceManager() const = 0;
    // A scene file, loaded once however many effects use it; null when there is none.
    virtual std::shared_ptr<Vlm::VlmFilter> loadVlmEffect(const std::string& path) = 0;
};

}  // namespace duzevuzuve
