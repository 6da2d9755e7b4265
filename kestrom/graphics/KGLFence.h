#pragma once

#include "kestrom/graphics/KGLOwned.h"
#include "kestrom/kgl/Fence.h"

namespace duzevuzuve {

// Tells when the GPU has done what was submitted before. Made by KGLGraphic::createFence.
class KGLFence {
public:
    void submit();
    void wait(int64_t timeout);  // microseconds

    uint32_t getUniqueID() const { return uniqueIDOf(fence); }

    KGLOwned<KGL::Fence> fence;
};

}  // namespace duzevuzuve
