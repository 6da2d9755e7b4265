#pragma once

#include <string>
#include <vector>

namespace KGL {

// The whole file. Throw std::runtime_error when it can't be opened.
std::string ReadFileString(const std::string& filename);
std::vector<char> ReadFileBuffer(const std::string& filename);

// Throw std::range_error for text that isn't valid.
std::string ToUTF8String(const std::u16string& text);
std::u16string ToUTF16String(const std::string& text);

}  // namespace KGL
