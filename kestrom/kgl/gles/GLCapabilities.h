#pragma once

#include <set>
#include <string>

#include "kestrom/kgl/RenderingCapabilities.h"

namespace KGL {

// What the calling thread's OpenGL context offers.
std::set<std::string> QueryExtensions();
RenderingCapabilities GLQueryRenderingCaps();

}  // namespace KGL
