#pragma once

#include <vector>

#include "kestrom/app/UxVideoTransformEffect.h"

// A picture over the film. It may enter, stay and leave with an animation.
class KESTROM_API UxVideoSticker : public UxVideoTransformEffect {
public:
    using UxVideoTransformEffect::UxVideoTransformEffect;

    // Slot 0 is for entering, 1 for staying, 2 for leaving. An animation runs so many times within
    // its microseconds; staying fills the time between the other two. The ids, 0 being none:
    //   entering: 1 fade, 2 grow, 3 shrink into place, 4 to 7 from the left, right, bottom, top
    //   staying: 15 rise, 16 and 22 sway from the top or bottom, 17 blink, 18 and 19 turn left or
    //            right, 20 and 21 turn around the upright or level axis
    //   leaving: 8 fade, 9 grow, 10 shrink, 11 to 14 to the left, right, top, bottom
    void setAnimateInfo(int slot, int id, int64_t duration, float loop);
};

// How a text looks. Sizes are pixels.
class KESTROM_API OrielTextAttributeConfiger : public UxEffect {
public:
    using UxEffect::UxEffect;

    // The user's language, such as "en-US", where the device doesn't say. It decides between fonts.
    static void setLangCode(const std::string& code);

    void setText(const std::string& text) { setStringVal("text", text); }
    void setTextFontName(const std::string& name) { setStringVal("fontname", name); }
    // A font file, which comes before the name.
    void setTextFontPath(const std::string& path) { setStringVal("fontpath", path); }
    // What the pixels of shadow and kerning are measured against. A caption's own height is set on
    // its handle.
    // The title of a template of engine 3 has this height, from 68, in pixels of the template.
    void setTextFontSize(float size) { setFloatVal("fontsize", size); }
    void setTextBold(bool on) { setIntVal("bold", on); }
    void setTextItalic(bool on) { setIntVal("italic", on); }
    void setTextKern(float pixels) { setFloatVal("kern", pixels); }
    void setTextAligin(int align) { setIntVal("align", align); }  // 2: center, 3: right, else left
    void setTextColor(const UxVec4& color) { setVec4Val("tcolor", color); }

    void setTextStrokeWidth(float percent) { setFloatVal("strokewidth", percent); }
    void setTextStrokeColor(const UxVec4& color) { setVec4Val("strokecolor", color); }
    void setTextShadowBlurRaduis(float radius) { setFloatVal("shadowraduis", radius); }
    void setTextShadowOffset(const UxVec2& offset) { setVec2Val("shadowoffset", offset); }
    void setTextShadowColor(const UxVec4& color) { setVec4Val("shadowcolor", color); }

    // Colours from left to right, each at a place from 0 to 1 or, without places, evenly spread; of
    // the outline or else of the letters. No colours bring the single one back.
    void setTextGradientColor(bool stroke, const std::vector<UxVec4>& colors,
                              const std::vector<float>& locations);
};

// A caption. Sizes are measured in heights of the frame.
class KESTROM_API UxSubtitleSticker : public UxVideoSticker {
public:
    using UxVideoSticker::UxVideoSticker;

    std::shared_ptr<OrielTextAttributeConfiger> getTextAttributeConfiger();
    void setTextNormLineHeight(float height) { setFloatVal("lineHeight", height); }
    void setAutoWarp(bool on) { setIntVal("autowrap", on); }  // breaks lines at the frame's edge

    // Width and height: of the text as it is, and of the picture that was last drawn of it.
    UxVec2 getTextNormSize() const;
    UxVec2 getTextCurrentCacheNormSize() const;

private:
    std::shared_ptr<OrielTextAttributeConfiger> configer_;
};

// A caption that crosses the frame.
class KESTROM_API UxDynSubtitleSticker : public UxSubtitleSticker {
public:
    using UxSubtitleSticker::UxSubtitleSticker;

    void setMoveDir(int dir) { setIntVal("movedir", dir); }  // 0: left, 1: right, 2: up, 3: down
    int getMoveDir() const { return int(getIntVal("movedir")); }
    void setLoop(bool on) { setIntVal("moveloop", on); }
    bool isLoop() const { return getIntVal("moveloop") != 0; }
    void setMoveSpeed(float v) { setFloatVal("movespeed", v); }  // frame widths or heights a second
    float getMoveSpeed() const { return float(getFloatVal("movespeed")); }
};

// A bar that shows how far the film has come, in labelled segments. Times are microseconds on the
// timeline. Sizes are shares: the effect's height and vertical padding of the frame, all others of
// the effect.
class KESTROM_API UxVideoSegProgSticker : public UxVideoEffect {
public:
    using UxVideoEffect::UxVideoEffect;

    // An index without a segment changes nothing and answers with nothing.
    void addSegment(const std::string& label, int64_t start, int64_t end);
    void updateSegmentLabel(int index, const std::string& label);
    void updateSegmentTime(int index, int64_t start, int64_t end);
    void removeSegment(int index);
    void clearSegments();
    int getSegmentCount() const;
    std::string getSegmentLabel(int index) const;
    int64_t getSegmentTime(int index, bool start) const;

    void setStyle(int64_t style) { setIntVal("style", style); }  // 0: bars, 1: one bar with marks
    void setEffectHeight(float v) { setFloatVal("effectHeight", v); }
    void setEffectPaddingX(float v) { setFloatVal("segPaddingX", v); }
    void setEffectPaddingY(float v) { setFloatVal("effectPaddingY", v); }
    void setSegmentGap(float v) { setFloatVal("segGap", v); }
    void setBarHeight(float v) { setFloatVal("barHeight", v); }
    void setBarYOffset(float v) { setFloatVal("barYOffset", v); }
    void setBarCornerRadius(float v) { setFloatVal("barCornerRadius", v); }
    void setBarFillColor(const UxVec4& color) { setVec4Val("barFillColor", color); }
    void setBarBgColor(const UxVec4& color) { setVec4Val("barBgColor", color); }
    void setBarGapColor(const UxVec4& color) { setVec4Val("barGapColor", color); }
    void setTextHeight(float v) { setFloatVal("textHeight", v); }
    void setTextLineHeight(float v) { setFloatVal("textLineHeight", v); }
    void setTextYOffset(float v) { setFloatVal("textYOffset", v); }
    void setTextColor(const UxVec4& color) { setVec4Val("textColor", color); }
    void setFontName(const std::string& name) { setStringVal("fontName", name); }
    void setFontPath(const std::string& path) { setStringVal("fontPath", path); }
};
