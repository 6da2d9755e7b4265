/*
 * Keeps ordered lists of effects by group number, under one lock. Changes to a list renumber its
 * effects and raise version_. Removed effects are moved into a local list first, so that their
 * last reference is dropped after the lock is released. The clip range is remembered here and
 * passed to present and later effects.
 */
#include "kestrom/effects/AVCommonEffectManager.h"

#include "kestrom/effects/VideoEffect.h"

namespace duzevuzuve {

std::shared_ptr<AVCommonEffect> AVCommonEffectManager::insertEffect(int group, int position,
                                                                    const std::string& type) {
    // Created before the lock is taken, so a slow creation doesn't hold up readers.
    auto effect = createEffect(type);
    if (!effect) return nullptr;
    std::unique_lock lock(mutex_);
    // Takes the effect's own lock while the manager's is held, as setClipRange() does. Code that
    // holds an effect's lock must therefore not call into the manager, or the two can deadlock.
    effect->setClipRange(clipRange_.getStartUs(), clipRange_.getEndUs());
    auto& effects = groups_[group];
    // Positions outside the list append: with 3 effects, both -1 and 7 become 3.
    if (position < 0 || position > int(effects.size())) position = effects.size();
    effects.insert(effects.begin() + position, effect);
    renumberLocked(effects);
    return effect;
}

std::shared_ptr<AVCommonEffect> AVCommonEffectManager::getEffectByIndex(int group,
                                                                        int position) const {
    std::shared_lock lock(mutex_);
    auto it = groups_.find(group);
    if (it == groups_.end() || position < 0 || position >= int(it->second.size())) return nullptr;
    // The caller shares ownership, so the effect stays valid even if it is removed meanwhile.
    return it->second[position];
}

int AVCommonEffectManager::getEffectCount(int group) const {
    std::shared_lock lock(mutex_);
    auto it = groups_.find(group);
    return it != groups_.end() ? it->second.size() : 0;
}

void AVCommonEffectManager::removeEffect(int group, int position) {
    Effects removed;  // released after the lock
    std::unique_lock lock(mutex_);
    auto it = groups_.find(group);
    if (it != groups_.end() && position >= 0 && position < int(it->second.size())) {
        removeLocked(it, position, removed);
    }
}

void AVCommonEffectManager::removeEffectByUUID(uint32_t id) {
    // Declared before the lock and thus destroyed after it: effect destructors don't run under the
    // mutex.
    Effects removed;
    std::unique_lock lock(mutex_);
    auto [group, position] = findLocked(id);
    if (group != groups_.end()) removeLocked(group, position, removed);
}

void AVCommonEffectManager::moveEffectByUUID(uint32_t id, int position) {
    std::unique_lock lock(mutex_);
    auto [group, old] = findLocked(id);
    if (group == groups_.end()) return;
    auto& effects = group->second;
    auto effect = std::move(effects[old]);
    effects.erase(effects.begin() + old);
    // The position counts in the list without the moved effect: in A B C D, moving A to 2 leaves B
    // C D and gives B C A D. The clamp comes after the erase, so the largest position is the new
    // end.
    effects.insert(effects.begin() + std::clamp(position, 0, int(effects.size())), effect);
    renumberLocked(effects);
}

std::pair<std::map<int, AVCommonEffectManager::Effects>::iterator, int>
AVCommonEffectManager::findLocked(uint32_t id) {
    for (auto it = groups_.begin(); it != groups_.end(); ++it) {
        auto found =
            std::ranges::find(it->second, id, [](auto& effect) { return effect->GetID(); });
        if (found != it->second.end()) return {it, found - it->second.begin()};
    }
    // An end iterator means that no group has the id; the 0 beside it has no meaning then.
    return {groups_.end(), 0};
}

void AVCommonEffectManager::removeLocked(std::map<int, Effects>::iterator group, int position,
                                         Effects& removed) {
    auto& effects = group->second;
    removed.push_back(std::move(effects[position]));
    effects.erase(effects.begin() + position);
    renumberLocked(effects);
    // Empty groups don't stay in the map. This has to come last because effects refers into the
    // group, and the caller's iterator is invalid afterwards.
    if (effects.empty()) groups_.erase(group);
}

// Needs the exclusive lock. Indexes follow list positions, so it runs after each insertion,
// removal or move.
void AVCommonEffectManager::renumberLocked(const Effects& group) {
    for (size_t i = 0; i < group.size(); ++i) group[i]->setIndex(i);
    ++version_;
}

void AVCommonEffectManager::removeAllEffect(int group) {
    Effects removed;
    {
        std::unique_lock lock(mutex_);
        // The list is moved out, not copied: a second set of pointers would spoil the use count
        // that stopAbandoned() checks.
        if (auto node = groups_.extract(group)) removed = std::move(node.mapped());
        ++version_;
    }
    // Runs outside the lock, so stopping a decoder doesn't block other calls to the manager.
    stopAbandoned(removed);
}

void AVCommonEffectManager::removeAllEffectQueues() {
    std::map<int, Effects> removed;
    {
        std::unique_lock lock(mutex_);
        removed.swap(groups_);
        ++version_;
    }
    for (auto& [group, effects] : removed) stopAbandoned(effects);
}

void AVCommonEffectManager::setClipRange(int64_t start, int64_t end) {
    std::unique_lock lock(mutex_);
    clipRange_.setRange(start, end);
    for (auto& [group, effects] : groups_) {
        for (auto& effect : effects) {
            effect->setClipRange(clipRange_.getStartUs(), clipRange_.getEndUs());
        }
    }
}

void AVCommonEffectManager::stopAbandoned(const Effects& effects) {
    for (auto& effect : effects) {
        // A count of 1 means that only the removed list still holds the effect. If someone else
        // holds it, its decoder is left running. The list must already be out of groups_ here,
        // since otherwise others could still fetch the effect.
        auto* video = effect->getVideoEffect();
        if (video && effect.use_count() == 1) video->stopDec();
    }
}

}  // namespace duzevuzuve
