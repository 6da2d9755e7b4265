#pragma once

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <string>
#include <string_view>

// Numbers and letters in texts that machines read: files, options, filter descriptions, endings of
// names. They are the same in every country. std::to_string, strtod, streams and tolower follow the
// locale that an app sets for its user, where 1.5 may be "1,5", and 'I' no capital of 'i':
// tests/check-locale keeps them out of the rest of the code.
namespace plain {

constexpr bool isDigit(char c) {
    return c >= '0' && c <= '9';
}
constexpr bool isUpper(char c) {
    return c >= 'A' && c <= 'Z';
}
constexpr char toLower(char c) {
    return isUpper(c) ? char(c - 'A' + 'a') : c;
}
constexpr char toUpper(char c) {
    return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
}
constexpr bool isLetter(char c) {
    return isUpper(toUpper(c));
}
constexpr bool isSpace(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}

inline std::string toLower(std::string text) {
    for (char& c : text) c = toLower(c);
    return text;
}
inline std::string toUpper(std::string text) {
    for (char& c : text) c = toUpper(c);
    return text;
}
inline bool equalIgnoringCase(std::string_view a, std::string_view b) {
    return std::ranges::equal(
        a, b, {}, [](char c) { return toLower(c); }, [](char c) { return toLower(c); });
}

// With as few digits as the same number is read from again.
template <class Number>
std::string toText(Number number) {
    char text[64];
    return {text, std::to_chars(text, text + sizeof text, number).ptr};
}

// As many digits as asked, or more.
inline std::string toHex(uint32_t number, size_t digits) {
    char text[8];
    const std::string_view made(text, std::to_chars(text, text + sizeof text, number, 16).ptr);
    return std::string(digits - std::min(digits, made.size()), '0').append(made);
}

// The number that a text begins with, maybe after spaces and a plus sign; 0 for none and for one
// that a Number can't hold. `length` becomes the number of characters that were read, 0 for none.
template <class Number>
Number toNumber(std::string_view text, size_t* length = nullptr) {
    const char *at = text.data(), *end = at + text.size();
    while (at != end && isSpace(*at)) ++at;
    if (at != end && *at == '+') ++at;
    Number number = 0;
    const auto [rest, error] = std::from_chars(at, end, number);
    const bool isGood = error == std::errc() && std::isfinite(double(number));
    if (length) *length = isGood ? size_t(rest - text.data()) : 0;
    return isGood ? number : 0;
}

}  // namespace plain
