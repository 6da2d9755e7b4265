#pragma once

#include <cstdint>
#include <span>

namespace platform {

// Brings RGBA pixels from the colours that an ICC profile describes to sRGB, such as the Display P3
// of phones. Their colours mustn't be multiplied by alpha yet. A profile that is damaged or not for
// RGB changes nothing.
void convertToSrgb(std::span<uint8_t> rgba, std::span<const uint8_t> profile);

// Turns CMYK pixels, 255 being no ink, into opaque RGBA ones in sRGB. False without a profile that
// tells how these inks look.
bool convertInksToSrgb(std::span<uint8_t> pixels, std::span<const uint8_t> profile);

}  // namespace platform
