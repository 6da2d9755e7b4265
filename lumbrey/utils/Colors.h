#pragma once

#include <optional>
#include <string>

#include "lumbrey/records/Export.h"
#include "lumbrey/records/Values.h"
#include "platform/ImageFile.h"

namespace lumbrey {

// "#RRGGBB" or "AARRGGBB", also after "0x" and in lower case. Anything else is clear. A given alpha
// above 0 holds for the first form.
LUMBREY_API Color colorWithHexString(const std::string& text, float alpha = 1);
// The same numbers as a screen with the wider range of Display P3 means them. What a usual screen
// can't show lies below 0 or above 1.
LUMBREY_API Color displayP3ColorWithHexString(const std::string& text);
LUMBREY_API std::string hexString(const Color& color);  // "#rrggbb"
LUMBREY_API Color RandomColor();

// Of a picture's pixel; nothing for a point outside.
LUMBREY_API std::optional<Color> getPixelColorAtLocation(Point point, const platform::Image& image);
// The same after the picture has been stretched to a square with such sides.
LUMBREY_API std::optional<Color> colorAtPixel(Point point, const platform::Image& image,
                                              double side);

}  // namespace lumbrey
