#pragma once

#include <string>
#include <vector>

namespace duzevuzuve {

// What the detection networks can name, by their class numbers: the 80 categories of COCO 2017.
extern const std::vector<std::string> yolo_classes;

// Empty for a number that isn't among them.
std::string yoloClassName(int label);

}  // namespace duzevuzuve
