#pragma once

#include <array>
#include <opencv2/core.hpp>
#include <vector>

namespace nn {

// What a network wants as one of its channels.
struct Channel {
    int from;  // of the picture's
    float factor;
    float shift = 0;
};

// Writes a picture with 8 bits a channel into a blob of 1 x 3 x height x width, with its corner at
// `corner`. What lies around it stays.
void writePicture(const cv::Mat& picture, const std::array<Channel, 3>& channels, cv::Mat& blob,
                  cv::Point corner = {});

// Between which two old pixels a new one lies when a row or column gets another length.
struct Place {
    int first, second;
    float share;  // of the second

    static std::vector<Place> all(int from, int to, bool alignCorners = false);
};

}  // namespace nn
