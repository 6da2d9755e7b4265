#pragma once

#include <algorithm>

#include "kestrom/app/UxEffect.h"

// The colours of a clip. Values lie between -0.5 and 0.5, sharpness between 0 and 1; 0 changes
// nothing. Times are microseconds from the effect's start.
class KESTROM_API UxVideoAdjustEffect : public UxVideoEffect {
public:
    using UxVideoEffect::UxVideoEffect;

    void setContrast(double v) { setContrastAtTime(float(v), -1); }
    void setLuminance(double v) { setLuminanceAtTime(float(v), -1); }
    void setSaturation(double v) { setSaturationAtTime(float(v), -1); }
    void setSharpness(double v) { setSharpnessAtTime(float(v), -1); }
    void setHue(double v) { setHueAtTime(float(v), -1); }
    void setTemperature(double v) { setTemperatureAtTime(float(v), -1); }
    void setHighlight(double v) { setHighlightAtTime(float(v), -1); }
    void setShadows(double v) { setShadowsAtTime(float(v), -1); }
    void setVignette(double v) { setVignetteAtTime(float(v), -1); }

    // A key frame, or the base value where the time is negative.
    void setContrastAtTime(float v, int64_t time) { setFloatValAtTime("contrast", v, time); }
    void setLuminanceAtTime(float v, int64_t time) { setFloatValAtTime("luminance", v, time); }
    void setSaturationAtTime(float v, int64_t time) { setFloatValAtTime("saturation", v, time); }
    void setSharpnessAtTime(float v, int64_t time) { setFloatValAtTime("sharpness", v, time); }
    void setHueAtTime(float v, int64_t time) { setFloatValAtTime("hue", v, time); }
    void setTemperatureAtTime(float v, int64_t time) { setFloatValAtTime("temperature", v, time); }
    void setHighlightAtTime(float v, int64_t time) { setFloatValAtTime("highlight", v, time); }
    void setShadowsAtTime(float v, int64_t time) { setFloatValAtTime("shadows", v, time); }
    void setVignetteAtTime(float v, int64_t time) { setFloatValAtTime("vignette", v, time); }

    void removeAllContrast() { removeAllKeyframe("contrast"); }
    void removeAllLuminance() { removeAllKeyframe("luminance"); }
    void removeAllSaturation() { removeAllKeyframe("saturation"); }
    void removeAllSharpness() { removeAllKeyframe("sharpness"); }
    void removeAllHue() { removeAllKeyframe("hue"); }
    void removeAllTemperature() { removeAllKeyframe("temperature"); }
    void removeAllHighlight() { removeAllKeyframe("highlight"); }
    void removeAllShadows() { removeAllKeyframe("shadows"); }
    void removeAllVignette() { removeAllKeyframe("vignette"); }
};

// Saturation, brightness and hue of eight ranges of colours, each by its channel 0 to 7.
class KESTROM_API UxVideoColorAdjustEffect : public UxVideoEffect {
public:
    using UxVideoEffect::UxVideoEffect;

    void setSaturation(int64_t channel, double v) { setSaturationAtTime(channel, float(v), -1); }
    void setBrightness(int64_t channel, double v) { setBrightnessAtTime(channel, float(v), -1); }
    void setHueShift(int64_t channel, double v) { setHueShiftAtTime(channel, float(v), -1); }

    void setSaturationAtTime(int64_t channel, float v, int64_t time) {
        setFloatValAtTime(key("sat", channel), v, time);
    }
    void setBrightnessAtTime(int64_t channel, float v, int64_t time) {
        setFloatValAtTime(key("bri", channel), v, time);
    }
    void setHueShiftAtTime(int64_t channel, float v, int64_t time) {
        setFloatValAtTime(key("hue", channel), v, time);
    }

    void removeAllSaturation(int64_t channel) { removeAllKeyframe(key("sat", channel)); }
    void removeAllBrightness(int64_t channel) { removeAllKeyframe(key("bri", channel)); }
    void removeAllHueShift(int64_t channel) { removeAllKeyframe(key("hue", channel)); }

private:
    static std::string key(const char* name, int64_t channel) {
        return name + std::to_string(std::clamp<int64_t>(channel, 0, 7));
    }
};

// Improves the picture by itself; the proportion from 0 to 1 says how much.
class KESTROM_API UxVideoEnhanceEffect : public UxVideoEffect {
public:
    using UxVideoEffect::UxVideoEffect;

    void setFilterProportion(double v) { setFloatVal("filterprop", v); }
};

// A slow camera move over the picture. The zoom's end is kept as the change from its start, so set
// the start first.
class KESTROM_API UxVideoMoveZoomEffect : public UxVideoEffect {
public:
    using UxVideoEffect::UxVideoEffect;

    void setStartPosition(const UxVec2& position) { setVec2Val("sposition", position); }
    void setMoveDelta(const UxVec2& delta) { setVec2Val("movedelta", delta); }
    void setStartZoom(double zoom) { setFloatVal("szoom", zoom); }
    void setZoomDelta(double delta) { setFloatVal("zoomdelta", delta); }
    void setEndZoom(double zoom) { setZoomDelta(zoom - getFloatVal("szoom")); }
    void setZoom(double start, double end) {
        setStartZoom(start);
        setZoomDelta(end - start);
    }
};

// The volume over time, 1 being the sound as it is.
class KESTROM_API UxAudioVolumeEffect : public UxAudioEffect {
public:
    using UxAudioEffect::UxAudioEffect;

    void setVolumeAtTime(float v, int64_t time) { setFloatValAtTime("volume", v, time); }
    void removeAllVolume() { removeAllKeyframe("volume"); }
};
