/*
 * Keeps an effect's numeric and string properties in two maps and carries writes from any thread
 * to the effect's hooks. Setters and key frame removals change a property under the exclusive lock
 * and raise propsDirty_. checkEffectProps lowers that flag, hands the changed properties to the
 * hooks while still locked, and finishes with the lock released. The ...Locked forms rely on the
 * caller holding mutex_. Calls to the manager and to onSettingChanged are made without the lock.
 */
#include "kestrom/effects/Effect.h"

#include "kestrom/core/FFmpeg.h"
#include "kestrom/effects/EffectHost.h"
#include "kestrom/effects/EffectManager.h"

namespace duzevuzuve {

namespace {

// av_log only reports, even at panic level, so execution goes on and the caller has to act on the
// false.
bool checkName(const std::string& name) {
    if (!name.empty()) return true;
    av_log(nullptr, AV_LOG_PANIC, "Assertion %s failed at %s:%d\n", "!param.empty()", __FILE__,
           __LINE__);
    return false;
}

}  // namespace

Effect::Effect(std::weak_ptr<EffectHost> host) : host_(std::move(host)) {
    GetID();  // several threads ask for it later
}

// try_emplace leaves an existing property alone, so only then is set needed.
void Effect::writeLocked(const std::string& name, const KeyFrameTimeValue& v, int64_t t) {
    if (!checkName(name)) return;
    auto [it, added] = props_.try_emplace(name, v, t);
    if (!added) it->second.set(v, t);
    propsDirty_ = true;
}

void Effect::setStringVal(const std::string& name, std::string v, int64_t t) {
    std::unique_lock lock(mutex_);
    setStringValLocked(name, std::move(v), t);
}

void Effect::setStringValLocked(const std::string& name, std::string v, int64_t t) {
    if (!checkName(name)) return;
    auto it = strProps_.find(name);
    if (it == strProps_.end()) {
        strProps_.try_emplace(name, std::move(v), t);
    } else {
        it->second.setString(std::move(v), t);
    }
    propsDirty_ = true;
}

std::string Effect::getStringVal(const std::string& name, int64_t t) const {
    std::shared_lock lock(mutex_);
    return getStringValLocked(name, t);
}

std::string Effect::getStringValLocked(const std::string& name, int64_t t) const {
    auto it = strProps_.find(name);
    return it != strProps_.end() ? it->second.getString(t) : desc.getDefaultString(name);
}

// True means that the name was acceptable, not that a property or key frame was found. f runs
// under the exclusive lock and must not call the locking methods.
template <class F>
bool Effect::change(const std::string& name, F f) {
    if (!checkName(name)) return false;
    std::unique_lock lock(mutex_);
    if (auto it = props_.find(name); it != props_.end()) f(it->second);
    if (auto it = strProps_.find(name); it != strProps_.end()) f(it->second);
    propsDirty_ = true;
    return true;
}

bool Effect::removeKeyframeAtTime(const std::string& name, int64_t t) {
    return change(name, [t](auto& prop) { prop.removeKft(t); });
}

bool Effect::removeAllKeyframe(const std::string& name) {
    return change(name, [](auto& prop) { prop.removeAllKft(); });
}

bool Effect::removeAllEffectKeyFrame() {
    std::unique_lock lock(mutex_);
    for (auto& [name, prop] : props_) prop.removeAllKft();
    for (auto& [name, prop] : strProps_) prop.removeAllKft();
    propsDirty_ = true;
    return true;
}

bool Effect::hasKeyframeList(const std::string& name) const {
    return findKeyframeTime(name, 0, 0) >= 0;
}

// A numeric property answers first; a string property of the same name is then not asked.
int64_t Effect::findKeyframeTime(const std::string& name, int64_t t, int mode) const {
    std::shared_lock lock(mutex_);
    if (auto it = props_.find(name); it != props_.end()) return it->second.findKft(t, mode);
    if (auto it = strProps_.find(name); it != strProps_.end()) return it->second.findKft(t, mode);
    return -1;
}

bool Effect::hasPropValue(const std::string& name) const {
    std::shared_lock lock(mutex_);
    return props_.contains(name) || strProps_.contains(name);
}

bool Effect::checkEffectProps() {
    // Spares an unchanged effect the lock, since this runs for every frame.
    if (!propsDirty_) return false;
    {
        std::unique_lock lock(mutex_);
        // Lowered before the walk, so that a hook's own ...Locked write raises it again for the
        // next call. Of two threads that passed the first test, only one gets true here.
        if (!propsDirty_.exchange(false)) return false;
        for (auto& [name, prop] : props_) {
            if (prop.takeChanged()) onCheckProp(name, prop);
        }
        for (auto& [name, prop] : strProps_) {
            if (prop.takeChanged()) onCheckStrProp(name, prop);
        }
    }
    onCheckPropFinished();
    return true;
}

std::shared_ptr<EffectManager> Effect::getOwner() const {
    std::shared_lock lock(mutex_);
    return owner_.lock();
}

void Effect::setOwner(std::shared_ptr<EffectManager> owner) {
    {
        std::unique_lock lock(mutex_);
        owner_ = owner;
    }
    // The hook may take the lock itself, which would deadlock inside the block above. Clearing the
    // owner gives no notice.
    if (owner) onSettingChanged(kOwnerChanged);
}

// The manager is called through a strong reference and without the effect's lock. The effect is
// used again after the manager let it go, so the caller needs a reference of its own.
void Effect::removeFromOwner() {
    if (auto owner = getOwner()) owner->removeEffectByUUID(GetID());
    setOwner(nullptr);
}

void Effect::moveInOwner(int position) {
    if (auto owner = getOwner()) owner->moveEffectByUUID(GetID(), position);
}

float Effect::getTimelineVideoAspect() const {
    auto host = getHost();
    return host ? host->getTlVideoAspect() : 1.0f;
}

}  // namespace duzevuzuve
