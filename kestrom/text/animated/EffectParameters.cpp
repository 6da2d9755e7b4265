/*
 * Turns the effects of a text template, whose uniforms are lists of timed values, into plain
 * parameters for one point of time. Backgrounds and layers go through tables that tie a uniform's
 * name to the field it sets, so a new name needs just a new row. Shader effects have no such
 * table: their values are packed into a row of floats by type, in the order of the template.
 */
#include "kestrom/text/animated/EffectParameters.h"

#include <cmath>

namespace duzevuzuve {
namespace {

// Channels run from 0 to 255 and are clamped after the division; the result is always opaque. 255,
// 51, 0 becomes 1, 0.2, 0, 1, and transparency is told by a field of its own.
Eigen::Vector4f toColor(const TimedValue& value) {
    const Eigen::Vector4f color(value.value1, value.value2, value.value3, 255);
    return (color / 255).cwiseMax(0).cwiseMin(1);
}

// What a uniform with a known name sets. The fallback counts when it has no keys.
template <class Info>
struct Setting {
    const char* name;
    float fallback;
    // A plain function pointer, which lambdas without captures turn into, so that the tables can
    // be constexpr.
    void (*set)(Info& info, const TimedValue& value);
};

constexpr Setting<UserParam::Background> kBackgroundSettings[] = {
    {"bgColor", 0, [](auto& info, auto& value) { info.color = toColor(value); }},
    {"effectScope", 0, [](auto& info, auto& value) { info.mode = value.value1; }},
    {"radius", 1, [](auto& info, auto& value) { info.radius = value.value1; }},
    {"transparency", 1, [](auto& info, auto& value) { info.transparency = value.value1; }},
};

constexpr Setting<RinKakuInfo> kLayerSettings[] = {
    {"blurColor", 0, [](auto& info, auto& value) { info.color = toColor(value); }},
    {"outlineCol", 0, [](auto& info, auto& value) { info.color = toColor(value); }},
    {"blurDegree", 0, [](auto& info, auto& value) { info.degree = value.value1; }},
    {"outlineLen", 0, [](auto& info, auto& value) { info.degree = value.value1; }},
    {"blurTransparency", 1, [](auto& info, auto& value) { info.transparency = value.value1; }},
    {"transparency", 1, [](auto& info, auto& value) { info.transparency = value.value1; }},
    {"offsetX", 0, [](auto& info, auto& value) { info.offsetX = value.value1; }},
    {"offsetY", 0, [](auto& info, auto& value) { info.offsetY = value.value1; }},
    {"useFixColor", 0, [](auto& info, auto& value) { info.useFixColor = value.value1 == 1; }},
    {"enableTex", 0, [](auto& info, auto& value) { info.enableTex = value.value1 == 1; }},
};

template <class Info, size_t count>
void apply(const EffectData& effect, int time, const Setting<Info> (&settings)[count], Info& info) {
    // Follows the order of the uniforms, not of the table: where two names set the same field,
    // such as "blurColor" and "outlineCol", the later uniform wins. Names that aren't in the table
    // are passed over.
    for (const UniformData& uniform : effect.uniforms) {
        for (const Setting<Info>& setting : settings) {
            if (uniform.name != setting.name) continue;
            setting.set(info, getTimedValueInOrderList(uniform.value, time, setting.fallback));
        }
    }
}

}  // namespace

UserParam::Background getBgInfoFromEffectList(const std::vector<EffectData>& effects, int time) {
    UserParam::Background info;
    for (const EffectData& effect : effects) {
        // All background effects write to the same result, so a later one overrides the fields it
        // names and leaves the others.
        if (effect.isBackground()) apply(effect, time, kBackgroundSettings, info);
    }
    return info;
}

std::vector<RinKakuInfo> getRinkakuVector(const std::vector<EffectData>& effects, int time) {
    std::vector<RinKakuInfo> layers;
    for (const EffectData& effect : effects) {
        if (!effect.isLayer()) continue;
        RinKakuInfo& info = layers.emplace_back();
        info.blur = effect.name == "TextBlur";
        apply(effect, time, kLayerSettings, info);
        for (const UniformData& uniform : effect.uniforms) {
            // The picture is a path and not a timed value, so the table can't set it.
            if (uniform.name == "_MainBg") info.texturePath = uniform.path;
        }
    }
    return layers;
}

std::vector<ShaderUniform> makeShaderParams(const std::vector<EffectData>& effects, int cellWidth,
                                            int cellHeight, int time, int charIndex) {
    std::vector<ShaderUniform> passes;
    for (const EffectData& effect : effects) {
        if (!effect.isShader()) continue;
        // The size of the cell always leads, and the program has to declare its uniforms in this
        // same order. For letter 3 in a cell of 64 by 64, a "charIndex" and a vec2 of 5 and 6 give
        // 64, 64, 3, 5, 6. Types not named below, such as pictures, add no floats.
        std::vector<float> data = {float(cellWidth), float(cellHeight)};
        for (const UniformData& uniform : effect.uniforms) {
            const auto [at, a, b, c] = getTimedValueInOrderList(uniform.value, time, 0);
            if (uniform.type == "float") {
                // The letter's index takes the place of whatever value the template holds for it.
                data.push_back(uniform.name == "charIndex" ? charIndex : a);
            } else if (uniform.type == "vec2") {
                data.insert(data.end(), {a, b});
            } else if (uniform.type == "vec3") {
                data.insert(data.end(), {a, b, c});
            } else if (uniform.type == "vec4") {  // a colour
                data.insert(data.end(), {a / 255, b / 255, c / 255, 1});
            }
        }
        // Keeps a pointer into the caller's list, which therefore has to outlive the passes and
        // stay unchanged.
        passes.push_back({&effect, std::move(data)});
    }
    return passes;
}

}  // namespace duzevuzuve
