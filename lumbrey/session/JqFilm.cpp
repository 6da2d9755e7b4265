#include "lumbrey/session/JqFilm.h"

#include <algorithm>

#include "lumbrey/records/Fields.h"

using Kind = JqMediaType;

namespace {

using Clips = JqFilm::Clips;

void append(Clips& to, const Clips& clips) {
    to.insert(to.end(), clips.begin(), clips.end());
}

Clips JqFilm::*listOfKind(int mediaType) {
    switch (mediaType) {
        case Kind::kImage:
        case Kind::kVideo:
            return &JqFilm::videoArray;
        case Kind::kMusic:
            return &JqFilm::musicArray;
        case Kind::kDub:
            return &JqFilm::dubArray;
        case Kind::kSound:
            return &JqFilm::soundArray;
        case Kind::kSticker:
            return &JqFilm::stickerArray;
        case Kind::kSubtitle:
            return &JqFilm::subTitleArray;
        case Kind::kDynSubtitle:
            return &JqFilm::dynSubTitleArray;
        case Kind::kFxSubtitle:
            return &JqFilm::fxSubTitleArray;
        case Kind::kTransition:
            return &JqFilm::transitionArray;
        case Kind::kPipVideo:
        case Kind::kPipImage:
            return &JqFilm::overlayVideoArray;
        case Kind::kDrawing:
            return &JqFilm::drawingStickerArray;
        case Kind::kWatermark:
            return &JqFilm::warterMarkArray;
        case Kind::kTextWatermark:
        case Kind::kImageWatermark:
            return &JqFilm::customWarterMarkArray;
        default:
            return nullptr;
    }
}

}  // namespace

JqFilm::Clips* JqFilm::listOf(const JqPlayerClip& clip) {
    if (clip.mediaType == Kind::kFx) return &fxArray;
    if (clip.mediaType == Kind::kMosaic) return clip.isRelateAi ? nullptr : &mosaicArray;
    const auto list = listOfKind(clip.mediaType);
    if (list == &JqFilm::videoArray && clip.mbCreateByTheme) return &themeHeadandTailArray;
    return list ? &(this->*list) : nullptr;
}

JqFilm::Clips JqFilm::getMediaArrayWithClip(const Clip& clip) const {
    if (!clip) return {};
    if (clip->mediaType == Kind::kMosaic && clip->isRelateAi) {
        Clips mosaics;
        for (const Clip& video : videoArray) append(mosaics, video->aiMosaicArray);
        return mosaics;
    }
    const Clips* list = const_cast<JqFilm*>(this)->listOf(*clip);
    return list ? *list : Clips();
}

JqFilm::Clips JqFilm::getMediaArrayWithClipType(int mediaType) const {
    const auto list = listOfKind(mediaType);
    return list ? this->*list : Clips();
}

int JqFilm::findIndexClipInArray(const Clip& clip) const {
    const Clips clips = getMediaArrayWithClip(clip);
    const auto found = std::ranges::find(clips, clip);
    return found == clips.end() ? -1 : int(found - clips.begin());
}

JqFilm::Clip JqFilm::getClipFromArray(int index, const Clips& clips) {
    return index >= 0 && index < int(clips.size()) ? clips[index] : nullptr;
}

JqFilm::Clips JqFilm::mainTrackVideoArray() const {
    Clips clips = themeHeadandTailArray;
    const auto tail =
        std::ranges::stable_partition(clips, [](const Clip& clip) { return clip->isThemeHeader; });
    clips.insert(tail.begin(), videoArray.begin(), videoArray.end());
    return clips;
}

JqFilm::Clips JqFilm::allMusicArray() const {
    Clips clips = musicArray;
    append(clips, soundArray);
    append(clips, dubArray);
    return clips;
}

JqFilm::Clips JqFilm::mosaicCollectionArray() const {
    Clips clips = mosaicArray;
    for (const Clip& video : videoArray) append(clips, video->aiMosaicArray);
    return clips;
}

JqFilm::Clip JqFilm::findClipInVideoArrayWithTime(double seconds) const {
    Clip found;
    for (const Clip& clip : mainTrackVideoArray())
        if (clip->clipInTrackIn() <= seconds && seconds <= clip->clipInTrackOut()) found = clip;
    return found;
}

JqFilm::Clips JqFilm::findClipsinArrayWithTime(double seconds, const Clips& clips) {
    Clips found;
    for (const Clip& clip : clips)
        if (float(clip->clipInTrackIn()) <= seconds && seconds <= float(clip->clipInTrackOut()))
            found.push_back(clip);
    return found;
}

JqFilm::Clips JqFilm::findClipsinArrayWithTime(double seconds, int mediaType) const {
    return findClipsinArrayWithTime(seconds, getMediaArrayWithClipType(mediaType));
}

JqFilm::Clips JqFilm::findClipsInStickerAndSubtitleArrayWithTime(double seconds) const {
    Clips clips = stickerArray;
    append(clips, subTitleArray);
    append(clips, fxSubTitleArray);
    append(clips, dynSubTitleArray);
    append(clips, mosaicCollectionArray());
    return findClipsinArrayWithTime(seconds, clips);
}

JqFilm::Clip JqFilm::findNearestObjAfterTime(double seconds, int mediaType) const {
    Clip nearest;
    for (const Clip& clip : getMediaArrayWithClipType(mediaType))
        if (seconds < clip->clipInTrackIn() &&
            (!nearest || clip->clipInTrackIn() < nearest->clipInTrackIn()))
            nearest = clip;
    return nearest;
}

JqFilm::Clips JqFilm::getOldEngineOverlayData() const {
    Clips clips = stickerArray;
    append(clips, subTitleArray);
    append(clips, fxSubTitleArray);
    append(clips, dynSubTitleArray);
    append(clips, drawingStickerArray);
    append(clips, mosaicCollectionArray());
    append(clips, overlayVideoArray);
    return clips;
}

JqFilm::Clips JqFilm::allOverlayData() const {
    Clips clips = getOldEngineOverlayData();
    append(clips, mosaicArray);
    return clips;
}

JqFilm::Clips JqFilm::companions() const {
    Clips clips;
    for (const Clips* list :
         {&fxArray, &stickerArray, &drawingStickerArray, &subTitleArray, &dynSubTitleArray,
          &fxSubTitleArray, &overlayVideoArray, &mosaicArray, &soundArray, &dubArray})
        append(clips, *list);
    return clips;
}

JqFilm::Clips JqFilm::findOwnLooks() const {
    Clips clips = themePath.empty() ? Clips() : videoArray;
    std::erase_if(clips, [](const Clip& clip) { return clip->showsThemeFilter(); });
    return clips;
}

using M = JqFilm;

const lumbrey::Fields& JqFilm::settings() {
    static const lumbrey::Fields fields{
        {"proportionType", &M::proportionType},
        {"useBestModel", &M::useBestModel},
        {"renderViewSize", &M::renderViewSize},
        {"viewAspect", &M::viewAspect},
        {"trackHeader", &M::trackHeader},
        {"trackTail", &M::trackTail},
        {"trackHeaderFlag", &M::trackHeaderFlag},
        {"trackTailFlag", &M::trackTailFlag},
        {"timelineType", &M::timelineType},
        {"themeClipCutMode", &M::themeClipCutMode},
        {"themeDraw", &M::themeDraw},
        {"themeShift", &M::themeShift},
        {"aiImageJson", &M::aiImageJson},
        {"isAiITG", &M::isAiITG},
        {"aiAutoWarpTextModelArray", &M::aiAutoWarpTextModelArray},
    };
    return fields;
}

const lumbrey::Fields& JqFilm::fields() const {
    static const lumbrey::Fields others{
        {"stickerArray", &M::stickerArray},
        {"transitionArray", &M::transitionArray},
        {"subTitleArray", &M::subTitleArray},
        {"fxSubTitleArray", &M::fxSubTitleArray},
        {"dynSubTitleArray", &M::dynSubTitleArray},
        {"drawingStickerArray", &M::drawingStickerArray},
        {"mosaicArray", &M::mosaicArray},
        {"fxArray", &M::fxArray},
        {"overlayVideoArray", &M::overlayVideoArray},
        {"warterMarkArray", &M::warterMarkArray},
        {"customWarterMarkArray", &M::customWarterMarkArray},
        {"stackedArray", &M::stackedArray},
        {"themeHeadandTailArray", &M::themeHeadandTailArray},
        {"themeHTTextArray", &M::themeHTTextArray},
        {"pipTextArray", &M::pipTextArray},
        {"themeReplacedArray", &M::themeReplacedArray},
        {"exportSettings", &M::exportSettings},
        {"themeFullPath", &M::themeFullPath},
        {"recordingAudioSwtich", &M::recordingAudioSwtich},
        {"videoArray", &M::videoArray},
        {"musicArray", &M::musicArray},
        {"dubArray", &M::dubArray},
        {"soundArray", &M::soundArray},
        {"themePath", &M::themePath},
        {"themeModel", &M::themeModel},
        {"themeEngineType", &M::themeEngineType},
        {"themeHeaderApplied", &M::themeHeaderApplied},
        {"themeTailApplied", &M::themeTailApplied},
        {"headEffect", &M::headEffect},
        {"tailEffect", &M::tailEffect},
        {"globalEffect", &M::globalEffect},
        {"ownLookArray", &M::findOwnLooks, &M::ownLookArray},
        {"filmSize", &M::filmSize},
    };
    static const lumbrey::Fields fields = settings() + others;
    return fields;
}
