#pragma once

#include <opencv2/core.hpp>

#include "kestrom/core/Export.h"

// How much a picture is like another one.
class KESTROM_API Metric {
public:
    virtual ~Metric() = default;
    virtual float compute(const cv::Mat& a, const cv::Mat& b) = 0;
};

// By structure, as people see it: 1 for the same picture. Both are grey floats from 0 to 255, of
// one size and at least 11 pixels wide and high; for others the answer is 0.
class KESTROM_API SSIM : public Metric {
public:
    float compute(const cv::Mat& a, const cv::Mat& b) override {
        return float(computeSSIM(a, b)[0]);
    }
    // The likeness, and its part without the brightness.
    cv::Scalar computeSSIM(const cv::Mat& a, const cv::Mat& b) const;
};
