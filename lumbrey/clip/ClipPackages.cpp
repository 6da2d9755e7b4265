// Effects, mosaics, text templates and transitions from packages: folders with a description and a
// scene file for each shape of film.
#include <array>

#include "kestrom/app/UxEngineEffects.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/clip/JqPlayerClip.h"
#include "lumbrey/materials/InnerPath.h"
#include "lumbrey/records/Times.h"

using namespace lumbrey;
using Kind = JqMediaType;

namespace {

const char* const kDefaultScene = "/1.videofx";

}  // namespace

void JqPlayerClip::configJsonModelWithDir(const std::string& path) {
    const std::string inner = transPathFix(path);
    const std::string& folder = inner.empty() ? path : inner;
    const std::string json = readDescription(folder);
    checkBestVideofxFilePath(folder);
    if (json.empty()) {
        setClipFilePath(folder);
        return;
    }
    themeModel = fromJson<JqMediaMdoel>(json);
    const bool isSecond = themeModel && themeModel->EngineType;
    themeEngineType = hasSlots(json) ? 3 : isSecond ? 2 : 1;
    setClipFilePath(themeEngineType == 1 ? folder : folder + kDefaultScene);
}

void JqPlayerClip::initFXJsonWithFolderPath(const std::string& folder) {
    setClipFilePath(folder);
    checkBestVideofxFilePath(folder);
    if (isTemplateText())
        readTextPackage(folder);
    else if (mediaType == Kind::kFx || mediaType == Kind::kMosaic)
        fileExists(folder + "/sound.json") ? readFxPackage(folder) : readFxTemplate(folder);
}

void JqPlayerClip::readTextPackage(const std::string& folder) {
    const std::string json = readDescription(folder);
    themeEngineType = fileExists(folder + kDefaultScene) ? 3 : 1;
    if (themeEngineType == 1) {
        subtitleData = fromJson<JqFxEffectSubtitleParserData>(json);
        return;
    }
    const auto model = fromJson<JqMediaMdoel>(json);
    if (!model) return;
    subtitleData = std::make_shared<JqFxEffectSubtitleParserData>();
    subtitleData->scale = float(model->frameScale);
    subtitleData->width = 1;
    subtitleData->height = float(model->frameAspect);
    subtitleData->gravity = 5;
    subtitleData->duration = wholeMilliseconds(model->duration);
}

void JqPlayerClip::readFxPackage(const std::string& folder) {
    const std::string json = readDescription(folder, "sound.json");
    themeEngineType = fileExists(folder + kDefaultScene) ? 2 : 1;
    fxData = nullptr;
    fxLocalData = fromJson<JqFxEffecLocalParserData>(json);
    if (!fxLocalData) return;
    fxSoundData = fxLocalData->sounds.empty() ? nullptr : fxLocalData->sounds.front();
    if (fxLocalData->type != 1) return;
    fxData = fromJson<JqFxEffectParserData>(json);  // covers the film: it has no place of its own
    fxLocalData = nullptr;
}

void JqPlayerClip::readFxTemplate(const std::string& folder) {
    themeEngineType = 3;
    themeModel = fromJson<JqMediaMdoel>(readDescription(folder));
    if (!themeModel) return;
    fxSoundData = std::make_shared<JqFxEffectDataSound>();
    fxSoundData->volume = 1;
    if (const auto& music = themeModel->music) {
        fxSoundData->start_time = wholeMilliseconds(music->trimStartTime.value_or(0));
        fxSoundData->end_time = wholeMilliseconds(music->trimEndTime.value_or(0));
        fxSoundData->file = music->path;
        fxSoundData->mode = wholeMilliseconds(music->musicType.value_or(0));
    }
    fxData = std::make_shared<JqFxEffectParserData>();
    fxData->duration = wholeMilliseconds(themeModel->duration);
}

std::string JqPlayerClip::checkBestVideofxFilePath(const std::string& path) {
    const std::string inner = transPathFix(path);
    const std::string& folder = inner.empty() ? path : inner;
    if (hasLinkOut(folder)) return webpPath = "";
    std::string scene =
        folder + "/" + getScaleFilesWith(int(canvasSize.width), int(canvasSize.height));
    if (!fileExists(scene)) scene = folder + kDefaultScene;
    webpPath = scene.substr(0, scene.rfind('.')) + ".webp";
    return scene;
}

std::string JqPlayerClip::getScaleFilesWith(int width, int height) {
    struct Shape {
        int least, most;  // width in percents of the height
        const char* scene;
    };
    constexpr std::array<Shape, 4> kShapes = {{{54, 58, "4.videofx"},      // 9:16
                                               {73, 77, "5.videofx"},      // 3:4
                                               {131, 135, "3.videofx"},    // 4:3
                                               {177, 181, "2.videofx"}}};  // 16:9
    const int shape = height > 0 ? int(100.0 * width / height) : 0;
    for (const Shape& known : kShapes)
        if (shape >= known.least && shape <= known.most) return known.scene;
    return "1.videofx";
}

std::string JqPlayerClip::transPathFix(const std::string& path) {
    const size_t suffix = path.find(".videofx");
    if (suffix == path.npos || suffix < 2) return {};
    const std::string folder = path.substr(0, suffix - 2);  // without "/1"
    return fileExists(folder) ? folder : "";
}

void JqPlayerClip::fxAdjustParamWithParamModel(const JqFxAdjustModel& parameter) {
    if (parameter.isVolume)
        setVolume(parameter.adjustValue);
    else
        orNone(fxClip).setUserParams(parameter.index, float(parameter.adjustValue));
}

void JqPlayerClip::fxAdjustRestParam() {
    orNone(fxClip).resetParams();
    for (const auto& parameter : paramAdjustArray)
        if (!parameter->isVolume) parameter->adjustValue = 0;
}
