#pragma once

#include <vector>

#include "kestrom/vfx/VlmGraphicApi.h"

namespace duzevuzuve {

constexpr bool isAstc(KGL::Format format) {
    return format >= KGL::Format::ASTC4x4 && format <= KGL::Format::ASTC12x12;
}

// The same picture as RGBA, for GPUs that can't read it.
std::vector<uint8_t> decodeAstc(const Vlm::VlmTextureData& picture);

}  // namespace duzevuzuve
