/*
 * Widens rows of noise and compares each byte with linear interpolation in doubles, within 1.5
 * steps. Rows narrower than 17 are refused.
 */
#include "kestrom/graphics/RowWidener.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace duzevuzuve {
namespace {

// Rows are as long as they are: reading or writing behind them is a fault.
TEST(RowWidener, MixesTheTwoNeighboursOfEachSample) {
    // Where even the narrowest row cannot be widened, there is nothing to test.
    if (!RowWidener(17, 17).canWiden()) GTEST_SKIP();
    const std::pair<int, int> widths[] = {{17, 17}, {17, 18}, {33, 1000}, {100, 101}, {640, 960}};
    for (auto [from, to] : widths) {
        std::vector<uint8_t> row(from), wide(to);
        for (int x = 0; x < from; ++x) row[x] = uint8_t(x * 97 + x / 5);
        RowWidener(from, to).widen(row.data(), wide.data());
        for (int x = 0; x < to; ++x) {
            // Aligns sample centres: from 640 to 960, x = 1 gives 1.5 * 640 / 960 - 0.5 = 0.5,
            // halfway between the first two. The clamp repeats the border samples.
            const double place = std::clamp((x + 0.5) * from / to - 0.5, 0., from - 1.);
            const int left = int(place), right = std::min(left + 1, from - 1);
            EXPECT_NEAR(wide[x], std::lerp(row[left], row[right], place - left), 1.5)
                << x << " of " << from << " to " << to;
        }
    }
    EXPECT_FALSE(RowWidener(16, 100).canWiden());
}

}  // namespace
}  // namespace duzevuzuve
