#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <shared_mutex>
#include <string>
#include <string_view>

#include "kestrom/core/UniqueIdHelper.h"
#include "kestrom/core/multi_inherit_enable_shared_from_this.h"
#include "kestrom/effects/EffectDesc.h"
#include "kestrom/effects/PropValue.h"

namespace duzevuzuve {

class EffectManager;
class EffectHost;
class VideoEffect;
class VideoTransition;

// The base of everything that the timeline applies over time: a bag of key-framed properties.
//
// Any thread writes and reads properties by name. A render thread picks the writes up with one
// check per frame, which reports every property that changed to the effect's own hooks.
// Times are microseconds in the effect's time; a negative one stands for the base value.
class Effect : public virtual multi_inherit_enable_shared_from_this,
               public KGL::UniqueIdHelper<Effect> {
public:
    explicit Effect(std::weak_ptr<EffectHost> host);

    // The first write of a name creates the property with the kind of the call; later writes of
    // another kind are refused. Values outside the declared range are kept as they are.
    void setIntVal(const std::string& name, int64_t v, int64_t t = -1) { write(name, v, t); }
    void setFloatVal(const std::string& name, double v, int64_t t = -1) { write(name, v, t); }
    void setVec2Val(const std::string& name, const Eigen::Vector2f& v, int64_t t = -1) {
        write(name, v, t);
    }
    void setVec3Val(const std::string& name, const Eigen::Vector3f& v, int64_t t = -1) {
        write(name, v, t);
    }
    void setVec4Val(const std::string& name, const Eigen::Vector4f& v, int64_t t = -1) {
        write(name, v, t);
    }
    void setStringVal(const std::string& name, std::string v, int64_t t = -1);

    // The value in force at t, or the declared default of a property that was never written.
    int64_t getIntVal(const std::string& name, int64_t t = -1) const {
        return read<int64_t>(name, t);
    }
    double getFloatVal(const std::string& name, int64_t t = -1) const {
        return read<double>(name, t);
    }
    Eigen::Vector2f getVec2Val(const std::string& name, int64_t t = -1) const {
        return read<Eigen::Vector2f>(name, t);
    }
    Eigen::Vector3f getVec3Val(const std::string& name, int64_t t = -1) const {
        return read<Eigen::Vector3f>(name, t);
    }
    Eigen::Vector4f getVec4Val(const std::string& name, int64_t t = -1) const {
        return read<Eigen::Vector4f>(name, t);
    }
    std::string getStringVal(const std::string& name, int64_t t = -1) const;
    // The same for int64_t, double or a vector.
    template <class T>
    T read(const std::string& name, int64_t t = -1) const {
        std::shared_lock lock(mutex_);
        return readLocked<T>(name, t);
    }

    bool removeKeyframeAtTime(const std::string& name, int64_t t);
    bool removeAllKeyframe(const std::string& name);
    bool removeAllEffectKeyFrame();
    bool hasKeyframeList(const std::string& name) const;
    // The key frame after t in mode 2, else the one up to t; -1 when there is none.
    int64_t findKeyframeTime(const std::string& name, int64_t t, int mode) const;
    bool hasPropValue(const std::string& name) const;

    // Reports every property written since the last call to the hooks: numbers first, then
    // strings, each in byte order of the names. Returns whether anything changed.
    bool checkEffectProps();
    bool propsChanged() const { return propsDirty_; }

    // The manager that holds the effect. Setting one calls onSettingChanged(kOwnerChanged).
    std::shared_ptr<EffectManager> getOwner() const;
    void setOwner(std::shared_ptr<EffectManager> owner);
    void removeFromOwner();
    void moveInOwner(int position);

    const EffectDesc& getDesc() const { return desc; }
    // The position in the manager's group.
    uint32_t getIndex() const { return index_; }
    void setIndex(uint32_t index) { index_ = index; }
    std::shared_ptr<EffectHost> getHost() const { return host_.lock(); }
    float getTimelineVideoAspect() const;

    // This object as the class that the id names, or null. Lets code ask for classes of rooms that
    // it can't include: each class answers its own id and passes every other one to its base.
    virtual void* QueryInterface(std::string_view id) { return nullptr; }
    VideoEffect* getVideoEffect() { return as<VideoEffect>("veffect"); }
    VideoTransition* getVideoTransition() { return as<VideoTransition>("vtrans"); }

    template <class T>
    T* as(std::string_view id) {
        return static_cast<T*>(QueryInterface(id));
    }

    // Whether the effect fills a placed frame of its own instead of the whole canvas.
    virtual bool isLocalEffect() const { return false; }

protected:
    enum SettingFlags { kRangeChanged = 1, kOwnerChanged = 2, kEnableChanged = 4 };

    // Called once per changed property with the lock held exclusively: use only the ...Locked
    // forms inside. Answer whether the name was yours.
    virtual bool onCheckProp(const std::string& name, const PropValue& value) { return false; }
    virtual bool onCheckStrProp(const std::string& name, const PropStrValue& value) {
        return false;
    }
    // Called after those, with the lock released.
    virtual void onCheckPropFinished() {}
    // Called with the lock released.
    virtual void onSettingChanged(int flags) {}

    void setIntValLocked(const std::string& name, int64_t v, int64_t t) { writeLocked(name, v, t); }
    void setFloatValLocked(const std::string& name, double v, int64_t t) {
        writeLocked(name, v, t);
    }
    void setVec4ValLocked(const std::string& name, const Eigen::Vector4f& v, int64_t t) {
        writeLocked(name, v, t);
    }
    void setStringValLocked(const std::string& name, std::string v, int64_t t);

    int64_t getIntValLocked(const std::string& name, int64_t t) const {
        return readLocked<int64_t>(name, t);
    }
    double getFloatValLocked(const std::string& name, int64_t t) const {
        return readLocked<double>(name, t);
    }
    Eigen::Vector2f getVec2ValLocked(const std::string& name, int64_t t) const {
        return readLocked<Eigen::Vector2f>(name, t);
    }
    Eigen::Vector3f getVec3ValLocked(const std::string& name, int64_t t) const {
        return readLocked<Eigen::Vector3f>(name, t);
    }
    Eigen::Vector4f getVec4ValLocked(const std::string& name, int64_t t) const {
        return readLocked<Eigen::Vector4f>(name, t);
    }
    std::string getStringValLocked(const std::string& name, int64_t t) const;

    EffectDesc desc;  // filled by the concrete class's constructor, constant afterwards
    const std::weak_ptr<EffectHost> host_;

    // Guards the properties, the owner and what derived classes make of them.
    mutable std::shared_mutex mutex_;

private:
    void write(const std::string& name, const KeyFrameTimeValue& v, int64_t t) {
        std::unique_lock lock(mutex_);
        writeLocked(name, v, t);
    }
    void writeLocked(const std::string& name, const KeyFrameTimeValue& v, int64_t t);

    template <class T>
    T readLocked(const std::string& name, int64_t t) const {
        auto it = props_.find(name);
        return it != props_.end() ? it->second.get<T>(t) : desc.getDefault<T>(name);
    }

    // Calls f on the numeric and on the string property of that name, whichever exist.
    template <class F>
    bool change(const std::string& name, F f);

    std::atomic<uint32_t> index_ = 0;
    std::weak_ptr<EffectManager> owner_;
    std::map<std::string, PropValue> props_;
    std::map<std::string, PropStrValue> strProps_;
    std::atomic<bool> propsDirty_ = false;
};

}  // namespace duzevuzuve
