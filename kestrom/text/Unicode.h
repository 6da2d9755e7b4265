#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// One character of a UTF-8 text, and the bytes that it takes there.
struct Utf8Character {
    char32_t codepoint;  // U+FFFD for bytes that are no character
    uint32_t offset;
    uint32_t length;
    bool valid;
};

// The character at that offset, which must lie inside the text.
Utf8Character decodeUtf8(std::string_view text, size_t offset);
std::vector<Utf8Character> decodeUtf8(std::string_view text);

bool IsValidUtf8(const std::string& text);

// Append to the result. The first character that isn't valid ends the conversion: false.
bool ConvU8ToU16(const std::string& from, std::u16string& to);
bool ConvU8ToU32(const std::string& from, std::u32string& to);
bool ConvU16ToU8(const std::u16string& from, std::string& to);
bool ConvU16ToU32(const std::u16string& from, std::u32string& to);
bool ConvU32ToU8(const std::u32string& from, std::string& to);
bool ConvU32ToU16(const std::u32string& from, std::u16string& to);
