// What the user lays over the film, and the transitions between its clips.
#include <algorithm>
#include <cstdlib>

#include "kestrom/app/UxEffectManagers.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/records/Times.h"
#include "lumbrey/session/ThemeBuilder.h"

using namespace lumbrey;
using Kind = JqMediaType;

JqFilm::Clip JqPlayerManager::addItem(int mediaType, const std::string& path) {
    const Clip clip = JqPlayerClip::create();
    clip->mediaType = mediaType;
    clip->setClipFilePath(path);
    insertClipAtLast(clip);
    return clip;
}

// In the middle, in its natural size: a line of text is a tenth of the film high, and packages say
// how large they are.
JqFilm::Clip JqPlayerManager::addOverlay(int mediaType, const std::string& path) {
    const Clip clip = addItem(mediaType, path);
    clip->setClipPositionToZero({0.5, 0.5});
    const bool isText = mediaType == Kind::kSubtitle || mediaType == Kind::kDynSubtitle;
    const double size = isText               ? 0.1
                        : clip->subtitleData ? clip->subtitleData->scale
                        : clip->fxLocalData  ? clip->fxLocalData->scale
                                             : 0;
    if (size > 0) clip->setClipSizeToZero({size, size});
    return clip;
}

JqFilm::Clip JqPlayerManager::addPIPWithFilePath(const std::string& path, bool isVideo) {
    const Clip clip = addOverlay(isVideo ? Kind::kPipVideo : Kind::kPipImage, path);
    if (!isVideo) orNone(clip->overlayVideoClip()).setMinDuration(microseconds(3));
    return clip;
}

JqFilm::Clip JqPlayerManager::addStickerWithPath(const std::string& path, int mediaType) {
    // This text comes as a picture.
    if (mediaType == Kind::kTextWatermark) mediaType = Kind::kImageWatermark;
    return addOverlay(mediaType, path);
}

void JqPlayerManager::removeStickerWith(const std::string& path) {
    const auto found = std::ranges::find_if(
        stickerArray, [&](const Clip& clip) { return clip->clipFilePath() == path; });
    if (found != stickerArray.end()) removeClip(*found);
}

JqFilm::Clip JqPlayerManager::addSubTitleWithText(const std::string& text) {
    const Clip clip = addOverlay(Kind::kSubtitle, "");
    clip->setClipText(text);
    return clip;
}

JqFilm::Clip JqPlayerManager::addDynSubtitleWithText(const std::string& text) {
    const Clip clip = addOverlay(Kind::kDynSubtitle, "");
    clip->setClipText(text);
    return clip;
}

JqFilm::Clip JqPlayerManager::addFxSubtitleWithfxPath(const std::string& folder,
                                                      const std::string& text, int mediaType) {
    const bool isWatermark = mediaType == Kind::kTextWatermark;
    const Clip clip = addOverlay(isWatermark ? Kind::kTextWatermark : Kind::kFxSubtitle, folder);
    clip->setClipText(text);
    return clip;
}

JqFilm::Clip JqPlayerManager::addFXClipWithFilePath(const std::string& folder) {
    const Clip clip = addOverlay(Kind::kFx, folder);
    clip->mediaID = findMediaIDWithPath(folder);
    return clip;
}

JqFilm::Clip JqPlayerManager::addMosicaClipWithFilePath(const std::string& folder) {
    return addOverlay(Kind::kMosaic, folder);
}

int JqPlayerManager::findMediaIDWithPath(const std::string& path) {
    const size_t end = path.rfind('/');
    if (end == path.npos || end == 0) return 0;
    const size_t begin = path.rfind('/', end - 1);
    return std::atoi(path.substr(begin == path.npos ? 0 : begin + 1).c_str());
}

void JqPlayerManager::updateCustomWaterMarkDuration(double end) {
    for (const Clip& clip : customWarterMarkArray) clip->setClipInTrackOut(end);
}

void JqPlayerManager::photoMoveMode(bool) {
    constexpr int kQueue = 6;
    if (const Clip clip = currentVideoClip())
        orNone(orNone(clip->videoClip()).getVideoEffectMgr()).addMoveZoomEffect(kQueue);
}

JqFilm::Clip JqPlayerManager::addTransition(const std::string& folder, int index) {
    if (!getClipFromArray(index, mainTrackVideoArray())) return nullptr;
    const Clip transition = JqPlayerClip::create();
    transition->mediaType = Kind::kTransition;
    transition->canvasSize = canvasSize();
    transition->configJsonModelWithDir(folder);
    initTransEngineWithClip(transition, index);
    return transition;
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

void JqPlayerManager::initTransEngineWithClip(const Clip& item, int index,
                                              const std::vector<EESlotSetting>& slots) {
    for (const Clip& old : Clips(transitionArray))
        if (old->clipTransitionIndex == index) removeTransitionClip(old);

    const std::string& path = item->clipFilePath();
    const JqMediaMdoel& design = orNone(item->themeModel);
    const JqMediaMdoel& theme = orNone(themeModel);
    const int64_t length = fromMilliseconds(design.duration);
    changeTransition([&] {
        item->transitionClip = stage_.videoTrack->addEngineTransition(item->themeEngineType, index);
        UxEngineTransition& transition = orNone(item->transitionClip);
        transition.setJsonDuration(length);
        transition.setTransitionDuration(length);
        if (item->themeEngineType == 1) {
            transition.setEng1EffectDir(path);
            return;
        }
        transition.setEng23VideoFxFile(path);
        if (item->themeEngineType == 3) {
            transition.setJsonPlayMode(1);
            const std::string folder = path.substr(0, path.rfind('/'));
            transition.setEng3Slots(slots.empty() ? ThemeBuilder::readSlots(folder) : slots);
            return;
        }
        const int end = theme.effectList.empty() ? 0 : theme.effectList.back()->end_time;
        if (end > 0 && end != JqParserDataEffect::kFilmEnd)
            transition.setJsonDuration(int64_t(end) * 1000);
        if (design.start_time != 0) {
            transition.setEng2JsonEffectRange(microseconds(design.start_time),
                                              microseconds(design.end_time));
            transition.setTransitionMode(theme.translationType);
        }
        const std::string animation = checkWebpFilePath(path);
        if (JqPlayerClip::fileExists(animation)) transition.setEng2Webp(animation, true);
    });
    item->transitionDuration = seconds(length);
    item->clipTransitionIndex = index;
    item->preUUID = stage_.videoTrack->getClipByIndex(index)->getUUID();
    transitionArray.push_back(item);
}

void JqPlayerManager::adjustTransitionDuration(double seconds, const Clip& transition) {
    transition->transitionDuration = seconds;
    changeTransition(
        [&] { orNone(transition->transitionClip).setTransitionDuration(microseconds(seconds)); });
}
