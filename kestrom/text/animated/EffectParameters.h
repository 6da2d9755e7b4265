#pragma once

#include <string>
#include <vector>

#include "kestrom/text/animated/TextData.h"
#include "kestrom/text/animated/UserParam.h"

namespace duzevuzuve {

// What a template's effects come to at one point of time.

// An outline, or a copy of the text that is blurred or casts a shadow.
struct RinKakuInfo {
    bool blur = false;
    Eigen::Vector4f color{0, 0, 0, 0};
    float transparency = 1;          // of an outline; 1 covers what is behind
    float degree = 0;                // how far it reaches
    float offsetX = 0, offsetY = 0;  // in cells, to the right and down
    bool useFixColor = false;        // blur the text in its own colours
    bool enableTex = false;          // fill the outline with the picture
    std::string texturePath;
};

// A program that draws one letter.
struct ShaderUniform {
    const EffectData* effect;
    std::vector<float> uniformData;  // in the order in which the program declares them
};

// The boxes behind the text; without "TextCanvas" there are none.
UserParam::Background getBgInfoFromEffectList(const std::vector<EffectData>& effects, int time);
std::vector<RinKakuInfo> getRinkakuVector(const std::vector<EffectData>& effects, int time);
// For the letter with that index, in a cell of that many pixels.
std::vector<ShaderUniform> makeShaderParams(const std::vector<EffectData>& effects, int cellWidth,
                                            int cellHeight, int time, int charIndex);

}  // namespace duzevuzuve
