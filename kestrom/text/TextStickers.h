#pragma once

namespace duzevuzuve {

// Makes this room's stickers known by their type names. To be called once, before any timeline.
void registerTextStickers();

}  // namespace duzevuzuve
