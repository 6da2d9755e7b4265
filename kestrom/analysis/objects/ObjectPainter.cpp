/*
 * Paints tracked objects onto a picture with 8 bits for each of blue, green and red. The functions
 * share no state and change the image in place, so a later call covers an earlier one.
 */
#include "kestrom/analysis/objects/ObjectPainter.h"

#include <algorithm>
#include <iterator>
#include <opencv2/imgproc.hpp>

namespace duzevuzuve {

const cv::Scalar& objectColour(int number) {
    static const cv::Scalar kColours[] = {
        {67, 54, 244},  {30, 99, 233},  {39, 176, 156},  {58, 183, 103}, {81, 181, 63},
        {150, 243, 33}, {169, 244, 3},  {188, 212, 0},   {150, 136, 0},  {175, 80, 76},
        {195, 74, 139}, {220, 57, 205}, {235, 59, 255},  {193, 7, 255},  {152, 0, 255},
        {87, 34, 255},  {85, 72, 121},  {158, 158, 158}, {125, 139, 96}};
    // Number 20 gives entry 1. The cast keeps the index in range for negative numbers too: a plain
    // -1 % 19 would be -1.
    return kColours[static_cast<unsigned>(number) % std::size(kColours)];
}

void paintMask(cv::Mat& image, const cv::Rect2f& box, const cv::Mat& mask,
               const cv::Scalar& colour) {
    const int left = static_cast<int>(box.x), top = static_cast<int>(box.y);
    const int bottom = std::min(top + mask.rows, image.rows);
    const int right = std::min(left + mask.cols, image.cols);
    // With left at -3, x starts at 0 and reads column 3 of the mask, so the visible part stays in
    // place. A box wholly outside makes the loops empty.
    for (int y = std::max(top, 0); y < bottom; ++y) {
        const uint8_t* inside = mask.ptr<uint8_t>(y - top);
        auto* pixels = image.ptr<cv::Vec3b>(y);
        for (int x = std::max(left, 0); x < right; ++x) {
            if (!inside[x - left]) continue;
            for (int i = 0; i < 3; ++i) {
                // A value of 100 under a colour of 200 becomes 150.
                pixels[x][i] = static_cast<uint8_t>(pixels[x][i] * 0.5 + colour[i] * 0.5);
            }
        }
    }
}

void paintBox(cv::Mat& image, const cv::Rect2f& box, const cv::Scalar& colour, int thickness) {
    cv::rectangle(image, cv::Rect(box), colour, thickness);
}

void paintLabel(cv::Mat& image, const cv::Rect2f& box, const std::string& text,
                const cv::Scalar& ground, const cv::Scalar& ink) {
    constexpr int kFont = cv::FONT_HERSHEY_SIMPLEX;
    constexpr double kScale = 0.5;
    int baseline = 0;
    const cv::Size size = cv::getTextSize(text, kFont, kScale, 1, &baseline);
    // Without room above the box the label stays at the top edge and covers part of the box.
    const int y = std::max(0, static_cast<int>(box.y - static_cast<float>(size.height) -
                                               static_cast<float>(baseline)));
    int x = static_cast<int>(box.x);
    // In a picture 640 wide, a text of 60 pixels for a box at 600 moves to 580.
    if (x + size.width > image.cols) x = image.cols - size.width;
    cv::rectangle(image, cv::Rect(x, y, size.width, size.height + baseline), ground, cv::FILLED);
    // putText takes the left end of the baseline, not the top corner; the strip below it, baseline
    // high, holds the tails of letters such as g.
    cv::putText(image, text, {x, y + size.height}, kFont, kScale, ink);
}

}  // namespace duzevuzuve
