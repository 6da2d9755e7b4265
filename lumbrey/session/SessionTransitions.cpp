// The transitions between the clips of the main track.
#include <algorithm>

#include "lumbrey/clip/Handles.h"
#include "lumbrey/records/Times.h"
#include "lumbrey/session/ThemeBuilder.h"

using namespace lumbrey;
using Kind = JqMediaType;

JqFilm::Clip JqPlayerManager::addTransition(const std::string& folder, int index) {
    if (!getClipFromArray(index, mainTrackVideoArray())) return nullptr;
    const Clip transition = JqPlayerClip::create();
    transition->mediaType = Kind::kTransition;
    transition->canvasSize = canvasSize();
    transition->configJsonModelWithDir(folder);
    initTransEngineWithClip(transition, index);
    return transition;
}

namespace {

// The slots are a theme's; without any, the package has its own.
void showPackage(UxEngineTransition& transition, const JqPlayerClip& item,
                 const JqMediaMdoel& theme, const std::vector<EESlotSetting>& slots) {
    const std::string& path = item.clipFilePath();
    if (item.themeEngineType == 1) {
        transition.setEng1EffectDir(path);
        return;
    }
    transition.setEng23VideoFxFile(path);
    if (item.themeEngineType == 3) {
        transition.setJsonPlayMode(1);
        const std::string folder = path.substr(0, path.rfind('/'));
        transition.setEng3Slots(slots.empty() ? ThemeBuilder::readSlots(folder) : slots);
        return;
    }
    const int end = theme.effectList.empty() ? 0 : theme.effectList.back()->end_time;
    if (end > 0 && end != JqParserDataEffect::kFilmEnd)
        transition.setJsonDuration(int64_t(end) * 1000);
    const JqMediaMdoel& design = orNone(item.themeModel);
    if (design.start_time != 0) {
        transition.setEng2JsonEffectRange(microseconds(design.start_time),
                                          microseconds(design.end_time));
        transition.setTransitionMode(theme.translationType);
    }
    const std::string animation = JqPlayerManager::checkWebpFilePath(path);
    if (JqPlayerClip::fileExists(animation)) transition.setEng2Webp(animation, true);
}

}  // namespace

void JqPlayerManager::initTransEngineWithClip(const Clip& item, int index,
                                              const std::vector<EESlotSetting>& slots) {
    if (!item) return;
    for (const Clip& old : Clips(transitionArray))
        if (old->clipTransitionIndex == index) removeTransitionClip(old);

    const int64_t length = fromMilliseconds(orNone(item->themeModel).duration);
    changeTransition([&] {
        item->transitionClip = stage_.videoTrack->addEngineTransition(item->themeEngineType, index);
        UxEngineTransition& transition = orNone(item->transitionClip);
        transition.setJsonDuration(length);
        transition.setTransitionDuration(length);
        showPackage(transition, *item, orNone(themeModel), slots);
    });
    item->transitionDuration = seconds(length);
    item->clipTransitionIndex = index;
    item->preUUID = stage_.videoTrack->getClipByIndex(index)->getUUID();
    transitionArray.push_back(item);
}

void JqPlayerManager::adjustTransitionDuration(double seconds, const Clip& transition) {
    if (!transition) return;
    transition->transitionDuration = seconds;
    changeTransition(
        [&] { orNone(transition->transitionClip).setTransitionDuration(microseconds(seconds)); });
}

bool JqPlayerManager::hasTransiontionAtClip(const Clip& clip, bool front) const {
    return clip && stage_.videoTrack->hasTransition(clip->videoClip(), front);
}

JqFilm::Clip JqPlayerManager::getTransitionClip(const Clip& clip) const {
    const int64_t id = orNone(clip).clipUUID();
    const auto found =
        std::find_if(transitionArray.rbegin(), transitionArray.rend(),
                     [&](const Clip& transition) { return id != 0 && transition->preUUID == id; });
    return found == transitionArray.rend() ? nullptr : *found;
}

void JqPlayerManager::removeTransitionClip(const Clip& transition) {
    if (!transition) return;
    const Clip removed = transition;
    changeTransition([&] { Stage::disconnect(*removed); });
    std::erase(transitionArray, removed);
}

void JqPlayerManager::changeTransition(const std::function<void()>& change) {
    const Clips before = mainTrackVideoArray();
    const Clip tail = !before.empty() && before.back()->mbCreateByTheme ? before.back() : nullptr;
    Clips over;
    constexpr double kRounding = 0.001;
    if (tail)
        for (const Clip& clip : themeHTTextArray)
            if (clip->clipInTrackIn() > tail->clipInTrackIn() - kRounding) over.push_back(clip);
    change();
    updateFollowers();
    for (const Clip& clip : over) {
        clip->setClipInTrackIn(tail->clipInTrackIn());
        clip->setClipInTrackOut(tail->clipInTrackOut());
    }
}
