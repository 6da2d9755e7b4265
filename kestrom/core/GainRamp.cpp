#include "kestrom/core/GainRamp.h"

#include <type_traits>

#include "kestrom/core/FFmpeg.h"

namespace {

// Integers are truncated, not clamped: a ramp runs between silence and the full sound.
template <typename T>
T amplified(T sample, double gain) {
    if constexpr (std::is_integral_v<T>) return static_cast<T>(static_cast<int64_t>(sample * gain));
    return sample * static_cast<T>(gain);
}

template <typename T, bool kPlanar>
void fadeSamples(uint8_t* const* data, int first, int count, int channels, bool forward,
                 double step, double* gain) {
    for (int i = 0; i < count; i++, *gain += step) {
        const int frame = forward ? first + i : first + count - 1 - i;
        for (int channel = 0; channel < channels; channel++) {
            T* plane = reinterpret_cast<T*>(data[kPlanar ? channel : 0]);
            T& sample = plane[kPlanar ? frame : frame * channels + channel];
            sample = amplified(sample, *gain);
        }
    }
}

}  // namespace

RampFunction getRampFunction(int sampleFormat) {
    switch (sampleFormat) {
        case AV_SAMPLE_FMT_S16:
            return fadeSamples<int16_t, false>;
        case AV_SAMPLE_FMT_S32:
            return fadeSamples<int32_t, false>;
        case AV_SAMPLE_FMT_FLT:
            return fadeSamples<float, false>;
        case AV_SAMPLE_FMT_DBL:
            return fadeSamples<double, false>;
        case AV_SAMPLE_FMT_S16P:
            return fadeSamples<int16_t, true>;
        case AV_SAMPLE_FMT_S32P:
            return fadeSamples<int32_t, true>;
        case AV_SAMPLE_FMT_FLTP:
            return fadeSamples<float, true>;
        case AV_SAMPLE_FMT_DBLP:
            return fadeSamples<double, true>;
        default:
            return nullptr;
    }
}
