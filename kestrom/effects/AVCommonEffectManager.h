#pragma once

#include <algorithm>
#include <atomic>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/effects/AVCommonEffect.h"
#include "kestrom/effects/EffectManager.h"

namespace duzevuzuve {

// One render thread's own list of a manager's effects, in drawing order. It holds only those that
// answer the thread's interface T, and keeps them alive until it is refreshed.
template <class T>
struct EffectQueue {
    struct Entry {
        std::shared_ptr<AVCommonEffect> effect;
        T* as;
        int group;
    };
    std::vector<Entry> entries;
    std::optional<uint32_t> version;  // of the manager's groups when the list was made
};

// Keeps effects in numbered groups, each an ordered list. Any thread edits the groups; render
// threads draw from queues of their own, which they refresh when an edit made them stale.
class AVCommonEffectManager : public EffectManager {
public:
    using EffectManager::EffectManager;

    // Creates an effect by type name and adds it to a group, at its end when the position is
    // negative or past it. Null for an unknown type.
    std::shared_ptr<AVCommonEffect> appendEffect(int group, const std::string& type) {
        return insertEffect(group, -1, type);
    }
    std::shared_ptr<AVCommonEffect> insertEffect(int group, int position, const std::string& type);

    std::shared_ptr<AVCommonEffect> getEffectByIndex(int group, int position) const;
    int getEffectCount(int group) const;

    void removeEffect(int group, int position);
    void removeEffectByUUID(uint32_t id) override;
    void moveEffectByUUID(uint32_t id, int position) override;
    void removeAllEffect(int group);
    void removeAllEffectQueues();

    // The range of the clip, or other parent, that the effects live in.
    void setClipRange(int64_t start, int64_t end);

protected:
    using Effects = std::vector<std::shared_ptr<AVCommonEffect>>;

    // An effect of the manager's own family, owned by the manager.
    virtual std::shared_ptr<AVCommonEffect> createEffect(const std::string& type) = 0;

    template <class T>
    bool isStale(const EffectQueue<T>& queue) const {
        return queue.version != version_;
    }
    // Render thread: rebuilds its queue if it is stale, and returns the effects that left it, whose
    // resources are to be released on this thread.
    template <class T>
    Effects refreshQueue(EffectQueue<T>& queue, std::string_view interfaceId);
    // Render thread: lets go of everything, before it ends.
    template <class T>
    void releaseQueue(EffectQueue<T>& queue);

    // Calls f on every effect that answers the interface.
    template <class T, class F>
    void forEachEffect(std::string_view interfaceId, F f) const;

    // Stops the decoders of video effects that nothing but the list holds any more.
    static void stopAbandoned(const Effects& effects);

private:
    // The group of an effect, and its position there. The group is the end when it isn't here.
    std::pair<std::map<int, Effects>::iterator, int> findLocked(uint32_t id);
    void removeLocked(std::map<int, Effects>::iterator group, int position, Effects& removed);
    void renumberLocked(const Effects& group);

    std::map<int, Effects> groups_;
    std::atomic<uint32_t> version_ = 0;  // counts the edits of groups_
    AVTimeRange clipRange_;
};

template <class T>
AVCommonEffectManager::Effects AVCommonEffectManager::refreshQueue(EffectQueue<T>& queue,
                                                                   std::string_view interfaceId) {
    if (!isStale(queue)) return {};
    std::map<int, Effects> groups;
    {
        std::shared_lock lock(mutex_);
        groups = groups_;
        queue.version = version_;
    }
    auto old = std::exchange(queue.entries, {});
    for (auto& [group, effects] : groups) {
        for (auto& effect : effects) {
            if (T* as = effect->template as<T>(interfaceId)) {
                queue.entries.push_back({effect, as, group});
            }
        }
    }
    Effects departed;
    for (auto& entry : old) {
        bool stays = std::any_of(queue.entries.begin(), queue.entries.end(),
                                 [&](auto& now) { return now.effect == entry.effect; });
        if (!stays) departed.push_back(std::move(entry.effect));
    }
    return departed;
}

template <class T>
void AVCommonEffectManager::releaseQueue(EffectQueue<T>& queue) {
    Effects effects;
    for (auto& entry : queue.entries) effects.push_back(std::move(entry.effect));
    queue = {};
    stopAbandoned(effects);
}

template <class T, class F>
void AVCommonEffectManager::forEachEffect(std::string_view interfaceId, F f) const {
    std::shared_lock lock(mutex_);
    for (auto& [group, effects] : groups_) {
        for (auto& effect : effects) {
            if (T* as = effect->template as<T>(interfaceId)) f(*as);
        }
    }
}

}  // namespace duzevuzuve
