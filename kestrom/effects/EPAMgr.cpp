/*
 * Collects changed attributes by mask and hands them to onNtifyDirtyInfos() in one batch when the
 * effect is rendered. A later change to the same mask replaces one that still waits. States are
 * kept apart and outlast the batch.
 */
#include "kestrom/effects/EPAMgr.h"

#include <mutex>
#include <utility>

namespace duzevuzuve {

using Attribute = std::shared_ptr<BaseParticlularAttribute>;

void EPAMgr::setDirtyAttribute(ParticularAttributeMask mask, Attribute attr) {
    std::unique_lock lock(epaMutex_);
    setDirtyAttributeLocked(mask, std::move(attr));
}

void EPAMgr::setDirtyAttribute(ParticularAttributeMask mask, std::string state, Attribute attr) {
    std::unique_lock lock(epaMutex_);
    setDirtyAttributeLocked(mask, std::move(state), std::move(attr));
}

// The caller holds epaMutex_ exclusively, here and in the overload below.
void EPAMgr::setDirtyAttributeLocked(ParticularAttributeMask mask, Attribute attr) {
    attributes_[mask] = std::move(attr);
    dirty_ = true;
}

void EPAMgr::setDirtyAttributeLocked(ParticularAttributeMask mask, std::string state,
                                     Attribute attr) {
    states_[mask] = std::move(state);
    setDirtyAttributeLocked(mask, std::move(attr));
}

bool EPAMgr::hasDirtyAttribute(ParticularAttributeMask mask) const {
    std::shared_lock lock(epaMutex_);
    // True only while the change waits; the next updateDirtyAttributes() takes it away.
    return attributes_.contains(mask);
}

std::string EPAMgr::getState(ParticularAttributeMask mask) const {
    std::shared_lock lock(epaMutex_);
    auto it = states_.find(mask);
    return it != states_.end() ? it->second : std::string();
}

bool EPAMgr::updateDirtyAttributes(VideoCommRenderEnv& env) {
    if (!dirty_) return false;
    ParticularAttributes attrs;
    {
        std::unique_lock lock(epaMutex_);
        // Swapping keeps the lock short and lets the callback run without it, so it may set
        // attributes itself. Those land in the emptied map, set dirty_ again and go out with the
        // next batch.
        attrs.swap(attributes_);
        dirty_ = false;
    }
    onNtifyDirtyInfos(env, attrs);
    return true;
}

}  // namespace duzevuzuve
