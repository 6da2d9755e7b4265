/*
 * Compares grey and noise pictures for which the similarity is known or can be bounded.
 */
#include "kestrom/host/SSIM.h"

#include <gtest/gtest.h>

TEST(SSIM, TellsHowMuchPicturesAreAlike) {
    SSIM ssim;
    const auto grey = [](float value, int side = 32) {
        return cv::Mat(side, side, CV_32F, cv::Scalar(value));
    };
    cv::Mat noise(32, 32, CV_32F), other(32, 32, CV_32F);
    cv::RNG random(1);
    random.fill(noise, cv::RNG::UNIFORM, 0, 255);
    random.fill(other, cv::RNG::UNIFORM, 0, 255);
    EXPECT_EQ(ssim.compute(noise, noise), 1);
    // 11 by 11 is still accepted, while 10 by 10 gives 0 below.
    EXPECT_EQ(ssim.compute(grey(7, 11), grey(7, 11)), 1);
    // Flat pictures leave only the luminance term, (2 * 0 * 255 + C1) / (0 + 255² + C1), with C1 =
    // (0.01 * 255)² = 6.5025.
    EXPECT_NEAR(ssim.compute(grey(0), grey(255)), 6.5025 / (255 * 255 + 6.5025), 1e-6);
    EXPECT_NEAR(ssim.compute(noise, other), 0, 0.1);
    EXPECT_GT(ssim.compute(noise, noise * 0.9F), 0.9);
    // Brighter by the same everywhere: the structure is unchanged.
    const cv::Scalar brighter = ssim.computeSSIM(noise, noise + 50);
    EXPECT_NEAR(brighter[1], 1, 1e-3);
    EXPECT_LT(brighter[0], 0.97);
    // Too small, or of two sizes.
    EXPECT_EQ(ssim.compute(grey(1, 10), grey(1, 10)), 0);
    EXPECT_EQ(ssim.compute(grey(1), grey(1, 31)), 0);
}
