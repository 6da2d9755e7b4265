#include "lumbrey/session/Stage.h"

#include <algorithm>
#include <filesystem>

#include "lumbrey/clip/DrawingOrder.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/records/Times.h"
#include "lumbrey/session/JqPlayerManager.h"

namespace lumbrey {

using Kind = JqMediaType;

namespace {

template <class Track>
auto insertInto(Track& track, const JqPlayerClip& clip, int index) {
    return track.insertClip(clip.mediaFile(), index, microseconds(clip.clipTrimin()),
                            microseconds(clip.clipTrimout()));
}

// What comes out of a film remembers its values; a template brings some for an item that is new.
bool isNew(const JqPlayerClip& clip) {
    return !clip.isCopy;
}

}  // namespace

Size Stage::canvasSize() const {
    return {1000.0 * timeline->getVideoAspect(), 1000};
}

std::shared_ptr<OrielAudioTrack> Stage::trackOfSound(int mediaType) const {
    switch (mediaType) {
        case Kind::kMusic:
            return musicTrack;
        case Kind::kDub:
            return dubTrack;
        case Kind::kSound:
            return soundTrack;
        default:
            return nullptr;
    }
}

UxVideoStickerManager& Stage::stickers() const {
    return orNone(timeline->getVideoStickerMgr());
}

void Stage::connect(JqPlayerClip& clip, int index) {
    clip.canvasSize = canvasSize();
    switch (clip.mediaType) {
        case Kind::kImage:
        case Kind::kVideo:
            return clip.setVideoClip(insertInto(*videoTrack, clip, index));
        case Kind::kPipVideo:
        case Kind::kPipImage:
            return clip.setOverlayVideoClip(insertInto(*pipVideoTrack, clip, index));
        case Kind::kMusic:
        case Kind::kDub:
        case Kind::kSound:
            clip.musicClip = insertInto(*trackOfSound(clip.mediaType), clip, index);
            return;
        case Kind::kSubtitle:
            clip.subtitleClip = stickers().addSubtitleSticker(FilmLayer::kTexts);
            return;
        case Kind::kDynSubtitle:
            clip.dynSubtitleClip = stickers().addDynSubtitleSticker(FilmLayer::kScrollingTexts);
            if (isNew(clip) && clip.motion_speed() == 0) {
                clip.setMotion_speed(1);
                clip.setMotion_loop(1);
            }
            return;
        case Kind::kFxSubtitle:
        case Kind::kTextWatermark:
            return connectFxSubtitle(clip);
        case Kind::kSticker:
            return connectSticker(clip, FilmLayer::kStickers);
        case Kind::kDrawing:
            return connectSticker(clip, FilmLayer::kDrawings);
        case Kind::kWatermark:
        case Kind::kImageWatermark:
            return connectSticker(clip, FilmLayer::kMosaicsAndWatermarks);
        case Kind::kMosaic:
            if (!JqPlayerClip::fileExists(clip.clipFilePath())) {
                clip.mosaicClip = orNone(timeline->getVideoEffectMgr())
                                      .addWaterMarkRemoveEffect(FilmLayer::kMosaicsAndWatermarks);
                return;
            }
            [[fallthrough]];
        case Kind::kFx:
            return connectFXandFXClip(clip);
    }
}

void Stage::connectSticker(JqPlayerClip& clip, int queue) {
    clip.stickerClip = stickers().addVideoClipSticker(queue);
    UxVideoClipSticker& sticker = orNone(clip.stickerClip);
    sticker.setFilePath(clip.mediaFile());
    sticker.setLoop(true);
}

void Stage::connectFxSubtitle(JqPlayerClip& clip) {
    clip.initFXJsonWithFolderPath(clip.clipFilePath());
    clip.engineSubtitleClip =
        stickers().addEngineSubtitleSticker(FilmLayer::kTextTemplates, clip.themeEngineType);
    if (!clip.engineSubtitleClip) return;
    UxEngineSubtitleSticker& text = *clip.engineSubtitleClip;

    if (clip.themeEngineType == 3) {
        text.setAETextConfigPath(clip.clipFilePath() + "/config.json");
        if (!isNew(clip)) return;
        const auto opaque = [](UxVec4 color) { return Color{color.x, color.y, color.z, 1}; };
        constexpr double kThickest = 3;
        clip.setTextBold(text.getDefaultBold());
        clip.setTextItalic(text.getDefaultItalic());
        clip.setTextAliginType(text.getDefaultAlign());
        clip.setTextStrokeColor(opaque(text.getDefaultStrokeColor()));
        clip.setTextColor(opaque(text.getDefaultTextColor()));
        clip.setTextStrokeWidth(std::min(text.getDefaultStrokeWidth() / 3.0, kThickest));
        clip.setClipAlpha(1);
        return;
    }
    text.setEng1EffectDir(clip.clipFilePath());
    if (!clip.subtitleData) return;
    const JqFxEffectSubtitleParserData& design = *clip.subtitleData;
    text.setJsonAspect({design.width, design.height});
    text.setJsonScale(design.scale);
    text.setJsonDuration(fromMilliseconds(design.duration));
    if (design.textHeight > 0) text.setEng1TextFixAspect(design.textWidth / design.textHeight);
    if (isNew(clip)) clip.setTextAliginType(int(design.textAlign.value_or(0)));
}

namespace {

// What the user may adjust: what the template offers, and how loud the effect is.
std::vector<std::shared_ptr<JqFxAdjustModel>> parametersOf(const JqPlayerClip& clip) {
    std::vector<std::shared_ptr<JqFxAdjustModel>> parameters;
    const auto add = [&](const std::string& name) -> JqFxAdjustModel& {
        parameters.push_back(std::make_shared<JqFxAdjustModel>());
        parameters.back()->adjustName = name;
        return *parameters.back();
    };
    const UxEngineEffect& fx = orNone(clip.fxClip);
    for (int i = 0; i < fx.getParamsCount(); ++i)
        add(fx.getParamsName(JqPlayerManager::getLanguageCode(), i)).index = i;
    if (isAlive(clip.audioClip)) {
        JqFxAdjustModel& loudness = add("Volume");
        loudness.isVolume = true;
        loudness.adjustValue = clip.volume();
    }
    return parameters;
}

}  // namespace

void Stage::connectFXandFXClip(JqPlayerClip& clip) {
    clip.initFXJsonWithFolderPath(clip.clipFilePath());
    const auto sticker = stickers().addEngineSticker(FilmLayer::kEffects, clip.themeEngineType);
    clip.fxClip = sticker;
    if (sticker) showFx(*sticker, clip);
    addFxSound(clip);
    if (isNew(clip)) clip.paramAdjustArray = parametersOf(clip);
}

void Stage::showFx(UxEngineEffect& sticker, JqPlayerClip& clip) {
    const auto& place = clip.fxLocalData;  // none: covers the film
    sticker.setEng1LocalFx(place != nullptr);
    sticker.setJsonDuration(fromMilliseconds(place         ? place->duration
                                             : clip.fxData ? clip.fxData->duration
                                                           : 0));
    if (place && clip.mediaType == Kind::kMosaic && clip.themeEngineType == 2) {
        sticker.setJsonAspect({float(canvasSize().width), float(canvasSize().height)});
    } else if (place) {
        sticker.setJsonAspect({place->width, place->height});
        sticker.setJsonScale(place->scale);
    }

    const std::string& folder = clip.clipFilePath();
    if (clip.themeEngineType == 1) sticker.setEng1EffectDir(folder);
    if (clip.themeEngineType == 2) {
        sticker.setEng23VideoFxFile(clip.checkBestVideofxFilePath(folder));
        if (JqPlayerClip::fileExists(clip.webpPath)) sticker.setEng2Webp(clip.webpPath, true);
    }
    if (clip.themeEngineType == 3) {
        const int tracks = timeline->getAudioTrackCount();
        sticker.setEng3ConfigPath(folder + "/config.json");
        // The template has added its music itself.
        if (timeline->getAudioTrackCount() > tracks)
            clip.audioClip = timeline->getAudioTrackByIndex(tracks)->getClipByIndex(0);
    }
}

void Stage::takeShape(JqPlayerClip& clip) {
    clip.canvasSize = canvasSize();
    if (!clip.fxClip) return;
    if (clip.isRelateAi)
        clip.fxClip->setEng23VideoFxFile(clip.checkBestVideofxFilePath(clip.clipFilePath()));
    else if (clip.themeEngineType == 2)
        showFx(*clip.fxClip, clip);
}

// The sound file of a package. It gets a track of its own: only the last sound of a track is
// repeated until the film ends.
void Stage::addFxSound(JqPlayerClip& clip) {
    if (clip.themeEngineType == 3 || !clip.fxSoundData || clip.fxSoundData->file.empty()) return;
    const std::string file = clip.clipFilePath() + "/" + clip.fxSoundData->file;
    std::error_code unreadable;
    if (!std::filesystem::is_regular_file(file, unreadable)) return;
    std::shared_ptr<OrielAudioTrack> track = audioTrack;
    for (int i = audioChangeTrack->getIndex() + 1; track->getClipCount() > 0; ++i)
        track = i < timeline->getAudioTrackCount() ? timeline->getAudioTrackByIndex(i)
                                                   : timeline->appendAudioTrack();
    clip.audioClip = track->appendClip(file);
    orNone(clip.audioClip).setLoop(true);
}

namespace {

template <class Object>
void remove(std::shared_ptr<Object>& object) {
    if (const auto removed = std::exchange(object, nullptr)) removed->removeFromParent();
}

}  // namespace

void Stage::disconnect(JqPlayerClip& clip) {
    const double trimIn = clip.clipTrimin(), trimOut = clip.clipTrimout();
    const double in = clip.ownTrackIn(), out = clip.ownTrackOut();
    clip.inClipTrackTrimIn = trimIn, clip.inClipTrackTrimOut = trimOut;
    clip.inClipTrackIn = in, clip.inClipTrackOut = out;
    clip.isCopy = true;  // from here on, these are its times

    for (const auto& mosaic : clip.aiMosaicArray) disconnect(*mosaic);
    if (const auto video = clip.videoClip()) {
        clip.setVideoClip(nullptr);
        video->removeFromParent();
    }
    if (const auto video = clip.overlayVideoClip()) {
        clip.setOverlayVideoClip(nullptr);
        video->removeFromParent();
    }
    remove(clip.stickerClip);
    remove(clip.subtitleClip);
    remove(clip.engineSubtitleClip);
    remove(clip.dynSubtitleClip);
    remove(clip.mosaicClip);
    remove(clip.fxClip);
    remove(clip.audioClip);
    remove(clip.musicClip);
    remove(clip.transitionClip);
    remove(clip.amAdvanceMosAicEffect);
}

}  // namespace lumbrey
