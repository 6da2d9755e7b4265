/*
 * Brings pictures into the form that a network reads, and works out how pixels map when a length
 * changes. writePicture turns interleaved bytes into separate planes of floats.
 */
#include "kestrom/analysis/nn/Pictures.h"

#include <algorithm>

namespace nn {

// The blob must already have its size and have room for the picture at the corner, as nothing is
// allocated or checked here.
void writePicture(const cv::Mat& picture, const std::array<Channel, 3>& channels, cv::Mat& blob,
                  cv::Point corner) {
    const int step = picture.channels();
    cv::parallel_for_({0, 3 * picture.rows}, [&](const cv::Range& range) {
        for (int i = range.start; i < range.end; ++i) {
            const int channel = i / picture.rows, y = i % picture.rows;
            const auto [from, factor, shift] = channels[channel];
            const uint8_t* row = picture.ptr<uint8_t>(y) + from;
            float* to = blob.ptr<float>(0, channel, corner.y + y) + corner.x;
            for (int x = 0; x < picture.cols; ++x) {
                to[x] = static_cast<float>(row[x * step]) * factor + shift;
            }
        }
    });
}

// With aligned corners the first and last pixels meet: 3 to 5 gives 0, 0.5, 1, 1.5, 2. Otherwise
// pixel centres are matched: 4 to 2 gives 0.5 and 2.5. A single pixel can't use the first way,
// which would divide by zero.
std::vector<Place> Place::all(int from, int to, bool alignCorners) {
    std::vector<Place> result;
    result.reserve(to);
    const double step =
        alignCorners && to > 1 ? (from - 1.0) / (to - 1) : static_cast<double>(from) / to;
    for (int i = 0; i < to; ++i) {
        const double at =
            std::clamp(alignCorners ? i * step : (i + 0.5) * step - 0.5, 0.0, from - 1.0);
        const int first = static_cast<int>(at);
        // At the last old pixel there is no next one, so it stands in for both.
        result.push_back({first, std::min(first + 1, from - 1), static_cast<float>(at - first)});
    }
    return result;
}

}  // namespace nn
