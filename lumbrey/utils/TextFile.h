#pragma once

#include <string>

#include "lumbrey/records/Export.h"

namespace lumbrey {

// A file's text in UTF-8, whichever Unicode encoding its first bytes announce. Empty when it can't
// be read.
LUMBREY_API std::string readText(const std::string& path);

}  // namespace lumbrey
