/*
 * Packs a mask into run lengths and unpacks it again; runs go on across the ends of rows, and even
 * positions are outside, odd ones inside.
 */
#include "kestrom/analysis/objects/Mask.h"

#include <algorithm>

namespace duzevuzuve {

Mask::Mask(const cv::Mat& pixels) {
    if (pixels.empty()) return;
    const auto runs = std::make_shared<Runs>();
    runs->size = pixels.size();
    bool inside = false;
    uint32_t length = 0;
    for (int y = 0; y < pixels.rows; ++y) {
        const auto* row = pixels.ptr<uint8_t>(y);
        for (int x = 0; x < pixels.cols; ++x) {
            if ((row[x] != 0) != inside) {
                // The row 0 0 1 1 0 becomes 2, 2. If the first pixel is inside, a length of 0
                // comes first and keeps the alternation.
                runs->lengths.push_back(length);
                length = 0;
                inside = !inside;
            }
            ++length;
            runs->area += inside;
        }
    }
    // A last run outside isn't stored, as pixels() starts from zeros.
    if (inside) runs->lengths.push_back(length);
    runs->lengths.shrink_to_fit();
    runs_ = runs;
}

cv::Mat Mask::pixels() const {
    if (!runs_) return {};
    cv::Mat result = cv::Mat::zeros(runs_->size, CV_8U);
    uint8_t* at = result.data;
    for (size_t i = 0; i < runs_->lengths.size(); ++i) {
        if (i % 2 != 0) std::fill_n(at, runs_->lengths[i], 1);
        at += runs_->lengths[i];
    }
    return result;
}

}  // namespace duzevuzuve
