// What all kinds of theme share, and those in step with music.
#include "lumbrey/session/ThemeBuilder.h"

#include <algorithm>
#include <filesystem>

#include "kestrom/core/PlainText.h"
#include "kestrom/host/LayoutScale.h"
#include "lumbrey/clip/DrawingOrder.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/records/Times.h"
#include "platform/Bundle.h"

using namespace lumbrey;
using Kind = JqMediaType;

// A value in eeVersion isn't enough, since a film of any other timelineType has no scenes. build()
// and takeShape() both ask here, so what was added as scenes is also exchanged as scenes.
bool ThemeBuilder::hasScenes() const {
    return film_.timelineType == JqPlayerManager::kOrdinary && !film_.themeModel->eeVersion.empty();
}

// A film of kFixedLengths ends in addEffects() whatever its eeVersion says, because hasScenes()
// holds for kOrdinary alone.
void ThemeBuilder::build() {
    if (film_.timelineType == JqPlayerManager::kBeatSync)
        addTemplate();
    else if (hasScenes())
        addScenes();
    else
        addEffects();
}

// Template slots carry ratios of their own, taken from the theme and not from the film's shape, so
// a film of kBeatSync has nothing to exchange.
void ThemeBuilder::takeShape(float aspectBefore) {
    if (film_.timelineType == JqPlayerManager::kBeatSync) return;
    if (hasScenes())
        exchangeScenes(aspectBefore);
    else
        exchangeEffects(aspectBefore);
}

float ThemeBuilder::filmAspect() const {
    return film_.getContext()->getTimeline()->getVideoAspect();
}

// Clears the layer kTheme alone, so what a clip has on other layers stays.
void ThemeBuilder::removeClipEffects() {
    for (const Clip& clip : film_.videoArray)
        orNone(orNone(clip->videoClip()).getVideoEffectMgr()).removeAllEffect(ClipLayer::kTheme);
}

// Milliseconds become the engine's microseconds. They are widened before the multiplication: a
// slot that ends at 2,400,000 ms gives 2,400,000,000, more than a signed 32-bit number holds.
EESlotSetting ThemeBuilder::makeSlot(const JqAESlotListParserData& slot) {
    EESlotSetting setting;
    setting.num = slot.slotNum;
    setting.setTime(int64_t(slot.startTime) * 1000, int64_t(slot.endTime) * 1000);
    setting.layerIn = slot.layerIn;
    return setting;
}

// The aspect is that of the area to fill, which for addTemplate() is the slot's ratio and not the
// film's.
double ThemeBuilder::scaleFor(const JqPlayerClip& clip, float aspect) const {
    return calNoncustomLayoutScale(film_.themeClipCutMode, aspect,
                                   orNone(clip.videoClip()).getVideoAspect(), 0);
}

// The user's clips go into their slots in turn; those that remain follow as they are.
void ThemeBuilder::addTemplate() {
    std::vector<EESlotSetting> slots;
    size_t next = 0;
    int64_t end = 0;
    // Slots of every type go into the list for the engine, in the theme's order, but only those of
    // type "user" take a clip from the film.
    for (const auto& slot : film_.themeModel->slotList) {
        slots.push_back(makeSlot(*slot));
        if (slot->type == "buildIn") slots.back().setMaterialString(folder_ + slot->mediaSource);
        if (slot->type != "user") continue;
        slots.back().setUser();
        // Raised before the test for a remaining clip, so the template also runs over user slots
        // that got none. Slots of other types don't lengthen it.
        end = std::max(end, int64_t(slot->endTime) * 1000);
        if (next == film_.videoArray.size()) continue;
        JqPlayerClip& clip = *film_.videoArray[next++];
        // Ready clips keep the place they came with. Others take the slot's, in seconds: 2000 to
        // 3500 ms becomes 2.0 to 3.5.
        const double in = areClipsReady_ ? clip.inClipTrackIn : slot->startTime / 1000.0;
        const double out = areClipsReady_ ? clip.inClipTrackOut : slot->endTime / 1000.0;
        clip.setClipInTrackIn(in);
        clip.setClipInTrackOut(out);
        orNone(clip.videoClip()).setOutApsect(slot->ratio);
        // A scale that came with a ready clip may be the user's own, so it isn't computed anew.
        if (!areClipsReady_) clip.setClipScale(scaleFor(clip, slot->ratio));
    }
    const auto track = film_.getContext()->getTimeline()->getVideoTrackByIndex(0);
    const auto effect = track->addEngVideoTemplate(3);
    if (!effect) return;
    constexpr int kOnce = 2;  // a film of another length doesn't move the beats
    effect->setJsonPlayMode(kOnce);
    effect->setJsonDuration(fromMilliseconds(film_.themeModel->duration));
    effect->setEng3Slots(slots);
    effect->setEng23VideoFxFile(film_.themeFullPath);
    effect->setInPoint(0);
    // In microseconds, as in the slots: user slots ending at 4000 and 9500 ms give 9,500,000.
    effect->setOutPoint(end);
}

void ThemeBuilder::removeTemplate(JqPlayerManager& film) {
    film.getContext()->getTimeline()->getVideoTrackByIndex(0)->removeVideoTemplate();
    for (const Clip& clip : film.videoArray) {
        OrielVideoClip& shown = orNone(clip->videoClip());
        if (!shown.hasCustomTrackPoint(false)) continue;  // had no slot
        // Read while the clip still has its range from the slot, which disableCustomTrackRange()
        // takes away below.
        const double length = clip->duration();
        shown.setOutApsect(-1);
        shown.disableCustomTrackRange();
        // An image has no end in a file to move, so its length is set outright. For other clips
        // the length is turned into time within the file, and the smaller value wins, so nothing
        // that was trimmed off comes back.
        if (clip->mediaType == Kind::kImage)
            clip->setMinDuration(length);
        else
            clip->setClipTrimout(std::min(clip->clipTrimout(), clip->getClipRawTime(length)));
    }
}

// Marks the clip as the theme's before it enters the film, so that it can be told from the user's
// clips. The milliseconds count for images only, where 4000 gives 4 seconds; other kinds ignore
// them.
JqFilm::Clip ThemeBuilder::addClip(int mediaType, const std::string& path, int milliseconds,
                                   bool isHeader) {
    if (!JqPlayerClip::fileExists(path)) return nullptr;
    const Clip clip = JqPlayerClip::create();
    clip->mediaType = mediaType;
    clip->mbCreateByTheme = true;
    clip->isThemeHeader = isHeader;
    clip->setClipFilePath(path);
    if (mediaType == Kind::kImage) clip->setMinDuration(milliseconds / 1000.0);
    film_.insertClip(clip, isHeader ? 0 : -1);
    return clip;
}

// Prefers the picture in the app's bundle. Without one, a small black picture is written on first
// need and found again by its name on later calls.
std::string ThemeBuilder::defaultPicture() {
    const std::string picture = platform::Bundle::main().find("default", "jpg");
    if (!picture.empty()) return picture;
    const std::string folder = JqPlayerManager::overlayImgDir();
    const std::string black = folder + "/default.jpg";
    if (folder.empty() || JqPlayerClip::fileExists(black)) return black;
    platform::writeJpeg(black, JqPlayerManager::imageWithColor({0, 0, 0, 1}, {0, 0, 64, 64}));
    return black;
}

// Makes the record alone and leaves it to the caller to put it into the film. The duration stays
// in milliseconds, in a model made for this transition.
JqFilm::Clip ThemeBuilder::makeTransition(const std::string& path, int engine, int milliseconds) {
    const Clip transition = JqPlayerClip::create();
    transition->mediaType = Kind::kTransition;
    transition->mbCreateByTheme = true;
    transition->themeEngineType = engine;
    transition->themeModel = std::make_shared<JqMediaMdoel>();
    transition->themeModel->duration = milliseconds;
    transition->setClipFilePath(path);
    return transition;
}

// False both without a transition and with one that a theme made, so in either case the place is
// free for the theme.
bool ThemeBuilder::hasOwnTransition(const Clip& clip) const {
    const Clip transition = film_.getTransitionClip(clip);
    return transition && !transition->mbCreateByTheme;
}

JqFilm::Clip ThemeBuilder::addFxClip(const std::string& path, const JqParserDataEffect& effect,
                                     const JqAEMediaMdoel* scene) {
    const auto timeline = film_.getContext()->getTimeline();
    // A scene needs the third engine whatever the theme says. Without one, EngineType decides
    // between the second and the first.
    const int engine = scene ? 3 : film_.themeModel->EngineType ? 2 : 1;
    UxVideoEffectManager& effects =
        orNone(scene ? timeline->getPostVideoEffectMgr() : timeline->getVideoEffectMgr());
    // Decides between an effect, which works on the film's picture, and a sticker, which lies over
    // it. A scene with slots for the user's clips has to be an effect.
    const bool isEffect = scene ? scene->userSlotNum != 0 : effect.isglobal;

    const Clip clip = JqPlayerClip::create();
    clip->mediaType = Kind::kFx;
    clip->mbCreateByTheme = true;
    clip->canvasSize = film_.canvasSize();
    clip->setClipFilePath(path);
    if (isEffect)
        clip->fxClip = effects.addEngineEffect(FilmLayer::kTheme, engine);
    else
        clip->fxClip =
            orNone(timeline->getVideoStickerMgr()).addEngineSticker(FilmLayer::kTheme, engine);

    UxEngineEffect& fx = orNone(clip->fxClip);
    fx.setEng1LocalFx(false);
    // From milliseconds to microseconds, widened first as in makeSlot().
    fx.setJsonDuration(int64_t(effect.duration) * 1000);
    if (engine == 3) {
        fx.setJsonPlayMode(1);
        // The configuration lies beside the scene's file: "a/b/c.json" leads to "a/b/config.json".
        fx.setEng3ConfigPath(path.substr(0, path.rfind('/')) + "/config.json");
    } else if (engine == 2) {
        // A path that contains "videofx" is taken as the file itself. Any other is a folder: an
        // effect uses its "1.videofx", while for a sticker checkBestVideofxFilePath() chooses.
        const bool isScene = path.find("videofx") != path.npos;
        fx.setEng23VideoFxFile(isScene    ? path
                               : isEffect ? path + "/1.videofx"
                                          : clip->checkBestVideofxFilePath(path));
        fx.setJsonPlayMode(int(effect.play_mode.value_or(0)));
        clip->webpPath = JqPlayerManager::checkWebpFilePath(path);
        if (JqPlayerClip::fileExists(clip->webpPath)) fx.setEng2Webp(clip->webpPath, true);
    } else {
        fx.setEng1EffectDir(path);
    }
    // The film keeps the clip in this list, so callers need the returned one only to set more on
    // it.
    film_.themeHTTextArray.push_back(clip);
    return clip;
}

// A path of type kAbsolute is used as it stands, any other is looked up in the theme's folder. The
// result is empty unless a regular file is there, so a folder doesn't count.
std::string ThemeBuilder::fileOf(const JqParserDataMusic& music) const {
    constexpr int kAbsolute = 2;
    std::string path = music.path;
    if (music.musicType.value_or(0) != kAbsolute && !path.empty()) {
        path = folder_ + path;
        if (!JqPlayerClip::fileExists(path)) {  // some themes write it with a capital letter
            // The first letter after the folder, so "music/a.mp3" is tried as "Music/a.mp3". The
            // test for an empty path above ensures that there is such a letter.
            char& first = path[folder_.size()];
            first = plain::toUpper(first);
        }
    }
    // With an error code the check gives false where it would otherwise throw.
    std::error_code unreadable;
    return std::filesystem::is_regular_file(path, unreadable) ? path : "";
}

void ThemeBuilder::addMusic() {
    const JqMediaMdoel& theme = *film_.themeModel;
    // A musicConfig wins over the theme's own music entry.
    const auto music =
        theme.musicConfig.empty() ? theme.music : fromJson<JqParserDataMusic>(theme.musicConfig);
    if (!music) return;
    // Here the theme's music takes the place of all other music. The loop runs over a copy, since
    // removeClip() changes musicArray. The user's clips are remembered in themeReplacedArray,
    // those of a theme are not.
    if (film_.timelineType == JqPlayerManager::kFixedLengths)
        for (const Clip& clip : JqFilm::Clips(film_.musicArray)) {
            if (!clip->mbCreateByTheme) film_.themeReplacedArray.push_back(clip);
            film_.removeClip(clip);
        }

    const std::string path = fileOf(*music);
    if (path.empty()) return;

    const Clip clip = film_.addSoundClipWithPath(path, Kind::kMusic);
    const double length = film_.timelineDuration();
    clip->mbCreateByTheme = true;
    clip->musicName = music->en;
    constexpr double kShort = 4.5;  // leaves no time between the fades
    if (length > kShort) {
        clip->setAudioFadein(true);
        clip->setAudioFadeInOutFlag(true);
        clip->setAudioFadeout(true);
    }
    const double trimIn = music->trimStartTime.value_or(0);
    const double trimOut = music->trimEndTime.value_or(0);
    // With both at 0 the clip keeps the trim it was made with. Otherwise milliseconds become
    // seconds, so 1500 gives 1.5.
    if (trimIn != 0 || trimOut != 0) {
        clip->setClipTrimin(trimIn / 1000);
        clip->setClipTrimout(trimOut / 1000);
    }
    const auto& ends = film_.themeHeadandTailArray;
    // Music starts after the header only if the theme asks for it and the header is a video. With
    // a header that ends at 3 seconds in a film of 20, it plays from 3 to 20, otherwise from 0.
    const bool isBehindFilm = music->isClipPlay.value_or(0) != 0 && !ends.empty() &&
                              ends.front()->isThemeHeader &&
                              ends.front()->mediaType == Kind::kVideo;
    clip->setClipInTrackIn(isBehindFilm ? ends.front()->clipInTrackOut() : 0);
    clip->setClipInTrackOut(length);
}
