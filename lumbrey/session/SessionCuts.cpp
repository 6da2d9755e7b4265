// One item becomes two.
#include <algorithm>

#include "lumbrey/clip/Handles.h"
#include "lumbrey/records/Times.h"
#include "lumbrey/session/JqPlayerManager.h"

using namespace lumbrey;

namespace {

// The key frames of a clip's second half: they count from where it begins, and the first one is
// where the first half's movement has come to. The records themselves are still the first half's.
std::vector<std::shared_ptr<JqKeyFrameModel>> keyFramesFrom(
    double begin, const std::vector<std::shared_ptr<JqKeyFrameModel>>& frames) {
    std::vector<std::shared_ptr<JqKeyFrameModel>> rest;
    const auto add = [&](const JqKeyFrameModel& frame, double time) {
        rest.push_back(copyOf(frame));
        rest.back()->keyFrame_Time = time;
    };
    const auto next = std::ranges::lower_bound(frames, begin, {}, &JqKeyFrameModel::keyFrame_Time);
    if (next != frames.begin()) {
        const JqKeyFrameModel& last = **(next - 1);
        add(next == frames.end() ? last : *JqKeyFrameModel::between(last, **next, begin), 0);
    }
    for (auto frame = next; frame != frames.end(); ++frame)
        add(**frame, (*frame)->keyFrame_Time - begin);
    return rest;
}

// The engine has cut the trims. It doesn't know those of the second half while the file is missing.
void noteCut(JqPlayerClip& first, JqPlayerClip& second) {
    second.needUpdateData = false;
    first.inClipTrackTrimOut = second.inClipTrackTrimIn = first.clipTrimout();
}

}  // namespace

JqFilm::Clip JqPlayerManager::splitVideoClip(double time, const Clip& clip) {
    if (!clip || !isAlive(clip->videoClip())) return nullptr;
    // The copy is made of the whole: speeds and matte keep their places in the media.
    const Clip second = clip->copy();
    const int index = clip->videoClip()->getIndex();
    const double begin = time - clip->clipInTrackIn();
    const double voiceShift = clip->currentVoiceShift();
    if (!stage_.videoTrack->splitClip(index, microseconds(begin))) return nullptr;

    noteCut(*clip, *second);
    if (clip->reverseStatus == 1)
        for (const Clip& half : {clip, second}) half->setVoiceShift(voiceShift);
    second->setKeyFrameArray(keyFramesFrom(begin, clip->keyFrameArray()));
    updateSingleClipData(stage_.videoTrack->getClipByIndex(index + 1), second);
    second->renewAiMosaics();
    changeVoice(*second);
    Clips& list = *listOf(*clip);
    list.insert(std::ranges::find(list, clip) + 1, second);
    updateFollowers();
    return second;
}

// While an item is cut, it doesn't loop. One that plays its media more than once has no second half
// that would sound the same.
JqFilm::Clip JqPlayerManager::splitAudioClip(double time, const Clip& clip) {
    if (!clip || !isAlive(clip->musicClip)) return nullptr;
    const auto track = stage_.trackOfSound(clip->mediaType);
    OrielAudioClip& first = *clip->musicClip;
    const double in = clip->ownTrackIn(), out = clip->clipInTrackOut();
    const JqPlayerClip::TrackTimes whole = clip->customTrackTimes();
    const bool loops = clip->audioLoop();
    if (loops && microseconds(out - in) > first.getRealDur()) return nullptr;

    const Clip second = clip->copy();
    const int index = first.getIndex();
    clip->setAudioLoop(false);
    const bool isSplit = track->splitClip(index, microseconds(time - in));
    if (isSplit) {
        second->musicClip = track->getClipByIndex(index + 1);
        noteCut(*clip, *second);
        second->setAudioFadein(false);
        clip->setAudioFadeout(false);
        second->syncData();
        second->setCustomTrackTimes({time, whole.out});
        Clips& list = *listOf(*clip);
        list.insert(std::ranges::find(list, clip) + 1, second);
    }
    clip->setAudioLoop(loops);
    clip->setCustomTrackTimes(isSplit ? JqPlayerClip::TrackTimes{whole.in, time} : whole);
    return isSplit ? second : nullptr;
}

JqFilm::Clip JqPlayerManager::copyClipWith(const Clip& clip) {
    if (!clip) return nullptr;
    const Clip second = clip->copy();
    insertClip(second, trackIndex(clip) + 1);
    return second;
}
