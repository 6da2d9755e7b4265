#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <shared_mutex>
#include <string>

#include "kestrom/effects/VideoRenderInfo.h"

namespace duzevuzuve {

// Heavy data that was loaded once for an effect. Derive from it, or wrap a value.
class BaseParticlularAttribute {
public:
    virtual ~BaseParticlularAttribute() = default;
};

template <class T>
class ParticularAttribute : public BaseParticlularAttribute {
public:
    explicit ParticularAttribute(T v) : value(std::move(v)) {}
    T value;
};

enum ParticularAttributeMask {
    kAttrJsonProp = 1,
    kAttrVlmFile = 2,
    kAttrEffectDir = 3,
    kAttrWebpFile = 4,
    kAttrSlots = 5,
    kAttrSlotColor = 6,
};

using ParticularAttributes =
    std::map<ParticularAttributeMask, std::shared_ptr<BaseParticlularAttribute>>;

// A mailbox through which a template effect hands loaded data from the interface thread to the
// render thread. Of several attributes of one kind only the newest is delivered.
class EPAMgr {
public:
    // Guarded by the owning effect's own mutex.
    explicit EPAMgr(std::shared_mutex& mutex) : epaMutex_(mutex) {}
    virtual ~EPAMgr() = default;

    // The state tells what the attribute was made from, for example its folder.
    void setDirtyAttribute(ParticularAttributeMask mask,
                           std::shared_ptr<BaseParticlularAttribute> attr);
    void setDirtyAttribute(ParticularAttributeMask mask, std::string state,
                           std::shared_ptr<BaseParticlularAttribute> attr);
    // For callers that hold the mutex, such as property hooks.
    void setDirtyAttributeLocked(ParticularAttributeMask mask,
                                 std::shared_ptr<BaseParticlularAttribute> attr);
    void setDirtyAttributeLocked(ParticularAttributeMask mask, std::string state,
                                 std::shared_ptr<BaseParticlularAttribute> attr);

    bool isDirty() const { return dirty_; }
    bool hasDirtyAttribute(ParticularAttributeMask mask) const;
    // Kept after the delivery; empty when none was given.
    std::string getState(ParticularAttributeMask mask) const;
    bool sameAttrState(ParticularAttributeMask mask, const std::string& state) const {
        return getState(mask) == state;
    }

    // Render thread: delivers what waits to onNtifyDirtyInfos. Returns whether anything did.
    bool updateDirtyAttributes(VideoCommRenderEnv& env);

protected:
    virtual void onNtifyDirtyInfos(VideoCommRenderEnv& env, ParticularAttributes& attrs) {}

    std::shared_mutex& epaMutex_;

private:
    std::atomic<bool> dirty_ = false;
    ParticularAttributes attributes_;
    std::map<ParticularAttributeMask, std::string> states_;
};

}  // namespace duzevuzuve
