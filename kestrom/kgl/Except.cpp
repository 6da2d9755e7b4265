/*
 * Builds error texts that begin with the name of a function and throws them: std::invalid_argument
 * for a null parameter, std::runtime_error for something unsupported.
 */
#include "kestrom/kgl/Except.h"

#include <stdexcept>
#include <string>

namespace KGL {

namespace {

// For the function Draw the result is in 'Draw': with a space at the end.
std::string in(const char* function) {
    return std::string("in '") + function + "': ";
}

}  // namespace

void ThrowNotSupportedExcept(const char* function, const char* feature) {
    throw std::runtime_error(in(function) + feature + " not supported");
}

void ThrowRenderingFeatureNotSupportedExcept(const char* function, const char* feature) {
    throw std::runtime_error(in(function) + "KGL::RenderingFeatures::" + feature +
                             " not supported");
}

void ThrowNullPointerExcept(const char* function, const char* parameter) {
    throw std::invalid_argument(in(function) + "parameter '" + parameter +
                                "' must not be a null pointer");
}

}  // namespace KGL
