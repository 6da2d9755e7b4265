/*
 * Converts between UTF-8, UTF-16 and UTF-32 one character at a time. convert() reads with the
 * next() overload of the source type and writes with the append() overload of the target type,
 * with a code point in between. Decoded characters have a length of at least 1, even invalid ones,
 * which keeps the loops over a text moving.
 */
#include "kestrom/text/Unicode.h"

namespace {

// Surrogates are halves of UTF-16 pairs and no characters of their own; code points end at 10FFFF.
bool isCharacter(char32_t c) {
    return c < 0xD800 || (c > 0xDFFF && c <= 0x10FFFF);
}

Utf8Character next(const std::string& text, size_t offset) {
    return decodeUtf8(text, offset);
}

Utf8Character next(const std::u16string& text, size_t offset) {
    const char32_t unit = text[offset];
    const char32_t low = offset + 1 < text.size() ? text[offset + 1] : 0;
    if (unit >= 0xD800 && unit <= 0xDBFF && low >= 0xDC00 && low <= 0xDFFF) {
        // D83D DE00 gives 0x10000 + 0xF400 + 0x200 = U+1F600. A half without its partner falls
        // through to the return below and is invalid.
        return {0x10000 + ((unit - 0xD800) << 10) + (low - 0xDC00), uint32_t(offset), 2, true};
    }
    return {unit, uint32_t(offset), 1, isCharacter(unit)};
}

Utf8Character next(const std::u32string& text, size_t offset) {
    return {text[offset], uint32_t(offset), 1, isCharacter(text[offset])};
}

void append(std::string& text, char32_t c) {
    if (c < 0x80) {
        text += char(c);
        return;
    }
    const int more = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
    // For U+20AC, more is 2: the lead byte becomes E2, and the loop adds 82 and AC.
    text += char(0xFF << (7 - more) | c >> 6 * more);
    for (int i = more - 1; i >= 0; --i) text += char(0x80 | (c >> 6 * i & 0x3F));
}

void append(std::u16string& text, char32_t c) {
    if (c < 0x10000) {
        text += char16_t(c);
    } else {
        // 0xD7C0 is 0xD800 less 0x40, the share of 0x10000 in c >> 10.
        text += char16_t(0xD7C0 + (c >> 10));
        text += char16_t(0xDC00 | (c & 0x3FF));
    }
}

void append(std::u32string& text, char32_t c) {
    text += c;
}

template <class From, class To>
bool convert(const From& from, To& to) {
    for (size_t offset = 0; offset < from.size();) {
        const Utf8Character character = next(from, offset);
        if (!character.valid) return false;
        append(to, character.codepoint);
        offset += character.length;
    }
    return true;
}

}  // namespace

Utf8Character decodeUtf8(std::string_view text, size_t offset) {
    const auto byte = [&](size_t i) { return uint8_t(text[i]); };
    const uint8_t lead = byte(offset);
    Utf8Character result{lead, uint32_t(offset), 1, true};
    if (lead < 0x80) return result;

    // The length stays at the bytes accepted so far, so a caller resumes at the byte that broke
    // the sequence: in E2 82 41, the 41 is then read as 'A'.
    const auto bad = [&] {
        result.codepoint = 0xFFFD;
        result.valid = false;
        return result;
    };
    if (lead < 0xC2 || lead > 0xF7) return bad();
    const uint32_t length = lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
    result.codepoint = lead & (0x7F >> length);
    for (; result.length < length; ++result.length) {
        const size_t i = offset + result.length;
        if (i >= text.size() || (byte(i) & 0xC0) != 0x80) return bad();
        result.codepoint = result.codepoint << 6 | (byte(i) & 0x3F);
    }
    // Indexed by length. E0 80 80 would spell 0 in three bytes; that is below 0x800 and refused.
    constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
    if (result.codepoint < kSmallest[length] || !isCharacter(result.codepoint)) return bad();
    return result;
}

std::vector<Utf8Character> decodeUtf8(std::string_view text) {
    std::vector<Utf8Character> characters;
    characters.reserve(text.size());
    for (size_t offset = 0; offset < text.size(); offset += characters.back().length) {
        characters.push_back(decodeUtf8(text, offset));
    }
    return characters;
}

bool IsValidUtf8(const std::string& text) {
    for (size_t offset = 0; offset < text.size();) {
        const Utf8Character character = decodeUtf8(text, offset);
        if (!character.valid) return false;
        offset += character.length;
    }
    return true;
}

bool ConvU8ToU16(const std::string& from, std::u16string& to) {
    return convert(from, to);
}
bool ConvU8ToU32(const std::string& from, std::u32string& to) {
    return convert(from, to);
}
bool ConvU16ToU8(const std::u16string& from, std::string& to) {
    return convert(from, to);
}
bool ConvU16ToU32(const std::u16string& from, std::u32string& to) {
    return convert(from, to);
}
bool ConvU32ToU8(const std::u32string& from, std::string& to) {
    return convert(from, to);
}
bool ConvU32ToU16(const std::u32string& from, std::u16string& to) {
    return convert(from, to);
}
