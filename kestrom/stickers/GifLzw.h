#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace XvSkia {

constexpr size_t kGifLzwLongestString = 4096;
// What decodeGifLzw may write behind the pixels it was asked for.
constexpr size_t kGifLzwSlack = kGifLzwLongestString + 8;

struct GifLzwResult {
    size_t pixels;
    bool corrupt;
};

// Decodes up to `count` colour indices of a GIF frame. Stops early where the data end or make no
// sense.
GifLzwResult decodeGifLzw(std::span<const uint8_t> data, int minimumCodeSize, uint8_t* indices,
                          size_t count);

}  // namespace XvSkia
