#pragma once

#include "kestrom/kgl/RenderSystem.h"

// The back end that RenderSystem::Load finds under its module name.
namespace KGL::ModuleOpenGLES3 {

inline const char* GetModuleName() {
    return "OpenGLES3";
}
inline const char* GetRendererName() {
    return "OpenGL ES 3";
}
inline int32_t GetRendererID() {
    return 4;
}
std::unique_ptr<RenderSystem> AllocRenderSystem(const RenderSystemDescriptor& desc);

}  // namespace KGL::ModuleOpenGLES3
