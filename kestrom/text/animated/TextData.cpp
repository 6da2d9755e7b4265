/*
 * Turns the JSON of a template, or of a file of effects, into plain structs, and finds the values
 * between their keys. A TemplateFile holds the parsed file; its readers go through attempt(),
 * which logs a part of the wrong kind and goes on with the rest. While units and effects are read,
 * the times of their keys are gathered in a KeyedTime, outside of which nothing moves.
 */
#include "kestrom/text/animated/TextData.h"

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/JsonFile.h"
#include "kestrom/core/PathUtils.h"

namespace duzevuzuve {
namespace {

// Pairs of a JSON name and the member that it fills. readUnit() walks both tables twice, to read
// the lists and to gather their times, so a list added here gets both.
constexpr std::pair<const char*, TimedValues AnimationUtilities::*> kSelectorLists[] = {
    {"start_points", &AnimationUtilities::startPoints},
    {"end_points", &AnimationUtilities::endPoints},
    {"offset", &AnimationUtilities::offset},
};
constexpr std::pair<const char*, TimedValues AnimationUtilities::*> kUnitLists[] = {
    {"position", &AnimationUtilities::position},
    {"zoom", &AnimationUtilities::zoom},
    {"rotation", &AnimationUtilities::rotation},
    {"opacity", &AnimationUtilities::opacity},
    {"char_spacing_value", &AnimationUtilities::charSpacing},
};

// These read a missing value as 0, false or empty, and throw for one of the wrong kind.

void convert(const Json::Value& json, bool& value) {
    value = json.asBool();
}
void convert(const Json::Value& json, std::string& value) {
    value = json.asString();
}
void convert(const Json::Value& json, float& value) {
    // Far more than any canvas or film; sums of several still fit an int, and a float holds each.
    constexpr double kMax = 10'000'000;
    value = std::clamp(json.asDouble(), -kMax, kMax);
}
void convert(const Json::Value& json, int& value) {
    // By way of a float, so that the same limits hold for whole numbers. Fractions are cut off:
    // 2.7 becomes 2, and -2.7 becomes -2.
    float number;
    convert(json, number);
    value = number;
}

float toComponent(const Json::Value& json) {
    // From 0 to 255 in the file, from 0 to 1 here: 51 gives 0.2, and 300 gives 1.
    return std::clamp(json.asDouble() / 255, 0.0, 1.0);
}
void convert(const Json::Value& json, Eigen::Vector4f& color) {
    color = {toComponent(json[0]), toComponent(json[1]), toComponent(json[2]), 1};
}

// An array ends at its first null.
template <class Read>
void forEach(const Json::Value& array, Read&& read) {
    // Reading past the end of a constant Json::Value gives null instead of an error, which also
    // makes a missing list an empty one. A string or an object in its place throws.
    for (Json::ArrayIndex i = 0; !array[i].isNull(); ++i) read(array[i]);
}

void convert(const Json::Value& json, TimedValues& keys) {
    forEach(json, [&](const Json::Value& element) {
        TimedValue& key = keys.emplace_back();
        convert(element["time"], key.time);
        const std::pair<const char*, float&> values[] = {
            {"value1", key.value1}, {"value2", key.value2}, {"value3", key.value3}};
        for (const auto& [name, value] : values) {
            // The first value that is missing ends the key, and the rest stay 0: value1 = 5 and
            // value3 = 7 without a value2 are read as 5, 0, 0.
            if (element[name].isNull()) break;
            convert(element[name], value);
        }
    });
}

// Reads a template, or a file that has the same parts.
class TemplateFile {
public:
    explicit TemplateFile(const std::string& path) : path_(path), root_(loadJsonFile(path)) {
        // Valid JSON of another kind, such as a list, is made null here, so that the loaders
        // refuse it through operator bool like a file without content.
        if (!root_.isNull() && !root_.isObject()) {
            av_log(nullptr, AV_LOG_WARNING, "%s: isn't about a text\n", path.c_str());
            root_ = {};
        }
    }
    explicit operator bool() const { return !root_.isNull(); }

    template <class T>
    void read(const char* name, T& value) const {
        read(root_, name, value);
    }

    std::optional<TextAttr> readAttr() const {
        std::optional<TextAttr> attr;
        attempt("attrs", [&] {
            // Only the first entry counts. Without one the answer is empty, which isn't logged as
            // an error.
            const Json::Value& json = root_["attrs"][0];
            if (json.isNull()) return;
            // Otherwise each member would fail by itself in read(), and a text made of nothing but
            // defaults would be the result.
            if (!json.isObject()) throw Json::LogicError("isn't about a text");
            attr = readAttr(json);
        });
        return attr;
    }

    TextAnimation readAnimation() const {
        TextAnimation animation;
        readEach("animation_utilities", [&](const Json::Value& json) {
            animation.units.push_back(readUnit(json, animation.keyed));
        });
        return animation;
    }

    TextEffects readEffects() const {
        TextEffects effects;
        readEach("effects", [&](const Json::Value& json) {
            effects.effects.push_back(readEffect(json, effects.keyed));
        });
        return effects;
    }

    std::optional<Eigen::Vector4f> readSolid() const {
        std::optional<Eigen::Vector4f> color;
        attempt("solid", [&] {
            const Json::Value& json = root_["solid"];
            if (json.isNull()) return;
            // Unlike other colours this one has its own alpha, and a missing value4 makes it 0,
            // fully transparent.
            color = {toComponent(json["value1"]), toComponent(json["value2"]),
                     toComponent(json["value3"]), toComponent(json["value4"])};
        });
        return color;
    }

private:
    // What is of the wrong kind is left out.
    template <class Read>
    void attempt(const char* name, Read&& read) const {
        // Only errors of the JSON library end here, among them those that the readers throw
        // themselves; any other exception goes on to the caller of the loader.
        try {
            read();
        } catch (const Json::Exception& error) {
            av_log(nullptr, AV_LOG_WARNING, "%s: left out %s: %s\n", path_.c_str(), name,
                   error.what());
        }
    }
    template <class T>
    void read(const Json::Value& json, const char* name, T& value) const {
        // A missing member overwrites the default with 0, false or empty. One of the wrong kind
        // leaves the default in place, because the conversion throws before it assigns.
        attempt(name, [&] { convert(json[name], value); });
    }
    template <class Read>
    void readEach(const char* name, Read&& read) const {
        attempt(name, [&] {
            // The inner attempt() gives up a single element and goes on with the next; the outer
            // one gives up the list when it isn't an array.
            forEach(root_[name], [&](auto& json) { attempt(name, [&] { read(json); }); });
        });
    }

    // Each member is read in an attempt of its own, so one of the wrong kind costs only itself.
    TextAttr readAttr(const Json::Value& json) const {
        TextAttr attr;
        read(json, "text", attr.text);
        read(json, "font", attr.fontName);
        read(json, "font_size", attr.fontSize);
        read(json, "bold", attr.bold);
        read(json, "lean", attr.lean);
        read(json, "justification", attr.justification);
        read(json, "orientation", attr.orientation);
        read(json, "char_spacing", attr.charSpacing);
        read(json, "horizon_scale", attr.horizonScale);
        read(json, "vertical_scale", attr.verticalScale);
        read(json, "basic_offset", attr.basicOffset);
        read(json, "apply_fill", attr.applyFill);
        read(json, "fill_color", attr.fillColor);
        read(json, "stroke_color", attr.strokeColor);
        read(json, "stroke_width", attr.strokeWidth);
        // Here "font_name" is a file in the template's .tmp folder, while "font" above is just a
        // name. If the path is refused, fontPath stays empty.
        attempt("font_name", [&] { attr.fontPath = resolve(".tmp/", json["font_name"]); });
        return attr;
    }

    // Converts without read(), so that one value of the wrong kind throws and readEach() leaves
    // out the whole unit, rather than moving letters by half of it.
    AnimationUtilities readUnit(const Json::Value& json, KeyedTime& keyed) const {
        AnimationUtilities unit;
        // Only the first selector is used. If there is none, all that is read from it stays empty.
        const Json::Value& selector = json["arrangement_selectors"][0];
        for (auto [name, list] : kSelectorLists) convert(selector[name], unit.*list);
        convert(selector["advanced"]["random_seed"], unit.randomSeed);
        for (auto [name, list] : kUnitLists) convert(json[name], unit.*list);

        // Only after everything has been converted: a unit that is left out hasn't widened the
        // time.
        keyed.add(unit.randomSeed);
        for (auto [name, list] : kSelectorLists) keyed.add(unit.*list);
        for (auto [name, list] : kUnitLists) keyed.add(unit.*list);
        return unit;
    }

    EffectData readEffect(const Json::Value& json, KeyedTime& keyed) const {
        EffectData effect;
        effect.name = json["name"].asString();
        // The name has to be read before this, as isShader() goes by it. Layers and backgrounds
        // need no program; an effect of any other name is left out without one.
        if (effect.isShader()) {
            effect.shaderPath = resolve("", json["frag"]);
            if (effect.shaderPath.empty()) throw Json::LogicError("names no program");
        }
        forEach(json["uniforms"], [&](const Json::Value& json) {
            UniformData& uniform = effect.uniforms.emplace_back();
            uniform.name = json["name"].asString();
            uniform.type = json["type"].asString();
            uniform.path = resolve("", json["link"]);
            convert(json["value"], uniform.value);
            keyed.add(uniform.value);
        });
        return effect;
    }

    // The path of the file with that name.
    std::string resolve(const std::string& subfolder, const Json::Value& name) const {
        // A missing name is no error but an empty path, which a uniform without a picture has too.
        if (name.asString().empty()) return {};
        std::string path = resolveInside(folderOf(path_), subfolder + name.asString());
        if (path.empty()) throw Json::LogicError("leads out of the folder");
        return path;
    }

    const std::string path_;
    Json::Value root_;
};

}  // namespace

// Looks for the last key at or before the time and the first one at or after it, and mixes the
// two. Keys at 0 and 1000 with 10 and 20 give 12.5 at 250. Of two keys with the same time the
// first holds at that time and the second right after it, which makes a jump.
TimedValue getTimedValueInOrderList(const TimedValues& list, int time, float fallback) {
    if (list.empty()) return {time, fallback, fallback, fallback};
    const TimedValue* low = &list.front();
    const TimedValue* high = &list.back();
    for (const TimedValue& key : list) {
        if (time >= key.time) low = &key;
        if (time <= key.time) {
            high = &key;
            break;
        }
    }
    // Both are one key before the first, after the last and exactly on a key. Without this the
    // division below would be by 0. The answer then has the key's time, not the one asked for.
    if (low->time == high->time) return *low;
    const float part = float(time - low->time) / float(high->time - low->time);
    const auto between = [&](float low, float high) { return low + part * (high - low); };
    return {time, between(low->value1, high->value1), between(low->value2, high->value2),
            between(low->value3, high->value3)};
}

void KeyedTime::add(const TimedValues& keys) {
    for (const TimedValue& key : keys) {
        // The span starts as 0 to 0 and only grows, so it always holds 0: keys at 500 and 900 give
        // 0 to 900, and reduce(2000) is 900.
        first = std::min(first, key.time);
        last = std::max(last, key.time);
    }
}

std::optional<TextData> loadTextTemplate(const std::string& path) {
    const TemplateFile file(path);
    if (!file) return std::nullopt;
    TextData data;
    file.read("composite_width", data.compositeWidth);
    file.read("composite_height", data.compositeHeight);
    file.read("frame_width", data.frameWidth);
    file.read("frame_height", data.frameHeight);
    file.read("offset_horizon", data.offsetHorizon);
    file.read("offset_vertical", data.offsetVertical);
    file.read("effect_width", data.effectWidth);
    file.read("effect_height", data.effectHeight);
    // May stay empty while the rest of the template stands.
    data.attr = file.readAttr();
    data.animation = file.readAnimation();
    data.effects = file.readEffects();
    return data;
}

std::optional<TextEffects> loadTextEffects(const std::string& path) {
    const TemplateFile file(path);
    if (!file) return std::nullopt;
    TextEffects effects = file.readEffects();
    // Only a file of effects is asked for this colour; in a template's own effects it stays unset.
    effects.solid = file.readSolid();
    return effects;
}

}  // namespace duzevuzuve
