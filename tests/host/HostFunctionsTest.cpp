/*
 * Checks how planar 4:2:0 pictures are repacked with interleaved chroma, and that sizes beyond the
 * given data, or negative ones, are refused.
 */
#include "kestrom/host/HostFunctions.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <numeric>
#include <vector>

TEST(HostFunctions, RefusesPicturesLargerThanTheyAreSaidToBe) {
    std::vector<char> planar(24);
    std::iota(planar.begin(), planar.end(), char(0));
    const std::unique_ptr<char, void (*)(void*)> nv12(YUV420_to_NV12(planar.data(), 16, 4, 4),
                                                      std::free);
    ASSERT_TRUE(nv12);
    // U is 16 to 19 and V is 20 to 23, so the pairs start 16, 20, then 17, 21.
    EXPECT_EQ(std::vector<char>(nv12.get() + 16, nv12.get() + 24),
              (std::vector<char>{16, 20, 17, 21, 18, 22, 19, 23}));
    EXPECT_FALSE(YUV420_to_NV21(planar.data(), 16, 40, 40));
    EXPECT_FALSE(YUV420_to_NV21(planar.data(), 16, -4, -4));
}
