// Themes that animate the whole film: a folder for each shape of film, with scenes for clips,
// transitions, header, tail and the whole.
#include <algorithm>
#include <cmath>
#include <filesystem>

#include "lumbrey/clip/DrawingOrder.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/session/ThemeBuilder.h"
#include "lumbrey/utils/TextFile.h"

using namespace lumbrey;
using Kind = JqMediaType;

namespace {

// The height over the width of the theme's shape that is nearest to the film's. A theme that names
// none may have it all the same.
float nearestShape(const std::vector<double>& codes, float shape) {
    float nearest = shape;
    float distance = INFINITY;
    for (const double code : codes) {
        const float known = JqPlayerManager::getThemeTypeSize(int(code));
        if (std::abs(known - shape) >= distance) continue;
        nearest = known;
        distance = std::abs(known - shape);
    }
    return nearest;
}

}  // namespace

std::string ThemeBuilder::folderFor(float aspect) const {
    const auto codes = film_.themeModel->supportSizes.value_or(std::vector<double>());
    const float nearest = nearestShape(codes, float(1.0 / aspect));
    return "/" + JqPlayerManager::getScaleFilesWithAspect(nearest) + "/";
}

void ThemeBuilder::forEachClip(
    const std::vector<std::shared_ptr<JqAEThemeStickerMdoel>>& entries,
    const std::function<void(const Scene& scene, const Clip& clip)>& add) const {
    const std::string folder = film_.themePath + folderFor(filmAspect());
    for (size_t i = 0; i < film_.videoArray.size() && !entries.empty(); ++i)
        if (const auto scene = readScene(folder + entries[i % entries.size()]->configPath))
            add(*scene, film_.videoArray[i]);
}

void ThemeBuilder::addClipScenes() {
    const JqMediaMdoel& theme = *film_.themeModel;
    if (theme.filter)
        forEachClip(theme.filter->pathList, [](const Scene& scene, const Clip& clip) {
            clip->addThemeFilterWithName(scene.folder + "/config.json");
        });
    forEachClip(theme.pip, [](const Scene& scene, const Clip& clip) {
        const auto effect = orNone(orNone(clip->videoClip()).getVideoEffectMgr())
                                .addEngineEffect(ClipLayer::kTheme, 3);
        if (!effect) return;
        effect->setClipRangeMode(true);
        effect->setJsonDuration(int64_t(scene.model->duration) * 1000);
        effect->setEng23VideoFxFile(scene.file());
        effect->setEng3Slots(scene.slots);
    });
}

void ThemeBuilder::addScenes() {
    const JqMediaMdoel& theme = *film_.themeModel;
    addClipScenes();
    if (theme.transition)
        forEachClip(theme.transition->pathList, [&](const Scene& scene, const Clip& clip) {
            if (clip == film_.videoArray.back() || hasOwnTransition(clip)) return;
            film_.initTransEngineWithClip(makeTransition(scene.file(), 3, scene.model->duration),
                                          orNone(clip->videoClip()).getIndex(), scene.slots);
        });

    const std::string folder = film_.themePath + folderFor(filmAspect());
    for (const auto* scenes : {&theme.global, &theme.global_sticker})
        if (!scenes->empty())
            if (const auto scene = readScene(folder + scenes->front()->configPath))
                addScene(*scene);
    if (film_.trackHeaderFlag && theme.header)
        addSceneAtEnd(folder + theme.header->configPath, true);
    if (film_.trackTailFlag && theme.tail) addSceneAtEnd(folder + theme.tail->configPath, false);
}

// The theme has the same scenes in each folder. Only what plays them is told: transitions, header
// and tail stay where they are, and as long as the user made them.
//   theme/16-9/join/1.videofx  ->  theme/9-16/join/1.videofx
void ThemeBuilder::exchangeScenes(float aspectBefore) {
    const std::string before = folderFor(aspectBefore), now = folderFor(filmAspect());
    if (now == before) return;
    const JqFilm::Clips ownLooks = film_.findOwnLooks();
    removeClipEffects();
    addClipScenes();
    for (const Clip& clip : ownLooks)
        if (clip->showsThemeFilter()) clip->removeThemeFilter();

    const auto exchange = [&](JqPlayerClip& item) {
        std::string path = item.clipFilePath();
        const size_t place = path.rfind(before);
        if (place != path.npos) path.replace(place, before.size(), now);
        auto scene = readScene(path.substr(0, path.rfind('/')) + "/config.json");
        if (scene) item.setClipFilePath(scene->file());
        return scene;
    };
    for (const Clip& item : film_.transitionArray) {
        if (!item->mbCreateByTheme) continue;
        const auto scene = exchange(*item);
        if (!scene) continue;
        UxEngineTransition& transition = orNone(item->transitionClip);
        transition.setJsonDuration(int64_t(scene->model->duration) * 1000);
        transition.setEng23VideoFxFile(scene->file());
        transition.setEng3Slots(scene->slots);
    }
    for (const Clip& item : film_.themeHTTextArray) {
        const JqPlayerClip::TrackTimes times = item->customTrackTimes();
        if (const auto scene = exchange(*item))
            orNone(item->fxClip).setEng3ConfigPath(scene->folder + "/config.json");
        item->setCustomTrackTimes(times);
    }
}

void ThemeBuilder::addSceneAtEnd(const std::string& description, bool isHeader) {
    const auto scene = readScene(description);
    if (!scene) return;
    const double length = scene->model->duration / 1000.0;
    if (scene->model->userSlotNum == 0)
        addClip(Kind::kImage, defaultPicture(), scene->model->duration, isHeader);
    const Clip clip = addScene(*scene);
    const double end = film_.timelineDuration();
    clip->isThemeHeader = isHeader;
    clip->setClipInTrackIn(isHeader ? 0 : std::max(end - length, 0.0));
    clip->setClipInTrackOut(isHeader ? length : end);
}

std::optional<ThemeBuilder::Scene> ThemeBuilder::readScene(const std::string& description) {
    Scene scene;
    scene.model = fromJson<JqAEMediaMdoel>(readText(description));
    if (!scene.model) return {};
    scene.folder = description.substr(0, description.rfind('/'));
    for (const auto& entry : scene.model->slotList) {
        EESlotSetting slot = makeSlot(*entry);
        slot.layoutmode = entry->layoutmode;
        slot.premultied = entry->premultied;
        slot.keepsize = entry->keepResolution;
        const std::string material = scene.folder + "/" + entry->mediaSource;
        if (!entry->mediaSource.empty() && JqPlayerClip::fileExists(material)) {
            if (entry->type == "buildIn") slot.setMaterialString(material);
            if (entry->type == "text") slot.setTextConfig(material);
        }
        scene.slots.push_back(slot);
    }
    return scene;
}

std::vector<EESlotSetting> ThemeBuilder::readSlots(const std::string& folder) {
    std::filesystem::path described = folder;
    if (!JqPlayerClip::fileExists(folder + "/config.json"))  // but the theme around it says
        described = (described / "").parent_path().parent_path();
    const auto scene = readScene((described / "config.json").string());
    return scene ? scene->slots : std::vector<EESlotSetting>();
}

JqFilm::Clip ThemeBuilder::addScene(const Scene& scene) {
    JqParserDataEffect design;
    design.duration = scene.model->duration;
    return addFxClip(scene.file(), design, scene.model.get());
}
