// The colours of a clip, and the look over it.
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string_view>

#include "kestrom/app/OrielClip.h"
#include "kestrom/app/UxEffectManagers.h"
#include "lumbrey/clip/DrawingOrder.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/clip/JqPlayerClip.h"

using namespace lumbrey;
using Kind = JqMediaType;

// This setter and those below keep the number on the clip as well, because adjustEffect_ is
// replaced when bindEffects() runs for another engine clip, and binding hands no earlier values
// on.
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
    // With an error code the iterator doesn't throw when it is made: a folder that can't be opened
    // has no entries, and the engine from before stays.
    for (const auto& entry : std::filesystem::directory_iterator(folder, unreadable)) {
        const std::string name = entry.path().filename();
        if (name.ends_with("KzFilter")) return {kFilterFile, entry.path()};
        if (name.ends_with("sharedimages")) return {kSceneFile, folder + "/1.videofx"};
        // Noted without returning, since the order of entries in a folder is unspecified: a filter
        // file that comes after an effect entry must still win. The path stays the folder.
        if (name.ends_with("effect")) look.engine = kTemplate;
    }
    return look;
}

Look lookAt(const std::string& path, int before) {
    std::error_code unreadable;
    if (std::filesystem::is_directory(path, unreadable)) return lookInFolder(path, before);
    if (path.ends_with("KzFilter")) return {kFilterFile, path};
    if (path.ends_with("videofx")) return {kSceneFile, path};
    const std::string_view config = "/config.json";
    // showFilter() appends the file name again, so "/looks/a/config.json" is kept as "/looks/a",
    // the same as when the folder itself was given.
    if (path.ends_with(config)) return {kTemplate, path.substr(0, path.size() - config.size())};
    return {before, path};
}

// Nothing for a path without a file.
std::optional<Look> findLook(const std::string& name, int before) {
    // A name without a slash is taken as built in and isn't looked for on disk.
    if (name.find('/') == name.npos) return Look{kBuiltIn, name};
    const std::string path = JqPlayerClip::relativeSandboxDocPath(name);
    if (!JqPlayerClip::fileExists(path)) return {};
    return lookAt(path, before);
}

}  // namespace

void JqPlayerClip::addClipFilterWithName(const std::string& name) {
    const auto look = findLook(name, filterEngineType);
    if (!look) return;
    filterEngineType = look->engine;
    filterPath = look->path;
    filterFullPath = look->engine == kSceneFile ? checkBestVideofxFilePath(look->path) : look->path;
    // Full strength is for a new effect. Another look on the same engine goes into the effect that
    // is there, and the strength stays. The engine type must be set by now, as setFilterPower()
    // asks for it.
    if (showFilter(look->engine, look->path)) setFilterPower(1);
    // When showFilter() reuses the effect, hideFilter() doesn't run, and the mark of a theme's
    // look would stay on the clip's own.
    showsThemeFilter_ = false;
    if (!keyFrameArray().empty()) applyMovement();
}

void JqPlayerClip::addThemeFilterWithName(const std::string& name) {
    // The path, engine type and strength of the clip's own look are left alone, which lets
    // removeThemeFilter() bring it back through applyFilter().
    const auto look = findLook(name, kBuiltIn);
    if (!look) return;
    hideFilter();  // with the strength that the user gave it
    showFilter(look->engine, look->path);
    showsThemeFilter_ = true;
}

void JqPlayerClip::removeThemeFilter() {
    hideFilter();
    applyFilter();
}

// Whether that made a new effect, which shows the look in full.
bool JqPlayerClip::showFilter(int engine, const std::string& path) {
    const auto effects = orNone(videoClip()).getVideoEffectMgr();
    if (!effects) return false;
    // A built-in look gets its name when the effect is made, so it is made anew each time. Engine
    // filters take their file through a setter and can be reused while the engine is the same.
    const bool isNew = engine == kBuiltIn || orNone(filter_).getEngineType() != engine;
    if (isNew) {
        hideFilter();
        filter_ = engine == kBuiltIn ? effects->addBuiltInEffect(ClipLayer::kLook, path)
                                     : effects->addEngineFilter(ClipLayer::kLook, engine);
    }
    UxEngineFilter& filter = orNone(filter_);
    if (engine == kFilterFile) filter.setEng1KzFilter(path);
    if (engine == kSceneFile) filter.setEng23VideoFxFile(path);
    if (engine == kTemplate) filter.setEng3ConfigPath(path + "/config.json");
    return isNew;
}

void JqPlayerClip::setFilterPower(double power) {
    filterPower = power;
    // For a built-in look the number is stored but not passed on.
    if (filterEngineType != kBuiltIn) orNone(filter_).setPower(float(power));
}

void JqPlayerClip::removeFilter() {
    hideFilter();
    filterPath.clear();
    filterFullPath.clear();
    setFilterPower(0);
}

// The path and the strength stay, so the look can be applied again; removeFilter() clears those
// too.
void JqPlayerClip::hideFilter() {
    orNone(filter_).removeFromParent();
    filter_ = nullptr;
    showsThemeFilter_ = false;
}

void JqPlayerClip::applyFilter() {
    if (!isOnMainTrack() || filterPath.empty()) return;
    // Saved first because a new effect sets the strength to 1: a look at 0.4 would otherwise come
    // back in full.
    const double power = filterPower();
    addClipFilterWithName(filterPath);
    setFilterPower(power);
}
