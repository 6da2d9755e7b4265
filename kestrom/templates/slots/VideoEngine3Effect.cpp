#include "kestrom/templates/slots/VideoEngine3Effect.h"

#include <algorithm>

namespace Engine3 {
namespace {

// The same property with each value changed.
template <class T, class Change>
PropValue changed(const PropValue& value, Change change) {
    PropValue result(change(value.get<T>(-1)), -1);
    for (const auto& [t, v] : value.keyFrames()) result.set(change(v.template get<T>()), t);
    return result;
}

}  // namespace

void VideoEngine3Effect::onConfigSet(const TemplateFile& file) {
    setIntVal("jsondur", file.duration);
    setVec2Val("jsonaspect", {file.getAspect(), 1});
    setVideoFxFile(file.scenePath, false);

    music_ = nullptr;
    const auto host = getHost();
    if (!host || file.music.path.empty()) return;
    music_ = host->addMusic(file.music.path, file.music.trim, file.music.loop, getOwner());
    onSettingChanged(kRangeChanged | kEnableChanged);
}

void VideoEngine3Effect::onSettingChanged(int flags) {
    if (!music_) return;
    if (flags & kRangeChanged) music_->setRange(getCustomRange());
    if (flags & kEnableChanged) music_->setMuted(!isEnabled());
}

VideoEngine3Filter::VideoEngine3Filter(std::weak_ptr<EffectHost> host)
    : VideoEngine3Effect(std::move(host), "engine3filter", kEngineFilter) {
    desc.addProp("filtertype", 0, 0, 10);
    desc.addProp("power", 1.0, 0.0, 1.0);
}

void VideoEngine3Filter::onConfigSet(const TemplateFile& file) {
    constexpr int kStillMoment = 5;
    VideoEngine3Effect::onConfigSet(file);
    setIntVal("filtertype", file.fxType == kStillMoment ? 0 : 1);
}

bool VideoEngine3Filter::onCheckProp(const std::string& name, const PropValue& value) {
    if (name == "power") {
        power_ = value.getFloatValue(-1);
    } else if (name == "filtertype") {
        type_ = value.getIntValue(-1);
        jsonPlayMode_ = type_ ? kPlayLooped : kPlayStretched;
    } else {
        return VideoEngine3Effect::onCheckProp(name, value);
    }
    return true;
}

int64_t VideoEngine3Filter::getDesignTime(int64_t t, int64_t duration) const {
    if (type_) return VideoEngine3Effect::getDesignTime(t, duration);
    return int64_t(std::clamp(power_, 0.0, 0.999) * double(jsonDuration_));
}

VideoEngine3Sticker::VideoEngine3Sticker(std::weak_ptr<EffectHost> host, const char* type)
    : VideoEngine3Effect(std::move(host), type, kEngineSticker) {
    transformer_.setTranslateScale(1);
}

bool VideoEngine3Sticker::isLocalEffect() const {
    return fxType_ == 3 || fxType_ == 12;
}

void VideoEngine3Sticker::onConfigSet(const TemplateFile& file) {
    fxType_ = file.fxType;
    VideoEngine3Effect::onConfigSet(file);
    setFloatVal("jsonscale", file.frameScale);
    setIntVal("jsonplaymode", kPlayLooped);
    setInOutPoint(0, file.duration, true);
}

bool VideoEngine3Sticker::onCheckProp(const std::string& name, const PropValue& value) {
    if (name == "jsondur") return VideoEngine3Effect::onCheckProp(name, value);
    if (!isLocalEffect()) {
        // Of a template that fills the canvas nothing else can be set.
        for (const EffectPropDesc& prop : desc.props) {
            if (prop.name == name)
                return VideoEngine3Effect::onCheckProp(name, PropValue(prop.defValue, -1));
        }
        return true;
    }
    // These scenes are made with y downwards.
    if (name == "position") {
        return VideoEngine3Effect::onCheckProp(name, changed<Eigen::Vector3f>(value, [](auto v) {
                                                   return Eigen::Vector3f(v.x(), -v.y(), v.z());
                                               }));
    }
    if (name == "rotate") {
        return VideoEngine3Effect::onCheckProp(name, changed<Eigen::Vector4f>(value, [](auto v) {
                                                   return Eigen::Vector4f(-v[0], v[1], v[2], v[3]);
                                               }));
    }
    return VideoEngine3Effect::onCheckProp(name, value);
}

}  // namespace Engine3
