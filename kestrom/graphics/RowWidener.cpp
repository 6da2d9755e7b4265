/*
 * Precomputes in the constructor which samples to mix for a given pair of widths, then applies
 * that plan to any number of rows. The output is handled in groups of 16 bytes, so a row needs no
 * scalar remainder. Rows must be as long as the widths given.
 */
#include "kestrom/graphics/RowWidener.h"

#include <libyuv/cpu_id.h>

#include <algorithm>
#include <cstring>

#ifdef __x86_64__
#define KESTROM_SHUFFLES gnu::target("ssse3")
#else
#define KESTROM_SHUFFLES maybe_unused
#endif

namespace duzevuzuve {

RowWidener::RowWidener(int from, int to) {
    constexpr int kGroup = sizeof(Bytes);
    if (from <= kGroup || !libyuv::TestCpuFlag(libyuv::kCpuHasSSSE3)) return;
    for (int start = 0; start < to; start += kGroup) {
        // The last group may begin within the one before it: none reads or writes behind a row.
        Group group{0, std::min(start, to - kGroup), {}, {}};
        for (int i = 0; i < kGroup; ++i) {
            // Maps centre to centre: from 20 to 40, output 1 lies at 1.5 * 20 / 40 - 0.5 = 0.25,
            // so its right neighbour weighs 64 of 256.
            const double place = std::max((group.to + i + 0.5) * from / to - 0.5, 0.);
            const int left = std::min(int(place), from - 2);
            // Moves the group back near the end, so that its 17 samples stay inside the row.
            if (i == 0) group.from = std::min(left, from - kGroup - 1);
            group.left[i] = uint8_t(left - group.from);
            group.right[i] = uint8_t(std::min((place - left) * 256, 255.));
        }
        groups_.push_back(group);
    }
}

[[KESTROM_SHUFFLES]] void RowWidener::widen(const uint8_t* from, uint8_t* to) const {
    using Words [[gnu::vector_size(32)]] = uint16_t;
    for (const Group& group : groups_) {
        const auto neighbours = [&](int side) {
            Bytes samples;
            std::memcpy(&samples, from + group.from + side, sizeof(samples));
            return __builtin_shuffle(samples, group.left);
        };
        const Words left = __builtin_convertvector(neighbours(0), Words);
        const Words right = __builtin_convertvector(neighbours(1), Words);
        const Words share = __builtin_convertvector(group.right, Words);
        // The largest sum, 255 * 256 + 128 = 65408, still fits in 16 bits.
        const Bytes mixed =
            __builtin_convertvector((left * (256 - share) + right * share + 128) >> 8, Bytes);
        std::memcpy(to + group.to, &mixed, sizeof(mixed));
    }
}

}  // namespace duzevuzuve
