#pragma once

#include <cstdint>

namespace KGL {

// For mistakes of the calling code; a failed GPU call is logged and never thrown.
[[noreturn]] void ThrowNotSupportedExcept(const char* function, const char* feature);
[[noreturn]] void ThrowRenderingFeatureNotSupportedExcept(const char* function,
                                                          const char* feature);
[[noreturn]] void ThrowNullPointerExcept(const char* function, const char* parameter);

}  // namespace KGL
