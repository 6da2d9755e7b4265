#pragma once

#include <cstdint>

// Multiplies sample frames by a gain that grows by step from one to the next, and leaves the gain
// where the next call goes on. Backward starts at the last frame.
using RampFunction = void (*)(uint8_t* const* data, int first, int count, int channels,
                              bool forward, double step, double* gain);

// The ramp for an FFmpeg sample format; null for 8-bit and unknown ones.
RampFunction getRampFunction(int sampleFormat);
