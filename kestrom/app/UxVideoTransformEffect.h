#pragma once

#include "kestrom/app/UxEffect.h"

// An effect that is placed on the canvas. The canvas reaches from -1 to 1, x to the right and y up.
// Times are microseconds from the effect's start; values between key frames are interpolated.
class KESTROM_API UxVideoTransformEffect : public UxVideoEffect {
public:
    using UxVideoEffect::UxVideoEffect;

    void setPosition(const UxVec3& v) { setVec3Val("position", v); }
    void setPositionAtTime(const UxVec3& v, int64_t time) { setVec3ValAtTime("position", v, time); }
    void removeAllPosition() { removeAllKeyframe("position"); }
    UxVec3 getPosition() const { return getVec3Val("position"); }
    UxVec3 getTimePosition(int64_t time) const;

    void setScale(const UxVec2& v) { setVec2Val("scale", v); }
    void setScaleAtTime(const UxVec2& v, int64_t time) { setVec2ValAtTime("scale", v, time); }
    void removeAllScale() { removeAllKeyframe("scale"); }
    UxVec2 getScale() const { return getVec2Val("scale"); }
    UxVec2 getTimeScale(int64_t time) const;

    // Clockwise, or about any axis: the degrees, then the axis.
    void setRotateDegree(float degrees) { setAngleAixes({degrees, 0, 0, -1}); }
    void setRotateDegreeAtTime(float degrees, int64_t time) {
        setAngleAixesAtTime({degrees, 0, 0, -1}, time);
    }
    void setAngleAixes(const UxVec4& v) { setVec4Val("rotate", v); }
    void setAngleAixesAtTime(const UxVec4& v, int64_t time) { setVec4ValAtTime("rotate", v, time); }
    void removeAllRotation() { removeAllKeyframe("rotate"); }
    float getRotateDegree() const { return getVec4Val("rotate").x; }
    double getTimeRotate(int64_t time) const;  // degrees

    void setAlpha(float v) { setFloatVal("alpha", v); }
    void setAlphaAtTime(float v, int64_t time) { setFloatValAtTime("alpha", v, time); }
    void removeAllAlpha() { removeAllKeyframe("alpha"); }
    float getAlpha() const { return float(getFloatVal("alpha")); }

    void setVMirror(bool on) { setIntVal("vmirror", on); }
    void setHMirror(bool on) { setIntVal("hmirror", on); }
    bool getVMirror() const { return getIntVal("vmirror") != 0; }
    bool getHMirror() const { return getIntVal("hmirror") != 0; }
};

// What lays a clip onto the canvas: its crop, its place, and what fills the rest.
class KESTROM_API UxVideoNormEffect : public UxVideoTransformEffect {
public:
    using UxVideoTransformEffect::UxVideoTransformEffect;

    // What fills the rest of the canvas: 0 the clip itself, blurred; 1 the color; 2 the image; 3
    // the image, blurred. The color and the image do nothing in another mode.
    void setBackGroundMode(int mode) { setIntVal("bgmode", mode); }
    int getBackGroundMode() const { return int(getIntVal("bgmode")); }
    void setBackGroundColor(const UxVec4& color) { setVec4Val("bgcolor", color); }
    UxVec4 getBackGroundColor() const { return getVec4Val("bgcolor"); }
    void setBackGroundImage(const std::string& path) { setStringVal("bgpic", path); }
    std::string getBackGroundImage() const { return getStringVal("bgpic"); }
    // 0, as at first, to 5: only from 1 on is anything blurred.
    void setBackGroundBlurLevel(int level) { setIntVal("bgblurlevel", level); }
    int getBackGroundBlurLevel() const { return int(getIntVal("bgblurlevel")); }
    void setAlwaysDrawBG(bool on) { setIntVal("alwaysbg", on); }
    // How high a floating clip is at scale 1, as a part of the film's height: 0.1 at first.
    void setVideoCanvasHeightRatio(float ratio) { setFloatVal("vchratio", ratio); }
    float getVideoCanvasHeightRatio() const { return float(getFloatVal("vchratio")); }
    // The part of the picture that is seen: left, top, width and height from 0 to 1.
    void setCutRect(const UxVec4& rect) { setVec4Val("cutrect", rect); }
    void setCutRotateXYZ(const UxVec3& degrees) { setVec3Val("cutrot", degrees); }
    // How a floating clip mixes with what lies under it: 0 covers, 1 multiply, 2 soft light,
    // 3 overlay, 4 hard light, 5 screen, 6 darken, 7 lighten, 8 colour dodge, 9 colour burn,
    // 10 linear burn.
    void setBlendMode(int mode) { setIntVal("blendmode", mode); }
};

// Covers a logo with what surrounds it. The transform places the covered rectangle.
class KESTROM_API UxWaterMarkRemoveEffect : public UxVideoTransformEffect {
public:
    using UxVideoTransformEffect::UxVideoTransformEffect;
};
