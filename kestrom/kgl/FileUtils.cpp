/*
 * Reads whole files into memory and converts text between UTF-8 and UTF-16; both readers share one
 * template that differs only in the container it fills.
 */
#include "kestrom/kgl/FileUtils.h"

#include <codecvt>
#include <fstream>
#include <iterator>
#include <locale>
#include <stdexcept>

namespace KGL {

namespace {

template <class Content>
Content readFile(const std::string& filename) {
    std::ifstream file(filename, std::ios::binary);
    if (!file) throw std::runtime_error("failed to open file: " + filename);
    // With these iterators the braces pick the range constructor of either container; an empty
    // file gives an empty one.
    return {std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
}

using Converter = std::wstring_convert<std::codecvt_utf8_utf16<char16_t>, char16_t>;

}  // namespace

std::string ReadFileString(const std::string& filename) {
    return readFile<std::string>(filename);
}

std::vector<char> ReadFileBuffer(const std::string& filename) {
    return readFile<std::vector<char>>(filename);
}

std::string ToUTF8String(const std::u16string& text) {
    return Converter().to_bytes(text);
}

std::u16string ToUTF16String(const std::string& text) {
    return Converter().from_bytes(text);
}

}  // namespace KGL
