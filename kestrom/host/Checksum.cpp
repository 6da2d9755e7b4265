#include "kestrom/host/Checksum.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string>

#include "kestrom/core/FFmpeg.h"

namespace {

constexpr auto kCrc8Table = [] {
    std::array<uint8_t, 256> table{};
    for (int i = 0; i < 256; i++) {
        int crc = i;
        for (int bit = 0; bit < 8; bit++) crc = crc & 0x80 ? crc << 1 ^ 0x31 : crc << 1;
        table[i] = uint8_t(crc);
    }
    return table;
}();

constexpr auto kCrc16Table = [] {
    std::array<uint16_t, 256> table{};
    for (int i = 0; i < 256; i++) {
        int crc = i;
        for (int bit = 0; bit < 8; bit++) crc = crc & 1 ? crc >> 1 ^ 0xA001 : crc >> 1;
        table[i] = uint16_t(crc);
    }
    return table;
}();

uint16_t crc16(uint16_t crc, const void* data, size_t len) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    for (size_t i = 0; bytes && i < len; i++) crc = update_crc_16(crc, bytes[i]);
    return crc;
}

bool isAlphabet(const char* alphabet) {
    return alphabet && std::strlen(alphabet) >= 2;
}

uint64_t toNumber(const char* code, const char* alphabet) {
    const uint64_t base = std::strlen(alphabet);
    uint64_t value = 0;
    for (; *code; code++) {
        const char* found = std::strchr(alphabet, *code);
        if (!found) av_log(nullptr, AV_LOG_ERROR, "wmcrc characterIndex error\n");
        value = value * base + (found ? uint64_t(found - alphabet) : base);
    }
    return value;
}

char* toCode(uint64_t value, const char* alphabet) {
    const uint64_t base = std::strlen(alphabet);
    std::string code;
    for (; value; value /= base) code += alphabet[value % base];
    std::reverse(code.begin(), code.end());
    return av_strdup(code.c_str());
}

std::array<uint8_t, 8> bigEndian(uint64_t value) {
    std::array<uint8_t, 8> bytes{};
    for (int i = 7; i >= 0; i--, value >>= 8) bytes[i] = uint8_t(value);
    return bytes;
}

}  // namespace

uint8_t update_crc_8(uint8_t crc, uint8_t byte) {
    return kCrc8Table[crc ^ byte];
}
uint16_t update_crc_16(uint16_t crc, uint8_t byte) {
    return uint16_t(crc >> 8 ^ kCrc16Table[(crc ^ byte) & 0xFF]);
}

uint8_t crc_8(const void* data, size_t len) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    uint8_t crc = 0;
    for (size_t i = 0; bytes && i < len; i++) crc = update_crc_8(crc, bytes[i]);
    return crc;
}

uint16_t crc_16(const void* data, size_t len) {
    return crc16(0, data, len);
}
uint16_t crc_modbus(const uint8_t* data, size_t len) {
    return crc16(0xFFFF, data, len);
}

int encoder_with_crc(const char* code, const char* alphabet, int use16Bits, char** out) {
    constexpr size_t kLongestCode = 16;
    *out = nullptr;
    if (!code || std::strlen(code) > kLongestCode || !isAlphabet(alphabet)) return 0;
    const uint64_t value = toNumber(code, alphabet);
    const auto bytes = bigEndian(value);
    if (use16Bits) {
        const uint16_t crc = crc_16(bytes.data() + 2, 6);
        *out = toCode(value << 16 | (crc & 0xFFU) << 8 | crc >> 8, alphabet);
    } else {
        *out = toCode(value << 8 | crc_8(bytes.data() + 1, 7), alphabet);
    }
    return 0;
}

int check_crc(const char* code, const char* alphabet, int use16Bits) {
    if (!code || !isAlphabet(alphabet)) return 0;
    const auto bytes = bigEndian(toNumber(code, alphabet));
    if (!use16Bits) return crc_8(bytes.data(), bytes.size()) == 0;
    const uint16_t crc = crc_16(bytes.data(), bytes.size());
    av_log(nullptr, AV_LOG_INFO, "wmcrc crc16= %d ,sizeof(uint64_t) = %d\n", crc,
           int(bytes.size()));
    return crc == 0;
}

int origincode(const char* code, const char* alphabet, int use16Bits, char** out) {
    *out = nullptr;
    if (code && isAlphabet(alphabet))
        *out = toCode(toNumber(code, alphabet) >> (use16Bits ? 16 : 8), alphabet);
    return 0;
}

char* strrev(char* text) {
    if (text) std::reverse(text, text + std::strlen(text));
    return text;
}
