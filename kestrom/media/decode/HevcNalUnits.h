#pragma once

#include <cstdint>
#include <vector>

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// The types of an HEVC packet's NAL units, whether they stand behind lengths or start codes. Ends
// early where a unit runs past the packet.
std::vector<int> hevcNalTypes(const AVCodecParameters& stream, const AVPacket& packet);

constexpr bool isHevcIdr(int type) {
    return type == 19 || type == 20;
}
// Pictures that lead a random-access point and refer to what came before it.
constexpr bool isHevcRasl(int type) {
    return type == 8 || type == 9;
}
constexpr bool isHevcSlice(int type) {
    return type <= 9 || (type >= 16 && type <= 21);
}

}  // namespace duzevuzuve
