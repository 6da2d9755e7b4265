// The colours of a clip, and the look over it.
#include <cstdint>
#include <filesystem>

#include "kestrom/app/OrielClip.h"
#include "kestrom/app/UxEffectManagers.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/clip/JqPlayerClip.h"

using namespace lumbrey;
using Kind = JqMediaType;

void JqPlayerClip::setContrast(double value) {
    contrast = value;
    orNone(adjustEffect_).setContrast(value);
}
void JqPlayerClip::setLuminance(double value) {
    luminance = value;
    orNone(adjustEffect_).setLuminance(value);
}
void JqPlayerClip::setSaturation(double value) {
    saturation = value;
    orNone(adjustEffect_).setSaturation(value);
}
void JqPlayerClip::setSharpness(double value) {
    sharpness = value;
    orNone(adjustEffect_).setSharpness(value);
}
void JqPlayerClip::setHue(double value) {
    hue = value;
    orNone(adjustEffect_).setHue(value);
}
void JqPlayerClip::setTemperature(double value) {
    temperature = value;
    orNone(adjustEffect_).setTemperature(value);
}
void JqPlayerClip::setHighlight(double value) {
    highlight = value;
    orNone(adjustEffect_).setHighlight(value);
}
void JqPlayerClip::setShadows(double value) {
    shadows = value;
    orNone(adjustEffect_).setShadows(value);
}
void JqPlayerClip::setVignette(double value) {
    vignette = value;
    orNone(adjustEffect_).setVignette(value);
}

void JqPlayerClip::applyColors() {
    apply({"contrast", "luminance", "saturation", "sharpness", "hue", "temperature", "highlight",
           "shadows", "vignette"});
}

namespace {

// Where a look comes from. The numbers are those of the template engines.
enum { kBuiltIn, kFilterFile, kSceneFile, kTemplate };

struct Look {
    int engine;
    std::string path;
};

// In a folder, a filter file or the pictures of a scene decide, whatever else is there.
Look lookInFolder(const std::string& folder, int before) {
    Look look{before, folder};
    std::error_code unreadable;
    for (const auto& entry : std::filesystem::directory_iterator(folder, unreadable)) {
        const std::string name = entry.path().filename();
        if (name.ends_with("KzFilter")) return {kFilterFile, entry.path()};
        if (name.ends_with("sharedimages")) return {kSceneFile, folder + "/1.videofx"};
        if (name.ends_with("effect")) look.engine = kTemplate;
    }
    return look;
}

Look lookAt(const std::string& path, int before) {
    if (std::filesystem::is_directory(path)) return lookInFolder(path, before);
    if (path.ends_with("KzFilter")) return {kFilterFile, path};
    if (path.ends_with("videofx")) return {kSceneFile, path};
    return {before, path};
}

}  // namespace

void JqPlayerClip::addClipFilterWithName(const std::string& name) {
    Look look{kBuiltIn, name};
    if (name.find('/') != name.npos) {
        const std::string path = relativeSandboxDocPath(name);
        if (!fileExists(path)) return;
        look = lookAt(path, filterEngineType);
    }
    filterEngineType = look.engine;
    filterPath = look.path;
    filterFullPath = look.engine == kSceneFile ? checkBestVideofxFilePath(look.path) : look.path;

    const auto effects = orNone(videoClip()).getVideoEffectMgr();
    if (!effects) return;
    constexpr int kQueue = 2;
    if (look.engine == kBuiltIn || orNone(filter_).getEngineType() != look.engine) {
        removeThemeFilter();
        filter_ = look.engine == kBuiltIn ? effects->addBuiltInEffect(kQueue, name)
                                          : effects->addEngineFilter(kQueue, look.engine);
        setFilterPower(1);  // a new look is seen in full
    }
    UxEngineFilter& filter = orNone(filter_);
    if (look.engine == kFilterFile) filter.setEng1KzFilter(look.path);
    if (look.engine == kSceneFile) filter.setEng23VideoFxFile(look.path);
    if (look.engine == kTemplate) filter.setEng3ConfigPath(look.path + "/config.json");
    if (!keyFrameArray().empty()) applyMovement();
}

void JqPlayerClip::setFilterPower(double power) {
    filterPower = power;
    if (filterEngineType != kBuiltIn) orNone(filter_).setPower(float(power));
}

void JqPlayerClip::removeFilter() {
    removeThemeFilter();
    filterPath.clear();
    filterFullPath.clear();
    setFilterPower(0);
}

void JqPlayerClip::removeThemeFilter() {
    orNone(filter_).removeFromParent();
    filter_ = nullptr;
}

void JqPlayerClip::applyFilter() {
    if (!isOnMainTrack() || filterPath.empty()) return;
    const double power = filterPower();
    addClipFilterWithName(filterPath);
    setFilterPower(power);
}
