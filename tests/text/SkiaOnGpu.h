#pragma once

#include "kestrom/text/SkiaContext.h"

// Draws on the GPU also where there is none, as everywhere else.
struct SkiaOnGpu : duzevuzuve::SkiaContext {
    explicit SkiaOnGpu(std::shared_ptr<duzevuzuve::KGLGraphic> graphic)
        : SkiaContext(std::move(graphic), true) {}
};
