#pragma once

#include <sstream>

#include "kestrom/app/OrielTrack.h"
#include "kestrom/effects/Effect.h"
#include "lumbrey/session/JqPlayerManager.h"

inline std::ostream& operator<<(std::ostream& out, const UxVec2& v) {
    return out << v.x << ' ' << v.y;
}
inline std::ostream& operator<<(std::ostream& out, const UxVec3& v) {
    return out << v.x << ' ' << v.y << ' ' << v.z;
}
inline std::ostream& operator<<(std::ostream& out, const UxVec4& v) {
    return out << v.x << ' ' << v.y << ' ' << v.z << ' ' << v.w;
}

// What the engine plays of a film's items: their order, speed and sound, and each value and key
// frame of their effects, as "name:value, ...". The session's record has their times already.
class EngineValues {
public:
    explicit EngineValues(const JqPlayerManager& film) {
        for (const auto& items :
             {film.mainTrackVideoArray(), film.allMusicArray(), film.getOldEngineOverlayData(),
              film.fxArray, film.customWarterMarkArray, film.transitionArray,
              film.themeHTTextArray})
            for (const auto& item : items) tell(*item);
    }
    std::string text() const { return text_.str(); }

private:
    void tell(const JqPlayerClip& item) {
        for (const auto& clip : {item.videoClip(), item.overlayVideoClip()}) {
            if (!clip) continue;
            tell("place", clip->getIndex());
            tell(*clip);
            tell(clip->getNormEffect(), clip->getAdjustEffect(), item.blendMaskerEffect,
                 item.mattingEffect);
            const auto effects = clip->getVideoEffectMgr();
            constexpr int kQueues = 10;
            for (int queue = 0; queue < kQueues; ++queue)
                for (int i = 0; i < effects->getEffectCount(queue); ++i)
                    tell(effects->getEffectByIndex(queue, i));
        }
        for (const auto& clip : {item.musicClip, item.audioClip})
            if (clip) tell(*clip);
        tell(item.stickerClip, item.subtitleClip, item.engineSubtitleClip, item.dynSubtitleClip,
             item.mosaicClip, item.fxClip, item.amAdvanceMosAicEffect, item.transitionClip);
    }
    void tell(const OrielClip& clip) {
        tell("end", clip.getTrackOut());
        tell("speed", clip.getSpeed());
        tell("curve", clip.getVariantSpeed());
        tell("volume", clip.getVolume());
        tell("fadeIn", clip.getFadeDur(true));
        tell("fadeOut", clip.getFadeDur(false));
        tell("loop", clip.isLoop());
    }
    template <class... Effect>
    void tell(const std::shared_ptr<Effect>&... effects) {
        (tellEffect(effects.get()), ...);
    }
    void tellEffect(const UxEffect* effect) {
        const auto object = effect ? effect->getNdk().lock() : nullptr;
        if (!object) return;
        tell(effect->getName(), effect->getIndex());
        for (const auto& property : object->getDesc().props) {
            int64_t time = -1;  // the plain value, then the key frames
            for (int64_t last = -2; time > last;
                 last = time, time = effect->findKeyframeTime(property.name, time, 2))
                tellValue(*effect, property.name, property.type, time);
        }
    }
    void tellValue(const UxEffect& effect, const std::string& name, int type, int64_t time) {
        using namespace duzevuzuve;
        const int64_t background = effect.getIntVal("bgmode");
        if (name == "bgcolor" && background != 1) return;  // isn't seen
        if (name == "bgpic" && background < 2) return;
        if (name == "bgblurlevel" && (background == 1 || background == 2)) return;
        if (type == kEpTypeInt) tell(name, effect.getIntValAtTime(name, time));
        if (type == kEpTypeFloat) tell(name, effect.getFloatValAtTime(name, time));
        if (type == kEpTypeVec2) tell(name, effect.getVec2ValAtTime(name, time));
        if (type == kEpTypeVec3) tell(name, effect.getVec3ValAtTime(name, time));
        if (type == kEpTypeVec4) tell(name, effect.getVec4ValAtTime(name, time));
        if (type == kEpTypeString) tell(name, effect.getStringValAtTime(name, time));
    }
    template <class Value>
    void tell(const std::string& name, const Value& value) {
        text_ << name << ':' << value << ", ";
    }

    std::ostringstream text_;
};
