#include "kestrom/host/SSIM.h"

#include <opencv2/imgproc.hpp>

namespace {

constexpr int kWindow = 11;
constexpr float C1 = 6.5025F;   // (0.01 x 255)²: keeps dark pictures from dividing by 0
constexpr float C2 = 58.5225F;  // (0.03 x 255)²: and smooth ones

// The weighted mean around each pixel that has a whole window around it.
cv::Mat blur(const cv::Mat& picture) {
    constexpr int kEdge = kWindow / 2;
    cv::Mat all;
    cv::GaussianBlur(picture, all, {kWindow, kWindow}, 1.5);
    return all({kEdge, all.rows - kEdge}, {kEdge, all.cols - kEdge}).clone();
}

}  // namespace

cv::Scalar SSIM::computeSSIM(const cv::Mat& a, const cv::Mat& b) const {
    if (a.type() != CV_32F || b.type() != CV_32F || a.size() != b.size() || a.rows < kWindow ||
        a.cols < kWindow)
        return {};
    const cv::Mat meanA = blur(a), meanB = blur(b);
    const cv::Mat meanAA = meanA.mul(meanA), meanBB = meanB.mul(meanB), meanAB = meanA.mul(meanB);
    const cv::Mat varianceA = blur(a.mul(a)) - meanAA, varianceB = blur(b.mul(b)) - meanBB;
    const cv::Mat covariance = blur(a.mul(b)) - meanAB;

    const cv::Mat structure = 2 * covariance + C2, spread = varianceA + varianceB + C2;
    const cv::Mat likeness = (2 * meanAB + C1).mul(structure) / (meanAA + meanBB + C1).mul(spread);
    return {cv::mean(likeness)[0], cv::mean(structure / spread)[0]};
}
