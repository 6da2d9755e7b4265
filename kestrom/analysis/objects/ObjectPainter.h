#pragma once

#include <opencv2/core.hpp>
#include <string>

// Draws what was found into a picture, to look at it.
namespace duzevuzuve {

const cv::Scalar& objectColour(int number);  // blue, green, red; they come again after 19

// Half the colour where the mask isn't 0. Its corner lies on the box's; what lies outside of the
// picture is left out.
void paintMask(cv::Mat& image, const cv::Rect2f& box, const cv::Mat& mask,
               const cv::Scalar& colour);
void paintBox(cv::Mat& image, const cv::Rect2f& box, const cv::Scalar& colour, int thickness);
// Above the box's left corner, as far as there is room.
void paintLabel(cv::Mat& image, const cv::Rect2f& box, const std::string& text,
                const cv::Scalar& ground, const cv::Scalar& ink);

}  // namespace duzevuzuve
