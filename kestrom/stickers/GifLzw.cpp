#include "kestrom/stickers/GifLzw.h"

#include <array>
#include <cstring>

namespace XvSkia {
namespace {

constexpr int kMaxCodeSize = 12;
constexpr uint32_t kMaxCodes = 1 << kMaxCodeSize;

// A string of the dictionary lies where it was first written.
struct String {
    uint32_t start;
    uint32_t length;
};

// The source may run into the copy itself: a string that repeats. Writes up to 7 bytes too many.
void copyString(uint8_t* to, const uint8_t* from, uint32_t length) {
    if (to - from >= 8) {
        for (uint32_t i = 0; i < length; i += 8) std::memcpy(to + i, from + i, 8);
    } else {
        for (uint32_t i = 0; i < length; ++i) to[i] = from[i];
    }
}

}  // namespace

GifLzwResult decodeGifLzw(std::span<const uint8_t> data, int minimumCodeSize, uint8_t* indices,
                          size_t count) {
    if (minimumCodeSize >= kMaxCodeSize) return {0, true};
    const uint32_t clearCode = 1u << minimumCodeSize;
    const uint32_t endCode = clearCode + 1;

    std::array<String, kMaxCodes> dictionary;
    uint32_t nextCode = endCode + 1;
    int codeSize = minimumCodeSize + 1;
    String previous{0, 0};  // empty after a clear code

    const uint8_t* byte = data.data();
    const uint8_t* const end = byte + data.size();
    uint64_t bits = 0;
    int bitCount = 0;

    size_t written = 0;
    while (written < count) {
        if (bitCount < codeSize) {
            while (bitCount <= 56 && byte < end) {
                bits |= uint64_t(*byte++) << bitCount;
                bitCount += 8;
            }
            if (bitCount < codeSize) return {written, false};
        }
        const uint32_t code = uint32_t(bits) & ((1u << codeSize) - 1);
        bits >>= codeSize;
        bitCount -= codeSize;

        if (code == clearCode) {
            nextCode = endCode + 1;
            codeSize = minimumCodeSize + 1;
            previous.length = 0;
            continue;
        }
        if (code == endCode) return {written, true};

        // The previous string and the first index of this one, which follows it.
        if (previous.length > 0 && nextCode < kMaxCodes) {
            dictionary[nextCode++] = {previous.start, previous.length + 1};
            if (nextCode == 1u << codeSize && codeSize < kMaxCodeSize) ++codeSize;
        }
        if (code >= nextCode) return {written, true};

        previous.start = uint32_t(written);
        if (code < clearCode) {
            indices[written] = uint8_t(code);
            previous.length = 1;
        } else {
            copyString(indices + written, indices + dictionary[code].start,
                       dictionary[code].length);
            previous.length = dictionary[code].length;
        }
        written += previous.length;
    }
    return {count, false};
}

}  // namespace XvSkia
