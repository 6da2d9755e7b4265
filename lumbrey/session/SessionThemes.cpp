// Themes come and go here; ThemeBuilder knows what they are made of.
#include <algorithm>
#include <random>
#include <ranges>

#include "lumbrey/clip/DrawingOrder.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/records/Times.h"
#include "lumbrey/session/ThemeBuilder.h"

using namespace lumbrey;
using Kind = JqMediaType;

void JqPlayerManager::addThemeTimeline(std::string folder, const std::optional<std::string>& header,
                                       const std::optional<std::string>& tail, int type) {
    if (!themePath.empty()) removeCurrentTheme();
    timelineType = type;
    if (type == kOrdinary) {
        const bool isChinese = currentLanguageIszhCN();
        trackHeader = header.value_or(isChinese ? "我的视频" : "My Video");
        trackTail = tail.value_or(isChinese ? "谢谢观看" : "Thanks for Watching");
    }
    themeDraw = int(std::random_device()() >> 1);
    applyTheme(folder, false);
    themeUpdateOverlay();
}

void JqPlayerManager::applyTheme(const std::string& folder, bool areClipsReady) {
    themePath = folder;
    configJsonModelWithDir(folder);
    if (themeModel) {
        ThemeBuilder theme(*this, areClipsReady);
        theme.build();
        if (!areClipsReady && themeReloadNeedUpdateMusic) theme.addMusic();
        for (const Clip& clip : videoArray) clip->isDressed = true;
    }
    themeHeaderApplied = trackHeaderFlag;
    themeTailApplied = trackTailFlag;
    themeReloadNeedUpdateMusic = true;
}

namespace {

// The user may have given the theme's texts another look. Header and tail may come from the same
// folder, but only one of them begins with the film.
void keepLooks(const JqFilm::Clips& before, const JqFilm::Clips& texts) {
    for (const auto& old : before)
        for (const auto& text : texts) {
            if (text->mediaType != Kind::kFxSubtitle ||
                text->clipFilePath() != old->clipFilePath() ||
                (text->clipInTrackIn() == 0) != (old->clipInTrackIn() == 0))
                continue;
            ThemeBuilder::keepLook(*old, *text);
        }
}

}  // namespace

void JqPlayerManager::reloadCurrentTheme(std::string folder, bool areClipsReady) {
    if (folder.empty()) return;
    const Clips before = themeHTTextArray;
    const int draw = themeDraw;
    const auto texts = folder == themePath ? pipTextArray : std::vector<std::string>();
    themeReloadNeedUpdateMusic = false;
    clearTheme();
    themeDraw = draw;
    pipTextArray = texts;
    applyTheme(folder, areClipsReady);
    themeUpdateOverlay();
    keepLooks(before, themeHTTextArray);
}

void JqPlayerManager::replaceThemeClips(const Clips& clips) {
    for (const Clip& made : Clips(themeHeadandTailArray)) removeClip(made);
    for (const Clip& clip : clips) insertClip(clip->copy(), clip->isThemeHeader ? 0 : -1);
}

void JqPlayerManager::removeCurrentTheme() {
    clearTheme();
    themeUpdateOverlay();
    bringBackReplaced();
}

void JqPlayerManager::bringBackReplaced() {
    for (const Clip& item : std::exchange(themeReplacedArray, {})) {
        if (item->mediaType != Kind::kTransition) {
            insertClipAtLast(item);
            continue;
        }
        const auto before = std::ranges::find(videoArray, item->preUUID, &JqPlayerClip::clipUUID);
        if (before == videoArray.end() || *before == videoArray.back()) continue;
        const double length = item->transitionDuration.value_or(0);
        initTransEngineWithClip(item, int(before - videoArray.begin()));
        adjustTransitionDuration(length, item);
    }
}

void JqPlayerManager::clearTheme() {
    for (const Clip& clip : mainTrackVideoArray()) {
        if (clip->mbCreateByTheme) {
            removeClip(clip);
            continue;
        }
        OrielVideoClip& shown = orNone(clip->videoClip());
        orNone(shown.getVideoEffectMgr()).removeAllEffect(ClipLayer::kTheme);
        clip->removeThemeFilter();
    }
    for (const Clip& clip : Clips(transitionArray))
        if (clip->mbCreateByTheme) removeTransitionClip(clip);
    for (const Clip& clip : Clips(themeHTTextArray)) removeClip(clip, themeHTTextArray);
    if (themeReloadNeedUpdateMusic)
        for (const Clip& clip : Clips(musicArray))
            if (clip->mbCreateByTheme) removeClip(clip);
    if (timelineType == kBeatSync && themeModel) ThemeBuilder::removeTemplate(*this);

    themePath.clear();
    themeFullPath.clear();
    themeModel = nullptr;
    globalEffect = headEffect = tailEffect = nullptr;
    pipTextArray.clear();
    themeHeaderApplied = themeTailApplied = {};
    themeEngineType = themeDraw = 0;
}

void JqPlayerManager::configJsonModelWithDir(const std::string& folder) {
    const std::string json = fileTranslateToJson(folder);
    const auto model = fromJson<JqMediaMdoel>(json);
    if (!model) return;
    themeModel = model;
    const bool isThird = hasSlots(json) || !model->eeVersion.empty();
    themeEngineType = isThird ? 3 : model->EngineType ? 2 : 1;
    themeFullPath = themeEngineType == 1 ? folder : folder + "/1.videofx";
}

std::shared_ptr<JqMediaMdoel> JqPlayerManager::playerManagerConfigJsonModelWithDir(
    const std::string& folder) {
    const auto model = fromJson<JqMediaMdoel>(fileTranslateToJson(folder));
    return model ? model : std::make_shared<JqMediaMdoel>();
}

std::string JqPlayerManager::checkWebpFilePath(const std::string& path) {
    std::string file = path.ends_with("videofx") ? path : path + "/1.videofx";
    const std::string ending = ".videofx";
    if (const size_t place = file.find(ending); place != file.npos)
        file.replace(place, ending.size(), ".webp");
    return file;
}

void JqPlayerManager::updatePIPText(const std::vector<std::string>& texts) {
    if (!themeModel) return;
    pipTextArray = texts;
    ThemeBuilder::showPictureTexts(*this);
}

void JqPlayerManager::updateGloabalBackground(int code) {
    enum { kWhite = 1, kBlack, kBlurred };
    for (const Clip& clip : videoArray) {
        if (code == kBlurred) {
            clip->bKClipBlurflag = true;
            clip->setBKBlurValue(4);
        } else if (code == kWhite || code == kBlack) {
            const float grey = code == kWhite ? 1 : 0;
            clip->setBkColor(Color{grey, grey, grey, 1});
        }
    }
}

// Items over the clips, recorded voices and sounds stay with them when a header pushes those back,
// and when it goes.
//         S                              S
//   |  A  |  B  |  ->  | header |  A  |  B  |
void JqPlayerManager::themeUpdateOverlay() {
    double shift = 0;
    for (const Clip& clip : themeHeadandTailArray)
        if (clip->isThemeHeader) shift += clip->duration();
    const double change = shift - std::exchange(themeShift, shift);
    if (change == 0) return;
    const Clips clips = companions();
    for (const Clip& clip : clips | std::views::reverse) {  // the next one may follow this one
        const double in = clip->ownTrackIn();
        JqPlayerClip::TrackTimes times = clip->customTrackTimes();
        times.in = std::max(in + change, 0.0);
        if (times.out) *times.out += *times.in - in;
        clip->setCustomTrackTimes(times);
    }
}
