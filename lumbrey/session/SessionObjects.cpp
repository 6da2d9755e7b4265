// The engine's objects behind the items.
#include <filesystem>

#include "lumbrey/clip/Handles.h"
#include "lumbrey/records/Times.h"
#include "lumbrey/session/JqPlayerManager.h"

using namespace lumbrey;
using Kind = JqMediaType;

namespace {

// What lies over the clips is drawn in the order of these queues.
enum Queue {
    kDrawings = 7,
    kStickers = 8,
    kEffects = 9,
    kScrollingTexts = 11,
    kTextTemplates = 12,
    kTexts = 13,
    kMosaicsAndWatermarks = 16,
};

constexpr double kPhotoLength = 3;

// A template because the tracks are of different types, and each insertion returns the clip type
// of its track. Trims go to the engine in microseconds.
template <class Track>
auto insertInto(Track& track, const JqPlayerClip& clip, int index) {
    return track.insertClip(clip.mediaFile(), index, microseconds(clip.clipTrimin()),
                            microseconds(clip.clipTrimout()));
}

// What comes out of a film remembers its values; a template brings some for an item that is new.
bool isNew(const JqPlayerClip& clip) {
    // disconnect sets isCopy, so an item that is connected again keeps what the user had set
    // instead of getting the template's values.
    return !clip.isCopy;
}

}  // namespace

Size JqPlayerManager::canvasSize() const {
    // The height is always 1000 and only the width follows the shape: 16:9 gives about 1778 by
    // 1000.
    return {1000.0 * timeline_->getVideoAspect(), 1000};
}

// Makes the engine object that fits the media type and stores it in the item. disconnect is its
// counterpart and has to know each handle that is filled here. trackIndex matters only for the
// kinds that lie on a track; the others get a queue instead.
void JqPlayerManager::connect(const Clip& item, int trackIndex) {
    JqPlayerClip& clip = *item;
    clip.canvasSize = canvasSize();
    UxVideoStickerManager& stickers = orNone(timeline_->getVideoStickerMgr());
    switch (clip.mediaType) {
        case Kind::kImage:
            // A photo has no length of its own, so it gets one before it goes the way of a video.
            // A length that was set stays.
            if (clip.minDuration() == 0) clip.setMinDuration(kPhotoLength);
            [[fallthrough]];
        case Kind::kVideo:
            return clip.setVideoClip(insertInto(*videoTrack_, clip, trackIndex));
        case Kind::kPipVideo:
        case Kind::kPipImage:
            return clip.setOverlayVideoClip(insertInto(*pipVideoTrack_, clip, trackIndex));
        case Kind::kMusic:
            clip.musicClip = insertInto(*musicTrack_, clip, trackIndex);
            return;
        case Kind::kDub:
            clip.musicClip = insertInto(*dubTrack_, clip, trackIndex);
            return;
        case Kind::kSound:
            clip.musicClip = insertInto(*soundTrack_, clip, trackIndex);
            return;
        case Kind::kSubtitle:
            clip.subtitleClip = stickers.addSubtitleSticker(kTexts);
            return;
        case Kind::kDynSubtitle:
            clip.dynSubtitleClip = stickers.addDynSubtitleSticker(kScrollingTexts);
            // A speed of 0 on a new item means that none was chosen, and the text would stand
            // still. A copy with speed 0 keeps it.
            if (isNew(clip) && clip.motion_speed() == 0) {
                clip.setMotion_speed(1);
                clip.setMotion_loop(1);
            }
            return;
        case Kind::kFxSubtitle:
        case Kind::kTextWatermark:
            return connectFxSubtitle(clip);
        case Kind::kSticker:
            return connectSticker(clip, kStickers);
        case Kind::kDrawing:
            return connectSticker(clip, kDrawings);
        case Kind::kWatermark:
        case Kind::kImageWatermark:
            return connectSticker(clip, kMosaicsAndWatermarks);
        case Kind::kMosaic:
            // Without a package on disk, the mosaic is an effect of the engine's own. With one, it
            // is built like any other effect below.
            if (!JqPlayerClip::fileExists(clip.clipFilePath())) {
                clip.mosaicClip = orNone(timeline_->getVideoEffectMgr())
                                      .addWaterMarkRemoveEffect(kMosaicsAndWatermarks);
                return;
            }
            [[fallthrough]];
        case Kind::kFx:
            clip.initFXJsonWithFolderPath(clip.clipFilePath());
            return connectFXandFXClip(clip);
    }
}

void JqPlayerManager::connectSticker(JqPlayerClip& clip, int queue) {
    clip.stickerClip = orNone(timeline_->getVideoStickerMgr()).addVideoClipSticker(queue);
    UxVideoClipSticker& sticker = orNone(clip.stickerClip);
    sticker.setFilePath(clip.mediaFile());
    // Drawings play once, the others start over.
    sticker.setLoop(clip.mediaType != Kind::kDrawing);
}

void JqPlayerManager::connectFxSubtitle(JqPlayerClip& clip) {
    // Comes first, because the engine type and the design are used from here on.
    clip.initFXJsonWithFolderPath(clip.clipFilePath());
    clip.engineSubtitleClip = orNone(timeline_->getVideoStickerMgr())
                                  .addEngineSubtitleSticker(kTextTemplates, clip.themeEngineType);
    // Without an engine object there is nothing to set up, and the item stays without a text.
    if (!clip.engineSubtitleClip) return;
    UxEngineSubtitleSticker& text = *clip.engineSubtitleClip;

    if (clip.themeEngineType == 3) {
        // The path is set before the defaults are asked for, as they are to be those of this
        // template.
        text.setAETextConfigPath(clip.clipFilePath() + "/config.json");
        if (!isNew(clip)) return;
        // The template's own alpha is dropped; the colours start fully opaque.
        const auto opaque = [](UxVec4 color) { return Color{color.x, color.y, color.z, 1}; };
        constexpr double kThickest = 3;
        clip.setTextBold(text.getDefaultBold());
        clip.setTextItalic(text.getDefaultItalic());
        clip.setTextAliginType(text.getDefaultAlign());
        clip.setTextStrokeColor(opaque(text.getDefaultStrokeColor()));
        clip.setTextColor(opaque(text.getDefaultTextColor()));
        // A third of the template's width, at most 3: 6 gives 2, while 12 would give 4 and is cut
        // to 3.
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
    // Left out without a height, which would divide by zero. A text box of 300 by 100 gives 3.
    if (design.textHeight > 0) text.setEng1TextFixAspect(design.textWidth / design.textHeight);
    // A design that names no alignment gets 0.
    if (isNew(clip)) clip.setTextAliginType(int(design.textAlign.value_or(0)));
}

void JqPlayerManager::connectFXandFXClip(JqPlayerClip& clip) {
    const std::string& folder = clip.clipFilePath();
    const auto sticker =
        orNone(timeline_->getVideoStickerMgr()).addEngineSticker(kEffects, clip.themeEngineType);
    clip.fxClip = sticker;
    std::vector<std::shared_ptr<JqFxAdjustModel>> parameters;
    // The result refers to a model on the heap, not to a slot of the vector, so callers can fill
    // in more fields whatever is added later.
    const auto addParameter = [&](const std::string& name, double value) -> JqFxAdjustModel& {
        parameters.push_back(std::make_shared<JqFxAdjustModel>());
        parameters.back()->adjustName = name;
        parameters.back()->adjustValue = value;
        return *parameters.back();
    };

    // The sound further down doesn't depend on the sticker and is added even without one.
    if (sticker) {
        const auto& place = clip.fxLocalData;  // none: covers the film
        sticker->setEng1LocalFx(place != nullptr);
        // The local effect's duration goes first, then the one for the whole film, and 0 if the
        // package has neither.
        sticker->setJsonDuration(fromMilliseconds(place         ? place->duration
                                                  : clip.fxData ? clip.fxData->duration
                                                                : 0));
        if (place && clip.mediaType == Kind::kMosaic && clip.themeEngineType == 2) {
            // Takes the shape of the canvas instead of the design's, and sets no scale.
            sticker->setJsonAspect({float(canvasSize().width), float(canvasSize().height)});
        } else if (place) {
            sticker->setJsonAspect({place->width, place->height});
            sticker->setJsonScale(place->scale);
        }
        switch (clip.themeEngineType) {
            case 1:
                sticker->setEng1EffectDir(folder);
                break;
            case 2:
                sticker->setEng23VideoFxFile(clip.checkBestVideofxFilePath(folder));
                if (JqPlayerClip::fileExists(clip.webpPath))
                    sticker->setEng2Webp(clip.webpPath, true);
                break;
            case 3: {
                // Counted before the path is set, since that may add a track. With 2 tracks before
                // and 3 after, the new one has index 2, the old count.
                const int tracks = timeline_->getAudioTrackCount();
                sticker->setEng3ConfigPath(folder + "/config.json");
                // The template has added its music itself.
                if (timeline_->getAudioTrackCount() > tracks)
                    clip.audioClip = timeline_->getAudioTrackByIndex(tracks)->getClipByIndex(0);
                for (int i = 0; i < sticker->getParamsCount(); ++i)
                    addParameter(sticker->getParamsName(getLanguageCode(), i), 0).index = i;
                break;
            }
        }
    }

    const std::string sound = clip.fxSoundData ? clip.fxSoundData->file : "";
    std::error_code unreadable;
    // Engine type 3 is left out because its music was handled above. The error code keeps an
    // unreadable folder from throwing; the effect is then silent.
    if (clip.themeEngineType != 3 && !sound.empty() &&
        std::filesystem::is_regular_file(folder + "/" + sound, unreadable)) {
        // On a track of its own: only the last sound of a track is repeated until the film ends.
        std::shared_ptr<OrielAudioTrack> track = audioTrack_;
        // Looks for an empty track: first audioTrack_, then those behind audioChangeTrack_, and at
        // last a new one. With 5 tracks and audioChangeTrack_ at 2, it tries 3 and 4 and then
        // appends. A new track is empty, which ends the loop.
        for (int i = audioChangeTrack_->getIndex() + 1; track->getClipCount() > 0; ++i)
            track = i < timeline_->getAudioTrackCount() ? timeline_->getAudioTrackByIndex(i)
                                                        : timeline_->appendAudioTrack();
        clip.audioClip = track->appendClip(folder + "/" + sound);
        orNone(clip.audioClip).setLoop(true);
    }
    if (isAlive(clip.audioClip)) addParameter("Volume", clip.volume()).isVolume = true;
    // A copy keeps its own list with the values in it; the one built here is then dropped.
    if (isNew(clip)) clip.paramAdjustArray = std::move(parameters);
}

namespace {

template <class Object>
void remove(std::shared_ptr<Object>& object) {
    // The member is emptied before the object leaves its parent, so the item doesn't point to it
    // meanwhile. An empty handle is passed over.
    if (const auto removed = std::exchange(object, nullptr)) removed->removeFromParent();
}

}  // namespace

void JqPlayerManager::disconnect(JqPlayerClip& clip) {
    // The times are read in full before any is stored and before the objects go, so no reading is
    // affected by what is written or removed below.
    const double trimIn = clip.clipTrimin(), trimOut = clip.clipTrimout();
    const double in = clip.ownTrackIn(), out = clip.ownTrackOut();
    clip.inClipTrackTrimIn = trimIn, clip.inClipTrackTrimOut = trimOut;
    clip.inClipTrackIn = in, clip.inClipTrackOut = out;
    clip.isCopy = true;  // from here on, these are its times

    // The mosaics lose their objects but stay in the list, from which renewAiMosaics can make them
    // anew.
    for (const Clip& mosaic : clip.aiMosaicArray) disconnect(*mosaic);
    if (const auto video = clip.videoClip()) {
        // The local pointer keeps the engine's clip alive until it has been taken off its track.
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

void JqPlayerManager::renewAiMosaics(JqPlayerClip& clip) {
    // Takes the old list out first, so the loop walks that one while the new mosaics are added to
    // the clip. Each old item serves as the pattern for its successor.
    for (const Clip& old : std::exchange(clip.aiMosaicArray, {})) clip.addAiMosaicItemLike(*old);
}
