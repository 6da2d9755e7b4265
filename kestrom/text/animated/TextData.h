#pragma once

#include <Eigen/Core>
#include <algorithm>
#include <optional>
#include <string>
#include <vector>

namespace duzevuzuve {

// What a template of an animated text says, and the files that can replace its movement or its
// effects. Times are milliseconds since the text's start, lengths pixels of the template's canvas.

struct TimedValue {
    int time = 0;
    float value1 = 0, value2 = 0, value3 = 0;
};
using TimedValues = std::vector<TimedValue>;  // in order of time

// Values change evenly from one key to the next, and stand before the first and after the last.
// Without any key all of them are the fallback.
TimedValue getTimedValueInOrderList(const TimedValues& list, int time, float fallback);

// The time in which any values change.
struct KeyedTime {
    int first = 0, last = 0;

    void add(const TimedValues& keys);
    void add(const KeyedTime& other) {
        first = std::min(first, other.first);
        last = std::max(last, other.last);
    }
    // Another time at which everything is as it is at that one.
    int reduce(int time) const { return std::clamp(time, first, last); }
};

struct TextAttr {
    std::string text;
    std::string fontPath;  // empty: the machine's font
    std::string fontName;  // for hosts; nothing is drawn in it
    int fontSize = 0;
    bool bold = false;
    bool lean = false;
    int justification = 0;  // 1 left, 3 right, else centred
    int orientation = 0;    // 1 vertical
    float charSpacing = 0;  // in thousandths of the font size
    float horizonScale = 0, verticalScale = 0;
    float basicOffset = 0;  // upwards, at the font size

    bool applyFill = true;  // only the outline is seen without it
    Eigen::Vector4f fillColor{0, 0, 0, 1};
    Eigen::Vector4f strokeColor{0, 0, 0, 1};
    int strokeWidth = 0;
};

// Moves a part of the letters. What isn't said of a letter in it is 0, its size and opacity 1%.
struct AnimationUtilities {
    // Where the part begins and ends, and how far it is shifted, in percent of the text.
    TimedValues startPoints, endPoints, offset;
    TimedValues randomSeed;  // of the order that letters follow; only that of the first one counts

    TimedValues position;     // to the right and down
    TimedValues zoom;         // percent
    TimedValues rotation;     // degrees
    TimedValues opacity;      // percent
    TimedValues charSpacing;  // after the letter
};

struct UniformData {
    std::string name;
    std::string type;  // float, vec2, vec3, vec4 or sample2D
    std::string path;  // of a picture; empty for none
    TimedValues value;
};

struct EffectData {
    std::string name;
    std::string shaderPath;
    std::vector<UniformData> uniforms;

    // These names stand for outlines and shadows, and for boxes behind the text. All other effects
    // are programs that draw the letters one by one.
    bool isLayer() const { return name == "TextArt" || name == "TextBlur"; }
    bool isBackground() const { return name == "TextCanvas"; }
    bool isShader() const { return !isLayer() && !isBackground(); }
};

struct TextEffects {
    std::vector<EffectData> effects;
    std::optional<Eigen::Vector4f> solid;  // the colour of the letters
    KeyedTime keyed;
};

struct TextAnimation {
    std::vector<AnimationUtilities> units;
    KeyedTime keyed;
};

struct TextData {
    int compositeWidth = 0, compositeHeight = 0;  // the canvas
    int frameWidth = 0, frameHeight = 0;          // the box that the text has to fit into
    int offsetHorizon = 0, offsetVertical = 0;    // from the canvas's centre to the box's
    int effectWidth = 0, effectHeight = 0;        // the cell that each letter is drawn in
    std::optional<TextAttr> attr;
    TextAnimation animation;
    TextEffects effects;
};

// Nothing for a file that can't be read. A part of the wrong kind is left out, as are names that
// lead out of the file's folder; the log says so.
std::optional<TextData> loadTextTemplate(const std::string& path);
std::optional<TextEffects> loadTextEffects(const std::string& path);

}  // namespace duzevuzuve
