// Which items the film has, and in which order.
#include <algorithm>

#include "lumbrey/clip/Handles.h"
#include "lumbrey/session/JqPlayerManager.h"

using namespace lumbrey;

int JqPlayerManager::headerCount() const {
    return int(std::ranges::count_if(themeHeadandTailArray,
                                     [](const Clip& clip) { return clip->isThemeHeader; }));
}

int JqPlayerManager::trackIndex(const JqPlayerClip& clip, int listIndex) const {
    if (!clip.isOnMainTrack()) return listIndex;
    if (clip.mbCreateByTheme) return clip.isThemeHeader ? 0 : -1;
    return headerCount() + listIndex;
}

void JqPlayerManager::insertClip(const Clip& clip, int index) {
    if (!clip) return;
    int place = index;
    if (Clips* list = listOf(*clip)) {
        const int end = int(list->size());
        if (index >= 0 && clip->isOnMainTrack()) place = std::max(index - headerCount(), 0);
        if (place < 0 || place > end) place = end;
        list->insert(list->begin() + place, clip);
    }
    connect(clip, trackIndex(*clip, place));
    clip->syncData();
    if (!clip->isOnMainTrack()) return;
    renewAiMosaics(*clip);
    changeVoice(*clip);
    updateFollowers();
}

void JqPlayerManager::insertClipAtLast(const Clip& clip) {
    insertClip(clip, -1);
}

void JqPlayerManager::replaceClip(const Clip& old, const Clip& clip) {
    insertClip(clip, trackIndex(*clip, findIndexClipInArray(old)));
    removeClip(old);
}

void JqPlayerManager::removeClip(const Clip& clip) {
    if (!clip) return;
    if (Clips* list = listOf(*clip)) return removeClip(clip, *list);
    Clips inNoList;
    removeClip(clip, inNoList);
}

void JqPlayerManager::removeClip(const Clip& clip, Clips& clips) {
    const Clip removed = clip;  // the caller's may be the one in the list
    if (removed->isOnMainTrack())
        while (const Clip transition = getTransitionClip(removed)) removeTransitionClip(transition);
    disconnect(*removed);
    if (removed->isRelateAi)
        for (const Clip& video : videoArray) std::erase(video->aiMosaicArray, removed);
    std::erase(clips, removed);
    if (removed->isOnMainTrack()) updateFollowers();
}

void JqPlayerManager::removeClipAtIndex(int index, Clips& clips) {
    if (const Clip clip = getClipFromArray(index, clips)) removeClip(clip, clips);
}

void JqPlayerManager::removeClipWithType(int mediaType) {
    for (const Clip& clip : getMediaArrayWithClipType(mediaType)) removeClip(clip);
}

void JqPlayerManager::exchangeClipAtIndex(int to, int from, bool isVideoArray) {
    const int count = int(videoArray.size());
    if (!isVideoArray || std::min(to, from) < 0 || std::max(to, from) >= count) return;
    const Clip clip = videoArray[from];
    videoArray.erase(videoArray.begin() + from);
    videoArray.insert(videoArray.begin() + to, clip);
    videoTrack_->moveClip(trackIndex(*clip, from), trackIndex(*clip, to));
    updateFollowers();
}

void JqPlayerManager::setVideoArray(Clips clips) {
    for (const Clip& clip : Clips(videoArray))
        if (std::ranges::find(clips, clip) == clips.end()) removeClip(clip);
    videoArray = std::move(clips);
    for (int i = 0; i < int(videoArray.size()); ++i) {
        const Clip& clip = videoArray[i];
        const int index = trackIndex(*clip, i);
        if (isAlive(clip->videoClip())) {
            videoTrack_->moveClip(clip->videoClip()->getIndex(), index);
        } else {
            connect(clip, index);
            clip->syncData();
            renewAiMosaics(*clip);
            changeVoice(*clip);
        }
    }
    // What no item owns any more is behind the others.
    const Clips shown = mainTrackVideoArray();
    for (int i = videoTrack_->getClipCount() - 1; i >= 0; --i) {
        const int64_t id = videoTrack_->getClipByIndex(i)->getUUID();
        if (std::ranges::find(shown, id, &JqPlayerClip::clipUUID) == shown.end())
            videoTrack_->removeClip(i);
    }
    updateFollowers();
}

void JqPlayerManager::updateSingleClipData(const std::shared_ptr<OrielVideoClip>& engineClip,
                                           const Clip& clip) {
    clip->setVideoClip(engineClip);
    clip->syncData();
}

bool JqPlayerManager::hasTransiontionAtClip(const Clip& clip, bool front) const {
    return videoTrack_->hasTransition(clip->videoClip(), front);
}

JqFilm::Clip JqPlayerManager::getTransitionClip(const Clip& clip) const {
    const int64_t id = clip->clipUUID();
    const auto found =
        std::find_if(transitionArray.rbegin(), transitionArray.rend(),
                     [&](const Clip& transition) { return id != 0 && transition->preUUID == id; });
    return found == transitionArray.rend() ? nullptr : *found;
}

void JqPlayerManager::removeTransitionClip(const Clip& transition) {
    const Clip removed = transition;
    changeTransition([&] { disconnect(*removed); });
    std::erase(transitionArray, removed);
}

void JqPlayerManager::updateFollowers() {
    for (const Clip& transition : transitionArray) {
        if (!isAlive(transition->transitionClip)) continue;
        const int index = transition->transitionClip->getBindClipIndex();
        transition->clipTransitionIndex = index;
        transition->preUUID = videoTrack_->getClipByIndex(index)->getUUID();
    }
    for (const Clip& clip : videoArray)
        if (isAlive(clip->audioClip)) changeVoice(*clip);
}
