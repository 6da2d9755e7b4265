/*
 * Maps a shader's type to its single stage bit.
 */
#include "kestrom/kgl/Shader.h"

namespace KGL {

uint64_t Shader::GetStageFlags() const {
    if (type_ < ShaderType::Vertex || type_ > ShaderType::Compute) return 0;
    // ShaderType and StageFlags must keep the same order: Fragment is 5, which gives 1 << 4 =
    // 0x10.
    return uint64_t{1} << (uint32_t(type_) - uint32_t(ShaderType::Vertex));
}

}  // namespace KGL
