/*
 * Holds a track's transitions by the ID of the clip before them, with ID 0 for the default of
 * clips that have none, and at most one template that can take over the picture. Edits go through
 * change, which alters set_ under the lock and raises changed_. When the render thread sees that
 * flag it copies set_ to renderSet_, and it draws from the copy without the lock. Calls that need
 * a new layout reach the track only after mutex_ is released, because the track's lock comes
 * first.
 */
#include "kestrom/timeline/TransitionManager.h"

#include <algorithm>
#include <set>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/timeline/Timeline.h"
#include "kestrom/timeline/VideoMainTrack.h"

namespace duzevuzuve {

TransitionManager::TransitionManager(const std::shared_ptr<VideoMainTrack>& track)
    : EffectManager(track->getTimeline()), track_(track) {}

// --- Editing

template <class F>
bool TransitionManager::change(F f) {
    std::unique_lock lock(mutex_);
    if (!f(set_)) return false;
    // Raised with the lock still held, so refreshOnRenderThread can't clear the flag without also
    // copying this edit.
    changed_ = true;
    return true;
}

std::shared_ptr<VideoTransition> TransitionManager::setVideoTransition(const std::string& type,
                                                                       int index) {
    auto track = track_.lock();
    // A negative index leaves the clip null on purpose and leads to ID 0, the default. The track
    // is asked before mutex_ is taken, to keep the lock order.
    auto clip = track && index >= 0 ? track->getClipByIndex(index) : nullptr;
    if (index >= 0 && !clip) return nullptr;

    auto transition = VideoTransition::CreateVideoTransition(host_, type);
    if (!transition) {
        av_log(nullptr, AV_LOG_WARNING, "setVideoTransition: no transition %s\n", type.c_str());
        return nullptr;
    }
    setEffectOwner(*transition);
    // Bound before it is stored, so other threads find only a finished transition.
    transition->bindClip(clip);
    uint32_t clipId = clip ? clip->GetID() : 0;
    std::shared_ptr<VideoTransition> old;
    change([&](Set& set) {
        // old outlives the call, so a replaced transition is let go of after the lock.
        old = std::exchange(set.transitions[clipId], transition);
        return true;
    });
    if (track) track->reArrangeClipInoutPoint(index);
    av_log(nullptr, AV_LOG_INFO, "setVideoTransition %d %d\n", index, clipId);
    return transition;
}

void TransitionManager::removeTransition(int index) {
    uint32_t clipId = clipIdAt(index);
    // A position without a clip also gives ID 0. The test keeps such a call from removing the
    // default, which takes a negative index.
    if (index < 0 || clipId != 0) removeTransitionByClipUuid(clipId, true);
}

void TransitionManager::removeTransitionByClipUuid(uint32_t clipId, bool report) {
    // The map node takes the entry out without a copy and lets go of it after the lock.
    decltype(Set::transitions)::node_type removed;
    change([&](Set& set) { return !(removed = set.transitions.extract(clipId)).empty(); });
    // A caller that holds the track's lock has to pass false, because the new layout takes that
    // lock.
    if (removed && report) effectDurationChanged();
    av_log(nullptr, AV_LOG_INFO, "called removeTransitionByClipUuid %d\n", clipId);
}

void TransitionManager::removeAllTransition() {
    decltype(Set::transitions) removed;
    change([&](Set& set) {
        // The default goes too, but the template stays.
        removed.swap(set.transitions);
        return !removed.empty();
    });
    if (!removed.empty()) effectDurationChanged();
    av_log(nullptr, AV_LOG_INFO, "removeAllTransition\n");
}

std::shared_ptr<VideoEffect> TransitionManager::setVideoTemplate(const std::string& type) {
    auto effect = VideoEffect::CreateVideoEffect(host_, type);
    if (effect) setEffectOwner(*effect);
    std::shared_ptr<VideoEffect> old;
    change([&](Set& set) {
        // No layout follows, as the template has no part in getTransitionInfoByClipUuid.
        old = std::exchange(set.videoTemplate, effect);
        return true;
    });
    return effect;
}

void TransitionManager::removeVideoTemplate() {
    std::shared_ptr<VideoEffect> removed;
    change(
        [&](Set& set) { return (removed = std::exchange(set.videoTemplate, nullptr)) != nullptr; });
}

void TransitionManager::removeEffectByUUID(uint32_t id) {
    std::shared_ptr<Effect> removed;
    change([&](Set& set) {
        if (set.videoTemplate && set.videoTemplate->GetID() == id) {
            removed = std::exchange(set.videoTemplate, nullptr);
            return true;
        }
        // Entries are keyed by clip and not by effect, so they have to be searched one by one.
        auto it = std::ranges::find(set.transitions, id,
                                    [](auto& entry) { return entry.second->GetID(); });
        if (it == set.transitions.end()) return false;
        removed = std::move(it->second);
        set.transitions.erase(it);
        return true;
    });
    if (removed) effectDurationChanged();
}

void TransitionManager::effectDurationChanged() {
    // Lays out the whole track, since callers don't say which clip is concerned. mutex_ must not
    // be held here.
    if (auto track = track_.lock()) track->reArrangeClipInoutPoint();
}

int TransitionManager::getClipIndexOfTransition(uint32_t id) const {
    std::shared_lock lock(mutex_);
    for (auto& [clipId, transition] : set_.transitions) {
        if (transition->GetID() != id) continue;
        auto clip = transition->getBoundClip();
        // The default has no bound clip and gives -1, just like an unknown ID.
        return clip ? clip->getIndex() : -1;
    }
    return -1;
}

// --- Questions

uint32_t TransitionManager::clipIdAt(int index) const {
    auto track = track_.lock();
    // 0 means no clip or no track, but it is also the default's key, so callers check the index
    // before a lookup.
    return track ? track->getClipUUidByIndex(index) : 0;
}

std::shared_ptr<VideoTransition> TransitionManager::find(uint32_t clipId) const {
    std::shared_lock lock(mutex_);
    auto it = set_.transitions.find(clipId);
    return it != set_.transitions.end() ? it->second : nullptr;
}

std::shared_ptr<VideoTransition> TransitionManager::getTransition(int index) const {
    uint32_t clipId = clipIdAt(index);
    // A clip without a transition of its own gets null here, whereas getTransitionInfoByClipUuid
    // falls back to the default.
    return index < 0 || clipId != 0 ? find(clipId) : nullptr;
}

void TransitionManager::moveTransition(uint32_t fromClipId, const std::shared_ptr<Clip>& to) {
    change([&](Set& set) {
        // Giving the node a new key keeps the same transition object, and with it its GPU
        // resources. The target clip should have no entry yet, as insert doesn't replace one. No
        // layout is started here.
        auto entry = set.transitions.extract(fromClipId);
        if (entry.empty()) return false;
        entry.key() = to->GetID();
        entry.mapped()->bindClip(to);
        set.transitions.insert(std::move(entry));
        return true;
    });
}

bool TransitionManager::hasTransitionByClipUuid(uint32_t clipId) const {
    return clipId != 0 && find(clipId);
}

TransitionInfo TransitionManager::getTransitionInfoByClipUuid(uint32_t clipId) const {
    auto transition = find(clipId);
    if (!transition) transition = find(0);
    return transition ? transition->getInfo() : TransitionInfo{0};
}

void TransitionManager::setTransitionRangeByClipUUID(uint32_t clipId, int64_t start, int64_t end) {
    // The default gets no range: one object serves many clips and can't hold a range for each.
    if (auto transition = find(clipId)) transition->setRange(start, end);
}

// --- Playing

void TransitionManager::seek(const PlayPeriod& period, bool preview) {
    std::shared_lock lock(mutex_);
    for (auto& [clipId, transition] : set_.transitions) transition->seek(period, preview);
    if (set_.videoTemplate) set_.videoTemplate->seek(period, preview);
}

void TransitionManager::stopAllDec() {
    std::shared_lock lock(mutex_);
    for (auto& [clipId, transition] : set_.transitions) transition->stopDec();
    if (set_.videoTemplate) set_.videoTemplate->stopDec();
}

void TransitionManager::refreshOnRenderThread(Graphic* graphic) {
    if (!changed_) return;
    Set old = std::move(renderSet_);
    {
        std::shared_lock lock(mutex_);
        // Editors need the exclusive lock, so none can come between clearing the flag and copying.
        // A later edit raises it again.
        changed_ = false;
        renderSet_ = set_;
    }
    std::set<std::shared_ptr<VideoTransition>> kept;  // perhaps for another clip
    for (auto& [clipId, transition] : renderSet_.transitions) kept.insert(transition);
    for (auto& [clipId, transition] : old.transitions) {
        // Compared by object and not by clip: a transition that moveTransition took from clip 7 to
        // clip 12 is still in kept and loses nothing.
        if (!kept.contains(transition)) transition->deleteGpuResource(graphic);
    }
    if (old.videoTemplate && old.videoTemplate != renderSet_.videoTemplate) {
        old.videoTemplate->deleteGpuResource(graphic);
    }
}

bool TransitionManager::hasVideoTemplate(Graphic* graphic) {
    refreshOnRenderThread(graphic);
    return renderSet_.videoTemplate != nullptr;
}

MediaRenderState TransitionManager::renderImage(VideoCommRenderEnv& env,
                                                VideoTransRenderInfo& info) {
    refreshOnRenderThread(env.graphic);
    // Set again only when a transition draws, so needRenderWhenPause doesn't ask one from an
    // earlier frame.
    shown_ = nullptr;
    auto& videoTemplate = renderSet_.videoTemplate;
    // When tickSource returns false the template is passed over, and the frame is drawn by the
    // transition code below.
    if (videoTemplate && videoTemplate->tickSource(env, info.pts, info.duration)) {
        VideoCustomRenderInfo pictures(info.opaque, info.pts, info.duration, info.target,
                                       info.keep);
        for (auto& result : info.results) pictures.addImage(result.picture);
        return videoTemplate->render(env, pictures);
    }

    info.checkTransitionState();
    auto& transitions = renderSet_.transitions;
    for (auto& [clipId, transition] : transitions) {
        // Transitions of single clips tick even when they aren't the one shown; the default is
        // left out.
        if (clipId != 0) transition->tickSource(env, info.pts);
    }
    if (info.transitionIndex != -1) {
        auto it = transitions.find(info.transitionClipId);
        // The same fallback as in getTransitionInfoByClipUuid, so the transition drawn matches the
        // one whose length was reported.
        if (it == transitions.end()) it = transitions.find(0);
        if (it != transitions.end()) {
            shown_ = it->second;
            return shown_->render(env, info);
        }
    }
    info.directDraw(env);
    return {};
}

bool TransitionManager::needRenderWhenPause(VideoCommRenderEnv& env, int64_t pts,
                                            int64_t duration) {
    // An edit that the render thread hasn't picked up yet needs a new frame even in pause.
    if (changed_) return true;
    if (renderSet_.videoTemplate) {
        return renderSet_.videoTemplate->needRenderWhenPause(env, pts, duration);
    }
    return shown_ && shown_->needRenderWhenPause(env, pts);
}

void TransitionManager::deleteGpuResource(Graphic* graphic) {
    // Walks the render copy, so it has to come before stopVideoRender, which empties that copy.
    for (auto& [clipId, transition] : renderSet_.transitions)
        transition->deleteGpuResource(graphic);
    if (renderSet_.videoTemplate) renderSet_.videoTemplate->deleteGpuResource(graphic);
}

void TransitionManager::stopVideoRender() {
    // Makes the next refresh copy set_ again. Otherwise renderSet_ would stay empty until the next
    // edit.
    changed_ = true;
    renderSet_ = {};
    shown_ = nullptr;
}

}  // namespace duzevuzuve
