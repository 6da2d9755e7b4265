#pragma once

namespace duzevuzuve {

// Makes this room's stickers known by their type names, and lets the platform draw labels. To be
// called once, before any timeline.
void registerTexts();

}  // namespace duzevuzuve
