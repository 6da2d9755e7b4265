#pragma once

#include <cstdint>

namespace KGL {

// When a new value passes against the one already stored.
enum class CompareOp : uint32_t {
    NeverPass,
    Less,
    Equal,
    LessEqual,
    Greater,
    NotEqual,
    GreaterEqual,
    AlwaysPass,
};

}  // namespace KGL
