/*
 * Passes calls on a track to the engine's Track and wraps the clips, transitions and effects that
 * come back. The helpers at the top build closures for ask: clipOf and clipAt look up or insert
 * clips, joint works on the transitions of a main track. What only one kind of track can do is
 * guarded by a dynamic_cast, so on another kind those calls do nothing, or give null or false.
 * Times and volumes pass through the checks of Numbers.h before the engine gets them.
 */
#include "kestrom/app/OrielTrack.h"

#include "kestrom/app/Numbers.h"
#include "kestrom/effects/transitions/BuiltInTransitions.h"
#include "kestrom/host/EngineNames.h"
#include "kestrom/timeline/VideoCollageTrack.h"
#include "kestrom/timeline/VideoMainTrack.h"

using duzevuzuve::AudioFadeAttribute;
using duzevuzuve::Clip;
using duzevuzuve::Track;
using duzevuzuve::VideoCollageTrack;
using duzevuzuve::VideoMainTrack;
using duzevuzuve::VideoTrack;

namespace {

// A handle on find's answer for the track.
template <class ClipHandle, class F>
auto clipOf(F find) {
    // Makes a handle even if `find` gives no clip, so callers get a handle on nothing and not
    // null. `find` is copied, as the closure outlives this call.
    return [=](Track& track) { return std::make_shared<ClipHandle>(find(track)); };
}

// Unlike clipOf, gives null where no clip lies at the time, so a caller can test the pointer
// itself.
template <class ClipHandle>
auto clipAt(int64_t time) {
    return [=](Track& track) {
        const std::shared_ptr<Clip> clip = track.getClipByTimelinePosition(usableTime(time));
        return clip ? std::make_shared<ClipHandle>(clip) : nullptr;
    };
}

// Null for a track that isn't a main one; each caller has to test for that before it uses the
// result.
VideoMainTrack* mainTrack(Track& track) {
    return dynamic_cast<VideoMainTrack*>(&track);
}

// A handle on what `make` sets in a main track's transition manager.
template <class JointHandle, class F>
auto joint(F make) {
    // Null means that the track isn't a main one. On a main track there is always a handle, even
    // if `make` sets nothing. `make` takes the manager by reference, and the callers' lambdas
    // leave its type to auto.
    return [=](Track& track) {
        auto* main = mainTrack(track);
        return main ? std::make_shared<JointHandle>(make(*main->getTransitionMgr())) : nullptr;
    };
}

}  // namespace

int OrielTrack::getIndex() const {
    return ask([](Track& track) { return track.getIndex(); });
}

void OrielTrack::setTimelineIn(int64_t in) {
    tell([=](Track& track) { track.setTimelineInPoint(usableTime(in)); });
}

void OrielTrack::setTimelineOut(int64_t out) {
    // The end has its own check, usableEnd, because INT64_MAX has a meaning here that it doesn't
    // have for the start: the track is as long as its clips.
    tell([=](Track& track) { track.setTimelineOutPoint(usableEnd(out)); });
}

int64_t OrielTrack::getTimelineIn() const {
    return ask([](Track& track) { return track.getTimelineRange().getStartUs(); });
}

int64_t OrielTrack::getTimelineOut() const {
    return ask([](Track& track) { return track.getTimelineRange().getEndUs(); });
}

int OrielTrack::getClipCount() const {
    return ask([](Track& track) { return track.getClipCount(); });
}

bool OrielTrack::splitClip(int index, int64_t time) {
    // To cut at 7 s a clip that begins at 5 s and plays at normal speed, pass 2,000,000;
    // getClipByTlPoint would want 7,000,000 for the same spot.
    return ask([=](Track& track) { return track.splitClip(index, usableTime(time)); });
}

bool OrielTrack::moveClip(int from, int to) {
    // Without a track to ask, the answer is true, here and in switchTwoClips, so true alone
    // doesn't prove that a clip has moved.
    return ask(true, [=](Track& track) { return track.moveClip(from, to); });
}

bool OrielTrack::switchTwoClips(int one, int two) {
    return ask(true, [=](Track& track) { return track.switchTwoClips(one, two); });
}

bool OrielTrack::removeClip(int index) {
    tell([=](Track& track) { track.removeClip(index); });
    return true;
}

bool OrielTrack::removeAllClips() {
    tell([](Track& track) { track.removeAllClips(); });
    return true;
}

void OrielTrack::setVolume(double volume) {
    // A volume that fails the check is dropped, and the track keeps the one it had.
    if (areNumbers(volume)) tell([=](Track& track) { track.setVolume(volume); });
}

double OrielTrack::getVolume() const {
    return ask(1.0, [](Track& track) { return track.getVolume(); });
}

void OrielTrack::setFadeDur(int64_t duration, bool fadeIn) {
    tell([=](Track& track) {
        // The engine takes both fades as one value, so the other one has to be read first and
        // written back. With 0.2 s in and 0.5 s out, setting the fade-out to 0.3 s leaves 0.2 s
        // and 0.3 s. Reading and writing share one tell, so they stay one step for the engine.
        AudioFadeAttribute fade = track.getFadeDuration();
        (fadeIn ? fade.fadeIn : fade.fadeOut) = usableTime(duration);
        track.setFadeDuration(fade);
    });
}

int64_t OrielTrack::getFadeDur(bool fadeIn) const {
    return ask([=](Track& track) {
        const AudioFadeAttribute fade = track.getFadeDuration();
        return fadeIn ? fade.fadeIn : fade.fadeOut;
    });
}

std::shared_ptr<UxAudioEffectManager> OrielTrack::getAudioEffectMgr() {
    return keep(audioEffects_, [](Track& track) { return track.getAudioEffectMgr(); });
}

void OrielTrack::dumpInfo() const {
    tell([](Track& track) { track.dumpInfo(); });
}

std::shared_ptr<OrielAudioClip> OrielAudioTrack::insertClip(const std::string& path, int index,
                                                            int64_t trimIn, int64_t trimOut) {
    // The lambda refers to the arguments instead of copying them. That works because ask returns
    // the finished handle, so it has run before they go away; with tell they would have to be
    // copied.
    return ask(clipOf<OrielAudioClip>([&](Track& track) {
        return track.insertClip(path, index, usableTime(trimIn), usableTime(trimOut));
    }));
}

std::shared_ptr<OrielAudioClip> OrielAudioTrack::getClipByIndex(int index) const {
    return ask(clipOf<OrielAudioClip>([=](Track& track) { return track.getClipByIndex(index); }));
}

std::shared_ptr<OrielAudioClip> OrielAudioTrack::getClipByTlPoint(int64_t time) const {
    return ask(clipAt<OrielAudioClip>(time));
}

std::shared_ptr<OrielVideoClip> OrielVideoTrack::insertClip(const std::string& path, int index,
                                                            int64_t trimIn, int64_t trimOut) {
    return ask(clipOf<OrielVideoClip>([&](Track& track) {
        return track.insertClip(path, index, usableTime(trimIn), usableTime(trimOut));
    }));
}

std::shared_ptr<OrielVideoClip> OrielVideoTrack::getClipByIndex(int index) const {
    return ask(clipOf<OrielVideoClip>([=](Track& track) { return track.getClipByIndex(index); }));
}

std::shared_ptr<OrielVideoClip> OrielVideoTrack::getClipByTlPoint(int64_t time) const {
    return ask(clipAt<OrielVideoClip>(time));
}

int OrielVideoTrack::getVideoTrackType() const {
    // There are two ways to -1: the first is for a handle without a track, the second for a track
    // that isn't a video track.
    return ask(-1, [](Track& track) {
        VideoTrack* video = track.QueryVideoTrack();
        return video ? video->getVideoTrackType() : -1;
    });
}

std::shared_ptr<UxVideoEffectManager> OrielVideoTrack::getVideoEffectMgr() {
    return keep(effects_, [](Track& track) {
        VideoMainTrack* main = mainTrack(track);
        return main ? main->getVideoEffectMgr() : nullptr;
    });
}

std::shared_ptr<UxVideoTransition> OrielVideoTrack::addBuiltInTransition(const std::string& name,
                                                                         int index) {
    return ask(joint<UxVideoTransition>(
        [&](auto& joints) { return joints.setVideoTransition(name, index); }));
}

std::shared_ptr<UxEngineTransition> OrielVideoTrack::addEngineTransition(int generation,
                                                                         int index) {
    const char* name = getEngineTransition(generation);
    // A generation without a transition ends here, before the track is asked. Null can also come
    // from joint, for a track that isn't a main one.
    if (!name) return nullptr;
    return ask(joint<UxEngineTransition>(
        [&](auto& joints) { return joints.setVideoTransition(name, index); }));
}

std::shared_ptr<UxEngineEffect> OrielVideoTrack::addEngVideoTemplate(int generation) {
    const char* name = getEngineTemplate(generation);
    if (!name) return nullptr;
    return ask(joint<UxEngineEffect>([&](auto& joints) { return joints.setVideoTemplate(name); }));
}

std::vector<std::string> OrielVideoTrack::getTransitionNames() {
    // The namespace is needed: the bare name would find this method itself, which would then call
    // itself without end.
    return duzevuzuve::getTransitionNames();
}

void OrielVideoTrack::removeTransition(int index) {
    tell([=](Track& track) {
        // The track's kind is tested inside the closure, as the Track is only at hand there. On
        // another kind of track the call has no effect.
        if (auto* main = mainTrack(track)) main->getTransitionMgr()->removeTransition(index);
    });
}

void OrielVideoTrack::removeAllTransition() {
    tell([](Track& track) {
        if (auto* main = mainTrack(track)) main->getTransitionMgr()->removeAllTransition();
    });
}

bool OrielVideoTrack::hasTransition(const std::shared_ptr<OrielClip>& clip, bool front) const {
    return ask([&](Track& track) {
        auto* main = mainTrack(track);
        // The order matters: the clip's id is read only once the track is known to be a main one
        // and the clip pointer not to be null. Otherwise the answer is false.
        return main && clip && main->hasTransition(uint32_t(clip->getUUID()), front);
    });
}

void OrielVideoTrack::removeVideoTemplate() {
    tell([](Track& track) {
        if (auto* main = mainTrack(track)) main->getTransitionMgr()->removeVideoTemplate();
    });
}

std::shared_ptr<UxVideoCollage> OrielVideoTrack::setCollageEffect(const std::string& name) {
    return ask([&](Track& track) {
        auto* collages = dynamic_cast<VideoCollageTrack*>(&track);
        // Null tells that this isn't a collage track. On a collage track the result is a handle on
        // whatever createCollage returns for the name.
        return collages ? std::make_shared<UxVideoCollage>(collages->createCollage(name)) : nullptr;
    });
}
