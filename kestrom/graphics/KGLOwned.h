#pragma once

#include <memory>

#include "kestrom/kgl/RenderSystem.h"

namespace duzevuzuve {

struct KGLRelease {
    template <class Object>
    void operator()(Object* object) const {
        object->GetRenderSystem()->Release(*object);
    }
};

// Owns a GPU object and gives it back to the render system that made it. Let go of it on the
// thread of its graphic, before the graphic is gone.
template <class Object>
using KGLOwned = std::unique_ptr<Object, KGLRelease>;

template <class Object>
uint32_t uniqueIDOf(const KGLOwned<Object>& object) {
    return object ? object->GetUniqueID() : 0;
}

}  // namespace duzevuzuve
