// Which items the film has, and in which order.
#include <algorithm>

#include "lumbrey/clip/Handles.h"
#include "lumbrey/session/JqPlayerManager.h"

using namespace lumbrey;
using Kind = JqMediaType;

namespace {

// Some kinds share a queue of the engine.
int layerOf(const JqPlayerClip& clip) {
    // Below the media types that stackClip compares it with, so that packages gather at the front
    // of stackedArray. fxClip is tested first and outweighs the media type.
    constexpr int kPackages = -1;
    if (clip.fxClip) return kPackages;
    if (clip.mediaType == Kind::kTextWatermark) return Kind::kFxSubtitle;
    if (clip.mediaType == Kind::kImageWatermark) return Kind::kWatermark;
    return clip.mediaType;
}

}  // namespace

// For the main track, the position among the clips mainTrackVideoArray gives, which can differ
// from the one in the clip's list. -1 if the clip isn't there.
int JqPlayerManager::trackIndex(const Clip& clip) const {
    if (!clip->isOnMainTrack()) return findIndexClipInArray(clip);
    const Clips track = mainTrackVideoArray();
    const auto found = std::ranges::find(track, clip);
    return found == track.end() ? -1 : int(found - track.begin());
}

// Turns a position on the track into one in the list. For the main track, it walks back from the
// wanted place to the nearest clip that is in this list and goes right behind it: with A, B, C on
// the track and A, C in the list, index 2 skips B, finds A and gives 1. With no such clip, the
// item goes first. A negative index means the end.
int JqPlayerManager::listIndex(const Clips& list, const JqPlayerClip& clip, int index) const {
    const int end = int(list.size());
    if (index < 0) return end;
    if (!clip.isOnMainTrack()) return std::min(index, end);
    const Clips track = mainTrackVideoArray();
    for (int i = std::min(index, int(track.size())) - 1; i >= 0; --i) {
        const auto found = std::ranges::find(list, track[i]);
        if (found != list.end()) return int(found - list.begin()) + 1;
    }
    return 0;
}

// The list comes first, because trackIndex and the neighbour for the drawing order are looked up
// in it afterwards. A clip that its list already holds is left alone; one without a list is still
// connected and stacked.
void JqPlayerManager::insertClip(const Clip& clip, int index) {
    if (!clip) return;
    if (Clips* list = listOf(*clip)) {
        if (std::ranges::find(*list, clip) != list->end()) return;
        list->insert(list->begin() + listIndex(*list, *clip, index), clip);
    }
    stage_.connect(*clip, trackIndex(clip));
    const int place = findIndexClipInArray(clip);
    // The item goes below its successor in the list. Without one, placeInLayer finds nothing to
    // stop at and counts the whole layer, which puts the item on top.
    const Clip next = place < 0 ? Clip() : getClipFromArray(place + 1, getMediaArrayWithClip(clip));
    stackClip(clip, placeInLayer(clip, next));
    clip->syncData();
    if (!clip->isOnMainTrack()) return;
    clip->renewAiMosaics();
    changeVoice(*clip);
    updateFollowers();
}

int JqPlayerManager::placeInLayer(const Clip& clip, const Clip& next) const {
    if (!clip) return 0;
    // Counts what shares the clip's layer and comes before next in stackedArray.
    return int(std::count_if(stackedArray.begin(), std::ranges::find(stackedArray, next),
                             [&](const Clip& other) { return layerOf(*other) == layerOf(*clip); }));
}

void JqPlayerManager::stackClip(const Clip& clip, int place) {
    if (!clip || clip->hasTrack()) return;
    // Taken out first, so that a clip stacked again isn't there twice and doesn't count towards
    // its own place.
    std::erase(stackedArray, clip);
    clip->setDrawingIndex(place);
    // Keeps stackedArray sorted by layer. place goes down only at clips of the same layer: with
    // layers 7, 7, 9 and a new 7 at place 1, the first clip lowers it to 0 and the second is the
    // one to insert before. A place past the end of the layer stops at the next higher layer.
    const auto next = std::ranges::find_if(stackedArray, [&](const Clip& other) {
        const int above = layerOf(*other) - layerOf(*clip);
        return above > 0 || (above == 0 && place-- == 0);
    });
    stackedArray.insert(next, clip);
}

void JqPlayerManager::insertClipAtLast(const Clip& clip) {
    insertClip(clip, -1);
}

void JqPlayerManager::addEmptyClipWithColor(Color color, double duration,
                                            const std::string& folder) {
    const Size size = canvasSize();
    const Clip clip = JqPlayerClip::create();
    // File and length are set before the insertion, which connects the clip to the engine.
    clip->setClipFilePath(createImgWithColor(color, {0, 0, size.width, size.height}, folder));
    clip->setMinDuration(duration);
    clip->isEmptyClip = true;
    insertClipAtLast(clip);
}

void JqPlayerManager::replaceClip(const Clip& old, const Clip& clip) {
    if (!old || !clip || clip == old) return;
    // The new clip goes in while the old one can still be looked up. It takes the old index and
    // pushes the old clip back, which then leaves.
    insertClip(clip, trackIndex(old));
    removeClip(old);
}

void JqPlayerManager::removeClip(const Clip& clip) {
    if (!clip) return;
    if (Clips* list = listOf(*clip)) return removeClip(clip, *list);
    // An item without a list still has to lose its engine objects and its place in stackedArray,
    // so an empty list stands in.
    Clips inNoList;
    removeClip(clip, inNoList);
}

void JqPlayerManager::removeClip(const Clip& clip, Clips& clips) {
    if (!clip) return;
    const Clip removed = clip;  // the caller's may be the one in the list
    static int64_t departures = 0;
    // Noted before anything is erased, since both places are gone afterwards. The counter grows
    // with each removal, so departures can be put in order; a clip missing from the list gets the
    // list's size as its index.
    removed->departure = {++departures, size_t(std::ranges::find(clips, clip) - clips.begin()),
                          placeInLayer(clip, clip)};
    // Transitions leave while the clip is still connected. The loop ends only when
    // getTransitionClip finds no more, so removeTransitionClip must make the one it is given
    // unfindable.
    if (removed->isOnMainTrack())
        while (const Clip transition = getTransitionClip(removed)) removeTransitionClip(transition);
    if (removed->mediaType == Kind::kTransition)
        removeTransitionClip(removed);
    else
        Stage::disconnect(*removed);
    // Otherwise the video would keep the mosaic in its own list.
    if (removed->isRelateAi)
        for (const Clip& video : videoArray) std::erase(video->aiMosaicArray, removed);
    std::erase(clips, removed);
    std::erase(stackedArray, removed);
    if (removed->isOnMainTrack()) updateFollowers();
}

void JqPlayerManager::removeClipAtIndex(int index, Clips& clips) {
    // Holds its own reference, since the element in the list is erased on the way.
    if (const Clip clip = getClipFromArray(index, clips)) removeClip(clip, clips);
}

void JqPlayerManager::removeClipWithType(int mediaType) {
    for (const Clip& clip : getMediaArrayWithClipType(mediaType)) removeClip(clip);
}

// Moves one clip rather than swapping two: from 0 to 2 turns A, B, C into B, C, A. The indices are
// those of videoArray, so the track's are looked up before and after the move.
void JqPlayerManager::exchangeClipAtIndex(int to, int from, bool isVideoArray) {
    const int count = int(videoArray.size());
    if (!isVideoArray || std::min(to, from) < 0 || std::max(to, from) >= count) return;
    const Clip clip = videoArray[from];
    const int place = trackIndex(clip);
    videoArray.erase(videoArray.begin() + from);
    videoArray.insert(videoArray.begin() + to, clip);
    stage_.videoTrack->moveClip(place, trackIndex(clip));
    updateFollowers();
}

void JqPlayerManager::setVideoArray(Clips clips) {
    // Walks a copy, because removeClip erases from videoArray itself.
    for (const Clip& clip : Clips(videoArray))
        if (std::ranges::find(clips, clip) == clips.end()) removeClip(clip);
    videoArray = std::move(clips);
    for (const Clip& clip : videoArray) {
        const int index = trackIndex(clip);
        // Clips the engine already has are only moved, which keeps their objects. Going through
        // the list in order settles the front of the track first, so a later move doesn't disturb
        // it.
        if (isAlive(clip->videoClip())) {
            stage_.videoTrack->moveClip(clip->videoClip()->getIndex(), index);
        } else {
            stage_.connect(*clip, index);
            clip->syncData();
            clip->renewAiMosaics();
            changeVoice(*clip);
        }
    }
    // What no item owns any more is behind the others.
    const Clips shown = mainTrackVideoArray();
    // Backwards, so that a removal doesn't shift the clips still to be checked.
    for (int i = stage_.videoTrack->getClipCount() - 1; i >= 0; --i) {
        const int64_t id = stage_.videoTrack->getClipByIndex(i)->getUUID();
        if (std::ranges::find(shown, id, &JqPlayerClip::clipUUID) == shown.end())
            stage_.videoTrack->removeClip(i);
    }
    updateFollowers();
}

void JqPlayerManager::updateSingleClipData(const std::shared_ptr<OrielVideoClip>& engineClip,
                                           const Clip& clip) {
    if (!clip) return;
    clip->setVideoClip(engineClip);
    clip->syncData();
}

void JqPlayerManager::updateFollowers() {
    // Transitions follow the engine: the index comes from the clip they are bound to, and preUUID
    // from the clip at that index. The themes below go the other way, from a remembered preUUID to
    // an index, or -1 when that clip is no longer on the track.
    for (const Clip& transition : transitionArray) {
        if (!isAlive(transition->transitionClip)) continue;
        const int index = transition->transitionClip->getBindClipIndex();
        transition->clipTransitionIndex = index;
        transition->preUUID = stage_.videoTrack->getClipByIndex(index)->getUUID();
    }
    const Clips clips = mainTrackVideoArray();
    for (const Clip& item : themeReplacedArray) {
        const auto before = std::ranges::find(clips, item->preUUID, &JqPlayerClip::clipUUID);
        item->clipTransitionIndex = before == clips.end() ? -1 : int(before - clips.begin());
    }
    int voices = 0;
    for (const Clip& clip : videoArray) {
        if (isAlive(clip->audioClip)) {
            changeVoice(*clip);
            // Neighbours there, too: so the halves of a clip sound as one.
            stage_.audioChangeTrack->moveClip(clip->audioClip->getIndex(), voices++);
        }
        clip->followLength();
    }
}
