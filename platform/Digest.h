#pragma once

#include <string>

#include "platform/Export.h"

namespace platform {

// 32 lower-case hexadecimal digits.
PLATFORM_API std::string md5(const std::string& bytes);

}  // namespace platform
