#pragma once

#include <cstdint>
#include <fstream>
#include <opencv2/core.hpp>
#include <string>

namespace nn {

// The numbers of all layers, one after the other in the order of the text file. Reading more than
// the file has throws.
class WeightFile {
public:
    explicit WeightFile(const std::string& path);

    // Four bytes before the numbers say whether they are stored with 32 or 16 bits.
    cv::Mat tagged(const std::vector<int>& shape);
    cv::Mat plain(const std::vector<int>& shape);

private:
    void take(void* to, uint64_t bytes);

    std::ifstream file_;
    uint64_t left_ = 0;  // bytes
};

}  // namespace nn
