#pragma once

#include "kestrom/kgl/RenderSystemChild.h"

namespace KGL {

// Everything that a draw needs besides its resources.
class PipelineState : public Numbered<PipelineState, kPipelineState> {
public:
    using Numbered::Numbered;
};

}  // namespace KGL
