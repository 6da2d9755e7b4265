#pragma once

#include <memory>
#include <string>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/multi_inherit_enable_shared_from_this.h"

namespace Vlm {
class VlmFilter;
}

namespace duzevuzuve {

class EffectManager;
class SourceManager;

// Music that an effect brings along. It ends with the object.
class EffectMusic {
public:
    virtual ~EffectMusic() = default;

    // When it plays, in the effect's time. With the effect's clip it moves, and ends.
    virtual void setRange(const AVTimeRange& range) = 0;
    virtual void setMuted(bool muted) = 0;
};

// What an effect asks of the timeline that it lives on. Any thread may call it.
class EffectHost : public virtual multi_inherit_enable_shared_from_this {
public:
    virtual double getTlVideoAspect() const = 0;
    // Plays the files that an effect draws with.
    virtual std::shared_ptr<SourceManager> getSourceManager() const = 0;
    // A scene file, loaded once however many effects use it; null when there is none.
    virtual std::shared_ptr<Vlm::VlmFilter> loadVlmEffect(const std::string& path) = 0;
    // The part of a file between the trim points, once or over and over; null when it can't be
    // played. The manager is the one that holds the effect.
    virtual std::shared_ptr<EffectMusic> addMusic(const std::string& path, const AVTimeRange& trim,
                                                  bool loop,
                                                  std::weak_ptr<const EffectManager> holder) = 0;
};

}  // namespace duzevuzuve
