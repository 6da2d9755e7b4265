#pragma once

#include <vector>

#include "kestrom/app/UxStickers.h"
#include "kestrom/app/UxVideoTransition.h"

// What fills one numbered place of a template of engine 3. Times are microseconds of the template.
struct EESlotSetting {
    int num = 0;
    std::string type = "user";  // the user's clip; else "builtin", "solid" or "text"
    std::string material;       // the file of a "builtin" place, the configuration of a "text"
    std::string layoutmode;     // a film with its alpha beside it is "lramp4", below it "tbamp4"
    bool premultied = false;    // its colours are multiplied by its alpha
    bool keepsize = false;      // isn't scaled down to the canvas
    int64_t layerIn = 0;        // where in itself the material starts
    bool swdec = true;
    int swdecthreads = 3;
    int64_t startTime = 0;
    int64_t endTime = INT64_MAX;
    bool loop = false;
    UxVec4 color;  // of a "solid" place

    void setTime(int64_t start, int64_t end) { startTime = start, endTime = end; }
    void setMaterialString(const std::string& file) { material = file, type = "builtin"; }
    void setTextConfig(const std::string& config) { material = config, type = "text"; }
    void setColor(const UxVec4& v) { color = v, type = "solid"; }
    UxVec4 getColor() const { return color; }
    void setUser() { type = "user"; }
    void setDecMode(bool software, int threads) { swdec = software, swdecthreads = threads; }
};

// What effects and transitions of the template engines have in common. Template packages come in
// three generations: a method with "Eng1", "Eng2" or "Eng3" in its name does nothing for the
// others.
template <class Base>
class KESTROM_API UxTemplate : public Base {
public:
    using Base::Base;

    // The design that the package was made with: its length in us, its size as a part of the canvas
    // and its sides, and whether a longer effect stretches it (0), repeats it (1) or outlasts it
    // (2).
    void setJsonDuration(int64_t duration);
    void setJsonScale(float scale) { this->setFloatVal("jsonscale", scale); }
    void setJsonAspect(const UxVec2& sides) { this->setVec2Val("jsonaspect", sides); }
    void setJsonPlayMode(int mode) { this->setIntVal("jsonplaymode", mode); }
    void setEng23DrawBg(bool on) { this->setIntVal("drawbg", on); }

    // A theme's folder, in its form for the timeline's present sides; and the user's own pictures
    // in it.
    void setEng1EffectDir(const std::string& folder);
    void setEng1SlotPicPath1(const std::string& path) { this->setStringVal("slotpic1", path); }
    void setEng1SlotPicPath2(const std::string& path) { this->setStringVal("slotpic2", path); }
    void setEng1SlotPicPath3(const std::string& path) { this->setStringVal("slotpic3", path); }

    // The scene that moves the pictures. Off the main thread it is read at once.
    void setEng23VideoFxFile(const std::string& path);

    // An animation to go with it; no path takes it away. Times are us of the template.
    void setEng2Webp(const std::string& path, bool loop);
    void setEng2JsonCharDuration(int64_t duration);
    void setEng2JsonSceneDuration(int64_t duration);
    void setEng2JsonVideoHeader(bool on) { this->setIntVal("jsonvheader", on); }
    void setEng2JsonEffectRange(int64_t start, int64_t end);

    void setEng3Slots(const std::vector<EESlotSetting>& slots);
    void setEng3SolidSlotColor(int slot, const UxVec4& color);
};

// An effect of a template engine.
class KESTROM_API UxEngineEffect : public UxTemplate<UxVideoTransformEffect> {
public:
    using UxTemplate::UxTemplate;

    void setJsonFrameScale(float scale) { setFloatVal("framescale", scale); }
    void setJsonFrameAspect(float aspect) { setFloatVal("frameaspect", aspect); }
    // The template's time to stand still at while its text is edited; -1: plays on.
    void setJsonEditorTime(int64_t time);
    // Draws a sticker where it is placed, instead of over the whole canvas.
    void setEng1LocalFx(bool on) { setIntVal("localfx", on); }

    // The template's JSON file, and the numbers in it that users may turn.
    void setEng3ConfigPath(const std::string& path);
    bool isEng3HasUserSlots() const;
    int getParamsCount() const;
    std::string getParamsName(const std::string& language, int index) const;
    void setUserParams(int index, float value);
    void resetParams();
};

// A look over the whole picture, built-in or of a template engine.
class KESTROM_API UxEngineFilter : public UxEngineEffect {
public:
    using UxEngineEffect::UxEngineEffect;

    // How much of the look is seen, from 0 to 1. Built-in looks are always seen in full.
    void setPower(float power) { setPowerAtTime(power, -1); }
    void setPowerAtTime(float power, int64_t time) { setFloatValAtTime("power", power, time); }
    void removeAllPower() { removeAllKeyframe("power"); }
    void setEng2FilterType(int type) { setIntVal("filtertype", type); }

    // A filter file. As many as the cache holds are kept for their next use.
    void setEng1KzFilter(const std::string& path);
    static void setEng1FilterCacheSize(int files);
    static void clearEng1FilterCache();
};

class KESTROM_API UxEngineSticker : public UxEngineEffect {
public:
    using UxEngineEffect::UxEngineEffect;
};

// A text that a template moves.
class KESTROM_API UxEngineSubtitleSticker : public UxEngineSticker {
public:
    using UxEngineSticker::UxEngineSticker;

    // Of the first text, where the template has several.
    std::shared_ptr<OrielTextAttributeConfiger> getTextAttributeConfiger();
    void setEng1TextFixAspect(float aspect) { setFloatVal("fixaspect", aspect); }

    // A template of engine 3 brings several texts, each with a look to start from: "def_bold",
    // "def_lean", "def_textsize", "def_alignment", "def_stroke_width" and "def_orientation" are
    // integers (-1 where there is none), "def_color" and "def_stroke_color" colours, "def_text" and
    // "def_fontname" strings.
    void setAETextConfigPath(const std::string& path) { setEng3ConfigPath(path); }
    int getAEDefaultTextInt(const std::string& key, int text) const;
    UxVec4 getAEDefaultTextVec4(const std::string& key, int text) const;
    std::string getAEDefaultTextString(const std::string& key, int text) const;

    // Those of the first text.
    bool getDefaultBold() const { return getAEDefaultTextInt("def_bold", 0) == 1; }
    bool getDefaultItalic() const { return getAEDefaultTextInt("def_lean", 0) == 1; }
    int getDefaultFontsize() const { return getAEDefaultTextInt("def_textsize", 0); }
    int getDefaultAlign() const { return getAEDefaultTextInt("def_alignment", 0); }
    int getDefaultStrokeWidth() const { return getAEDefaultTextInt("def_stroke_width", 0); }
    std::string getDefaultFontName() const { return getAEDefaultTextString("def_fontname", 0); }
    UxVec4 getDefaultTextColor() const { return getAEDefaultTextVec4("def_color", 0); }
    UxVec4 getDefaultStrokeColor() const { return getAEDefaultTextVec4("def_stroke_color", 0); }

private:
    std::shared_ptr<OrielTextAttributeConfiger> configer_;
};

// A transition of a template engine.
class KESTROM_API UxEngineTransition : public UxTemplate<UxVideoTransition> {
public:
    using UxTemplate::UxTemplate;
};
