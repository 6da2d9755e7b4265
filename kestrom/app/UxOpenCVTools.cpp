/*
 * Finds the box around the content of an RGBA picture by turning it grey and bounding the pixels
 * that aren't zero.
 */
#include "kestrom/app/UxOpenCVTools.h"

#include <limits>
#include <opencv2/imgproc.hpp>

std::array<UxVec2, 4> UxOpenCVTools::getContoursRect(const platform::Image& image) {
    cv::Rect box;
    if (!image.rgba.empty()) {
        // Wraps the picture's pixels without a copy; the cast is needed for that, and they are
        // only read.
        const cv::Mat pixels(image.height, image.width, CV_8UC4,
                             const_cast<uint8_t*>(image.rgba.data()));
        cv::Mat grey;
        cv::cvtColor(pixels, grey, cv::COLOR_RGBA2GRAY);
        box = cv::boundingRect(grey);  // of all that isn't black
    }
    constexpr float kLargest = std::numeric_limits<float>::max();
    const float left = box.empty() ? kLargest : float(box.x);
    const float top = box.empty() ? kLargest : float(box.y);
    // The last column inside the box: x 10 and width 5 give 14.
    const float right = box.empty() ? 0 : float(box.x + box.width - 1);
    const float bottom = box.empty() ? 0 : float(box.y + box.height - 1);
    return {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
}
