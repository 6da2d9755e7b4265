#pragma once

#include <opencv2/core.hpp>

#include "kestrom/core/AVPtr.h"
#include "kestrom/media/filter/SafeFilter.h"

// The work around the network, on this machine's processor.
namespace duzevuzuve {

// A picture of the film, and what the network sees of it.
struct RifeFrame {
    int64_t pts = AV_NOPTS_VALUE;       // us
    AVFramePtr picture = newAVFrame();  // planar 4:2:0
    // Red, green, blue and a 1, from 0 to 1. The picture fills `inferSize` from the top left
    // corner; zeros bring the sides to multiples of 32. Empty until the network needs it.
    cv::Mat tensor;
    cv::Size inferSize;
};

// How the pixels of two pictures move to a moment between them.
struct RifeInferenceResult {
    cv::Mat flow;  // x and y into the first picture, x and y into the second; in tensor pixels
    cv::Mat mask;  // the first one's share
};

// Makes the tensor. The filter is made for the first picture; all of a film have one size.
bool createRifeFrame(RifeFrame& frame, std::unique_ptr<SafeFilter>& filter);

// The picture at that moment, in full size. False when there is no memory for it.
bool warpMixTwo(const RifeFrame& first, const RifeFrame& second, const RifeInferenceResult& motion,
                AVFrame* out);

}  // namespace duzevuzuve
