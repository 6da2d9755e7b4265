#pragma once

#include "kestrom/app/UxVideoTransformEffect.h"

// An effect of the template engines.
class KESTROM_API UxEngineEffect : public UxVideoTransformEffect {
public:
    using UxVideoTransformEffect::UxVideoTransformEffect;
};

// A look over the whole picture, built-in or of a template engine.
class KESTROM_API UxEngineFilter : public UxEngineEffect {
public:
    using UxEngineEffect::UxEngineEffect;
};
