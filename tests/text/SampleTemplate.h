/*
 * Writes a complete text template to temporary files: the JSON description, the shader it names
 * and the picture that the shader paints with. The JSON refers to the other two by bare file name,
 * so the names used when writing have to match those in it. Its text mixes Latin, Hebrew, Chinese
 * and an emoji. The selector's start runs from 0 to 100 between times 0 and 1000 while its end
 * stays at 100, so the selected part shrinks to nothing.
 */
#pragma once

#include <fstream>
#include <string>

#include "platform/ImageFile.h"
#include "tests/support/TemporaryFile.h"

// A template with all that there is: letters that fly in one after the other, waving and striped,
// with an outline, a soft shadow and a box.

inline constexpr char kSampleTemplate[] = R"({
  "composite_width": 600, "composite_height": 300,
  "frame_width": 560, "frame_height": 200,
  "effect_width": 150, "effect_height": 160,
  "attrs": [{
    "text": "Sea, עיר, 海🏖", "font_size": 100, "font_name": "",
    "apply_fill": true, "fill_color": [255, 255, 255],
    "stroke_color": [0, 0, 0], "stroke_width": 9,
    "char_spacing": 50, "horizon_scale": 1, "vertical_scale": 1
  }],
  "animation_utilities": [{
    "arrangement_selectors": [{
      "start_points": [{"time": 0, "value1": 0}, {"time": 1000, "value1": 100}],
      "end_points": [{"time": 0, "value1": 100}]
    }],
    "position": [{"time": 0, "value1": 0, "value2": -80}],
    "zoom": [{"time": 0, "value1": 150}],
    "rotation": [{"time": 0, "value1": 90}],
    "opacity": [{"time": 0, "value1": 20}]
  }],
  "effects": [{
    "name": "wave", "frag": "wave.sksl", "uniforms": [
      {"name": "charIndex", "type": "float"},
      {"name": "color", "type": "vec4", "value": [
        {"time": 0, "value1": 0, "value2": 160, "value3": 255},
        {"time": 1500, "value1": 255, "value2": 0, "value3": 255}]},
      {"name": "texture", "type": "sample2D", "link": "stripes.png"}]
  }, {
    "name": "TextArt", "uniforms": [
      {"name": "outlineCol", "value": [{"time": 0, "value1": 255, "value2": 255, "value3": 0}]},
      {"name": "outlineLen", "value": [{"time": 0, "value1": 30}]}]
  }, {
    "name": "TextBlur", "uniforms": [
      {"name": "blurColor", "value": [{"time": 0, "value1": 0, "value2": 0, "value3": 0}]},
      {"name": "blurDegree", "value": [{"time": 0, "value1": 0.5}]},
      {"name": "offsetX", "value": [{"time": 0, "value1": 0.1}]},
      {"name": "offsetY", "value": [{"time": 0, "value1": 0.1}]}]
  }, {
    "name": "TextCanvas", "uniforms": [
      {"name": "effectScope", "value": [{"time": 0, "value1": 3}]},
      {"name": "bgColor", "value": [{"time": 0, "value1": 90, "value2": 0, "value3": 130}]},
      {"name": "radius", "value": [{"time": 0, "value1": 0.5}]}]
  }]
})";

// Takes just the alpha of the letter, read up to 4 units to the side along a sine of the height,
// which makes it wave. mod(index, 2) is 0 for even letters, which show the picture, and 1 for odd
// ones, which show the colour. The template says charIndex and texture where the program has index
// and picture.
inline constexpr char kWaveProgram[] = R"(
uniform float2 cell;
uniform float index;
uniform float4 color;
uniform shader letter;
uniform shader picture;

half4 main(float2 p) {
    half alpha = letter.eval(p + float2(4 * sin(p.y / 6), 0)).a;
    return mix(picture.eval(p), color, mod(index, 2)) * alpha;
}
)";

// Answers the template's path.
inline std::string writeSampleTemplate() {
    platform::Image stripes{8, 8, {}};
    for (int i = 0; i < 64; ++i) {
        // i / 8 is the row, so the stripes are one pixel high: row 0 is green, and i = 9 lies in
        // row 1, which is red.
        const uint8_t on = i / 8 % 2 * 255;
        stripes.rgba.insert(stripes.rgba.end(), {on, uint8_t(255 - on), 0, 255});
    }
    platform::writePng(temporaryFile("stripes.png"), stripes);
    // The unnamed streams close at the end of their statements, so both files are written out
    // before the path is returned.
    std::ofstream(temporaryFile("wave.sksl")) << kWaveProgram;
    std::ofstream(temporaryFile("text.json")) << kSampleTemplate;
    return temporaryFile("text.json");
}
