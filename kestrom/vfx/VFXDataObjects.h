#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "kestrom/core/Extent2D.h"
#include "kestrom/kgl/Format.h"
#include "kestrom/kgl/Sampler.h"
#include "kestrom/vfx/VFXMemoryStream.h"
#include "kestrom/vfx/VFXMesh.h"

// What a scene file holds besides its frames, as it is in the file. All readers answer nothing for
// an object that is damaged: too short, or with numbers that lead out of it.
namespace Vlm {

std::optional<VFXMesh> readMesh(VFXMemoryStream in);

// A picture whose pixels stay in the file until somebody draws it.
struct VFXTextureData {
    KGL::Extent2D size;
    KGL::Format format;  // Undefined: one that no GPU knows
    KGL::SamplerFilter filter;
    KGL::SamplerAddressMode addressMode;
    uint32_t bytes;         // in the file
    uint64_t position = 0;  // of the first one

    static constexpr int kHeaderSize = 40;  // the pixels follow
    static std::optional<VFXTextureData> read(VFXMemoryStream in);
    // How many a picture of that size and format has: blocks at the edges are whole.
    size_t fullSize() const;
};

enum class VFXParameterType { Float, Float2, Float3, Float4, Texture2D, Matrix4x4, Color };

struct VFXShaderData {
    struct Parameter {
        std::string name;
        VFXParameterType type;
    };
    std::string vertexText;
    std::string fragmentText;
    std::array<int32_t, 16> stateWords;
    std::vector<Parameter> parameters;  // their values come with the commands, in this order

    static std::optional<VFXShaderData> read(VFXMemoryStream in);
};

// Values that change over time, sampled at a steady rate.
struct VFXAnimationClip {
    struct Curve {
        std::string name;
        int floats;  // of one sample; 0: a kind that nothing reads
        std::vector<float> samples;
    };
    float length;      // seconds
    float sampleRate;  // per second
    std::vector<Curve> curves;

    static std::optional<VFXAnimationClip> read(VFXMemoryStream in);
    // Replaces as many values as the curve of that name has. False when there is none.
    bool sample(const char* name, float seconds, std::span<float> values) const;
};

}  // namespace Vlm
