#pragma once

namespace duzevuzuve {

// Makes this room's effects known by their type names. To be called once, before any timeline.
void registerPictureEffects();

}  // namespace duzevuzuve
