// Putting a film away, and opening it again.
#include <syslog.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "lumbrey/clip/Handles.h"
#include "lumbrey/records/Fields.h"
#include "lumbrey/session/ThemeBuilder.h"
#include "lumbrey/utils/TextFile.h"
#include "platform/Device.h"
#include "platform/FileReplacement.h"
#include "platform/NotificationCenter.h"

using namespace lumbrey;
namespace fs = std::filesystem;

namespace {

bool isGone(const std::string& path) {
    return !path.empty() && !JqPlayerClip::fileExists(path.substr(0, path.find('#'))) &&
           !JqPlayerClip::fileExists(path);
}

// A look without a slash is a name.
bool isPath(const std::string& property, const std::string& value) {
    if (property.starts_with("filter") && value.find('/') == value.npos) return false;
    return !value.empty() &&
           (property.find("Path") != property.npos || property.find("File") != property.npos);
}

// The draft may be opened from any working directory.
void makeAbsolute(const std::string& property, std::string& value) {
    if (isPath(property, value) && !isGone(value)) value = fs::absolute(value);
}

// A file that isn't at its place any more may have moved together with the draft:
//   /home/ann/trip/films/sea.mp4  ->  /mnt/trip/films/sea.mp4, for a draft in /mnt/trip
void findBeside(const fs::path& folder, std::string& path) {
    if (!isGone(path)) return;
    const std::string whole = path.starts_with('/') ? path : '/' + path;
    for (size_t part = 0; part != whole.npos; part = whole.find('/', part + 1)) {
        const std::string moved = (folder / whole.substr(part + 1)).string();
        if (part + 1 == whole.size() || isGone(moved)) continue;
        path = moved;
        return;
    }
}

fs::path documentsToday() {
    return fs::absolute(platform::Device::current().documents + "/").lexically_normal();
}

// Or the app has another documents folder today. A file that isn't there either may still arrive.
// Older drafts don't say which folder it was: there it is known by its usual name.
void findInDocuments(const std::string& before, std::string& path) {
    if (!isGone(path)) return;
    if (before.empty()) {
        const std::string moved = JqPlayerClip::relativeSandboxDocPath(path);
        if (!isGone(moved)) path = moved;
        return;
    }
    const fs::path inside = fs::path(path).lexically_normal().lexically_relative(before);
    if (!inside.empty() && *inside.begin() != "..") path = documentsToday() / inside;
}

void reportMissing(const JqPlayerClip& clip) {
    for (const std::string& path : {clip.clipFilePath(), clip.audioChangeFile, clip.mattingPath,
                                    clip.bKImageFilePath(), clip.textFontFilePath()})
        if (isGone(path)) syslog(LOG_WARNING, "draft: missing %s", path.c_str());
}

int countHeaders(const JqFilm& film) {
    return int(std::ranges::count_if(film.themeHeadandTailArray,
                                     [](const auto& clip) { return clip->isThemeHeader; }));
}

}  // namespace

bool JqPlayerManager::saveDraft(const std::string& path) const {
    platform::FileReplacement file(path);
    if (file.create() != 0) return false;
    std::ofstream draft(file.partPath(), std::ios::binary);
    draft << lumbrey::archive(*this, makeAbsolute, documentsToday());
    draft.close();
    return draft && file.finish() == 0;
}

std::shared_ptr<JqPlayerManager> JqPlayerManager::openDraft(const std::string& path,
                                                            const CloudCallback& callback) {
    const fs::path folder = fs::absolute(path).parent_path();
    std::string documents;  // where they lay
    const auto find = [&](const std::string& property, std::string& value) {
        if (!isPath(property, value)) return;
        findBeside(folder, value);
        findInDocuments(documents, value);
    };
    JqFilm record;
    if (!unarchive(readText(path), record, find, &documents)) return nullptr;
    return unArchivePlayerManagerWith(record, callback);
}

std::shared_ptr<JqPlayerManager> JqPlayerManager::mutableCopy() const {
    JqFilm record;
    unarchive(archive(*this), record);
    const auto copy = restore(record);
    // What no draft keeps.
    copy->creatByDraft = creatByDraft;
    copy->fromeOldDraft = fromeOldDraft;
    copy->isAutoCircle = isAutoCircle;
    copy->themeReloadNeedUpdateMusic = themeReloadNeedUpdateMusic;
    copy->recordingAudioSwtich = recordingAudioSwtich;
    copy->isSilent_ = isSilent_;
    copy->exportSettings = record.exportSettings;
    copy->exportBitrate = exportBitrate;
    copy->audioDataArray = audioDataArray;
    copy->playControlDelegate = playControlDelegate;
    copy->playExportDelegate = playExportDelegate;
    copy->playVideoMattingDelegate = playVideoMattingDelegate;
    copy->analyseVideoDelegate = analyseVideoDelegate;
    copy->jqplayerCaptureImageBlock = jqplayerCaptureImageBlock;
    copy->jqplayerCaptureColorBlock = jqplayerCaptureColorBlock;
    copy->jqplayerAnalyseCompleteBlock = jqplayerAnalyseCompleteBlock;
    copy->jqplayerAudioAnalyseCompleteBlock = jqplayerAudioAnalyseCompleteBlock;
    return copy;
}

std::shared_ptr<JqPlayerManager> JqPlayerManager::unArchivePlayerManagerWith(
    const JqFilm& record, const CloudCallback& callback) {
    const auto session = restore(record);
    platform::NotificationCenter::post(kNotificationDraftOpened, {});
    std::vector<platform::PhotoLibrary::Asset> assets;
    Clips items;
    for (const Clip& clip : session->videoArray) {
        if (!clip->mbFromAssetLibrary || clip->assetIdentifier.empty()) continue;
        const auto asset = platform::PhotoLibrary::current().find(clip->assetIdentifier);
        if (!asset || !asset->isInCloud) continue;
        assets.push_back(*asset);
        items.push_back(clip);
    }
    if (callback) callback(assets, !assets.empty(), items);
    return session;
}

std::shared_ptr<JqPlayerManager> JqPlayerManager::restore(const JqFilm& record) {
    const auto session = create();
    JqPlayerManager& film = *session;
    film.creatByDraft = true;
    for (const Field& field : settings()) field.copy(record, film);

    // The shape comes first: packages have a scene for each, and sizes are shares of it.
    const Size size = record.filmSize.width > 0 ? record.filmSize : record.renderViewSize;
    if (size.width > 0 && size.height > 0) film.setTimelineWindowSize(size);
    for (const Clips* list :
         {&record.videoArray, &record.musicArray, &record.soundArray, &record.dubArray,
          &record.stickerArray, &record.subTitleArray, &record.drawingStickerArray,
          &record.fxSubTitleArray, &record.dynSubTitleArray, &record.mosaicArray, &record.fxArray,
          &record.overlayVideoArray, &record.warterMarkArray, &record.customWarterMarkArray})
        for (const Clip& clip : *list) {
            reportMissing(*clip);
            film.insertClipAtLast(clip);
        }
    // Each goes on top of those before it. Older drafts don't know that order.
    for (const Clip& clip : record.stackedArray)
        film.stackClip(clip, int(film.stackedArray.size()));
    film.restoreTransitions(record, countHeaders(record));
    film.restoreTheme(record);
    return session;
}

void JqPlayerManager::restoreTheme(const JqFilm& record) {
    themeReplacedArray = record.themeReplacedArray;
    for (const Clip& item : themeReplacedArray) {
        const int index = item->clipTransitionIndex - countHeaders(record);
        const Clip before = getClipFromArray(index, videoArray);
        item->preUUID = before ? before->clipUUID() : -1;
    }
    if (record.themePath.empty()) return;

    const std::string folder = JqPlayerClip::relativeSandboxDocPath(record.themePath);
    if (isGone(folder)) {
        syslog(LOG_WARNING, "draft: missing %s", folder.c_str());
        for (const Clip& music : Clips(musicArray))
            if (music->mbCreateByTheme && isGone(music->clipFilePath())) removeClip(music);
        themeUpdateOverlay();
        bringBackReplaced();
        return;
    }
    pipTextArray = record.pipTextArray;
    // The film is as the theme was last applied, whatever was asked for since.
    trackHeaderFlag = record.themeHeaderApplied.value_or(record.trackHeaderFlag);
    trackTailFlag = record.themeTailApplied.value_or(record.trackTailFlag);
    applyTheme(folder, true);
    trackHeaderFlag = record.trackHeaderFlag;
    trackTailFlag = record.trackTailFlag;
    restoreThemeItems(record);
}

// The user's own, before a theme adds its header and looks where there are none. The one after the
// header follows when that is there.
void JqPlayerManager::restoreTransitions(const JqFilm& record, int missingHeaders) {
    for (const Clip& stored : record.transitionArray) {
        const int index = stored->clipTransitionIndex - missingHeaders;
        if (stored->mbCreateByTheme || std::ranges::count(transitionArray, stored) != 0 ||
            !getClipFromArray(index, mainTrackVideoArray()))
            continue;
        reportMissing(*stored);
        const std::optional<double> length = stored->transitionDuration;
        stored->canvasSize = canvasSize();
        stored->configJsonModelWithDir(stored->clipFilePath());
        initTransEngineWithClip(stored, index);
        if (length) adjustTransitionDuration(*length, stored);
    }
}

// What the theme has made again gets the values that the user gave it.
void JqPlayerManager::restoreThemeItems(const JqFilm& record) {
    for (const Clip& clip : record.themeHeadandTailArray)
        for (const Clip& made : themeHeadandTailArray)
            if (made->isThemeHeader == clip->isThemeHeader && isGone(clip->clipFilePath()))
                clip->setClipFilePath(made->clipFilePath());
    replaceThemeClips(record.themeHeadandTailArray);
    restoreTransitions(record, 0);
    for (const Clip& clip : record.ownLookArray)
        if (clip->showsThemeFilter()) clip->removeThemeFilter();
    for (const Clip& made : Clips(transitionArray)) {
        const auto stored = std::ranges::find_if(record.transitionArray, [&](const Clip& clip) {
            return clip->clipTransitionIndex == made->clipTransitionIndex;
        });
        if (stored == record.transitionArray.end())
            removeTransitionClip(made);
        else if (made->mbCreateByTheme && (*stored)->transitionDuration)
            adjustTransitionDuration(*(*stored)->transitionDuration, made);
    }
    std::ranges::stable_sort(transitionArray, {}, [&](const Clip& made) {
        return std::ranges::find(record.transitionArray, made->clipTransitionIndex,
                                 &JqPlayerClip::clipTransitionIndex);
    });
    const size_t count = std::min(themeHTTextArray.size(), record.themeHTTextArray.size());
    for (size_t i = 0; i < count; ++i) {
        const JqPlayerClip& stored = *record.themeHTTextArray[i];
        JqPlayerClip& made = *themeHTTextArray[i];
        if (stored.mediaType != made.mediaType) continue;
        made.setClipInTrackIn(stored.clipInTrackIn());
        made.setClipInTrackOut(stored.clipInTrackOut());
        if (made.mediaType != JqMediaType::kFxSubtitle) continue;
        made.setClipText(stored.clipText());
        ThemeBuilder::keepLook(stored, made);
    }
}
