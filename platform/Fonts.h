#pragma once

#include <string>

#include "platform/Export.h"

namespace platform {

// Lets texts use the fonts of a file by their own names. Answers the PostScript name of the first
// one, or an empty text when the file holds no font. Any thread.
PLATFORM_API std::string registerFontFile(const std::string& path);

}  // namespace platform
