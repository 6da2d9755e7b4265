#pragma once

#include "kestrom/kgl/RenderSystemChild.h"

namespace KGL {

// A mark in a command queue that the CPU can wait for.
class Fence : public Numbered<Fence, kFence> {
public:
    using Numbered::Numbered;
};

}  // namespace KGL
