#pragma once

#include "kestrom/graphics/CustomSurface.h"
#include "kestrom/graphics/Graphic.h"

// Draws without a window, for all copies that a process tries.
inline duzevuzuve::Graphic* getGraphic() {
    static duzevuzuve::Graphic* const graphic = [] {
        auto* made = new duzevuzuve::Graphic;
        auto surface = std::make_shared<duzevuzuve::CustomSurface>();
        surface->setContentSize({64, 64});
        made->attachSurface(surface);
        return made;
    }();
    return graphic;
}
