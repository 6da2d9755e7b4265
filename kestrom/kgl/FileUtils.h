#pragma once

#include <string>

namespace KGL {

// The whole file. Throws std::runtime_error when it can't be opened.
std::string ReadFileString(const std::string& filename);

}  // namespace KGL
