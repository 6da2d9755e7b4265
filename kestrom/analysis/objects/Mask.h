#pragma once

#include <cstdint>
#include <memory>
#include <opencv2/core.hpp>
#include <vector>

namespace duzevuzuve {

// Which pixels belong to an object, in a few bytes a row: a film has thousands of them. Copies
// share their memory.
class Mask {
public:
    Mask() = default;
    explicit Mask(const cv::Mat& pixels);  // 8 bits, 0 outside of the object

    bool empty() const { return !runs_; }
    int area() const { return runs_ ? runs_->area : 0; }
    cv::Mat pixels() const;  // 1 inside, 0 outside

private:
    struct Runs {
        cv::Size size;
        int area = 0;
        std::vector<uint32_t> lengths;  // pixels outside, inside, outside..., row after row
    };
    std::shared_ptr<const Runs> runs_;
};

}  // namespace duzevuzuve
