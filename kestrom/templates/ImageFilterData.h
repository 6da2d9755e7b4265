#pragma once

#include <Eigen/Core>
#include <atomic>
#include <string>
#include <variant>

#include "kestrom/kgl/PipelineDescriptor.h"
#include "kestrom/templates/Texture2D.h"

namespace VAV {

// A value that all passes of a filter read by its name.
struct FilterProperty {
    std::string name;
    std::variant<float, int, Eigen::Vector4f, std::shared_ptr<Texture2D>> value;
};

struct ImageFilterPassData {
    std::string vertex, fragment;  // without their declarations of the position, uv and time
    KGL::BlendTargetDescriptor blend;
};

// A look that a designer wrote down: shader programs, each drawn over the ones before it, and what
// they read besides the picture. In the file it is a list of words:
//
//     KzFilter Version 1
//     Filter Sepia {
//         Property { amount Float 0.5 tint Vector4 1 0.9 0.7 1 lut Texture2D 2 1 RGB24 AAPPBA... }
//         Pass {
//             Vertex { varying vec2 uv; void main() { uv = texcoord0; gl_Position = ... } }
//             Fragment { ... }
//             Blend SrcAlpha OneMinusSrcAlpha
//         }
//     }
struct ImageFilterData {
    // All filters of a file; none when it can't be read.
    static std::vector<std::shared_ptr<ImageFilterData>> loadFiltersFromFile(
        const std::string& path);

    // The pictures that a pass binds itself: all but those that stand for the film's.
    std::vector<const FilterProperty*> getTextures() const;

    std::string path;
    std::vector<ImageFilterPassData> passes;
    std::vector<FilterProperty> properties;
    // Microseconds of the steady clock, written by whoever draws it; 0: never used.
    std::atomic<int64_t> lastUsed = 0;
};

}  // namespace VAV
