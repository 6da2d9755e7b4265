#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kestrom/core/FFmpeg.h"

// H.264 and HEVC packets are a row of NAL units, each behind its length or a start code.
namespace duzevuzuve {

using NalUnit = std::span<const uint8_t>;

// The bytes that tell a length in the stream's packets; 0 for start codes.
int nalLengthSize(const AVCodecParameters& stream);

// The units of a packet. Ends early where one runs past it.
std::vector<NalUnit> splitNalUnits(NalUnit data, int lengthSize);
void appendNalUnit(std::vector<uint8_t>& packet, NalUnit unit, int lengthSize);
// The unit's bytes as the codec means them. Inside it, a filling 3 keeps them from looking like a
// start code.
std::vector<uint8_t> withoutFilling(NalUnit unit);

// Encoders of HEVC call their parameter sets number 0. This makes it 15, in the sets and in the
// pictures that use them, so that a film can keep those of two encoders side by side.
std::vector<uint8_t> withSetsRenamed(NalUnit unit);

// Whether nothing from there on refers to what was before, nor is numbered on from there.
bool isTrueKeyFrame(const AVCodecParameters& stream, const AVPacket& packet);

}  // namespace duzevuzuve
