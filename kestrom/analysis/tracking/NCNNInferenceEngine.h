#pragma once

#include <cstdint>
#include <functional>
#include <opencv2/core.hpp>
#include <string>
#include <vector>

#include "kestrom/analysis/nn/Net.h"

namespace inference_backend {

struct NCNNOptimizerParams {
    bool swapRB = false;  // pictures come with blue first; the network wants red first
    std::string inputName;
    std::vector<int32_t> inputDimensions;  // pictures, channels, height, width
    std::vector<std::string> outputNames;
};

// Shows pictures to a network that was trained on photos with the usual mean and contrast, and says
// in the log what it does.
class NCNNInferenceEngine {
public:
    explicit NCNNInferenceEngine(const NCNNOptimizerParams& params) : params_(params) {}

    // Takes "INFO", "WARN" or "ERROR" and the message, in place of the engine's log.
    using LogCallback = std::function<void(const std::string& level, const std::string& message)>;
    void set_log_callback(LogCallback callback) { logCallback_ = std::move(callback); }

    bool load_model(const std::string& paramPath, const std::string& binPath);
    // The outputs that the network has, in order; none when it fails. The picture has three
    // channels of 8 bits and any size.
    std::vector<std::vector<float>> forward(const cv::Mat& image);

private:
    void log(const std::string& level, const std::string& message) const;
    void toBlob(const cv::Mat& image);

    const NCNNOptimizerParams params_;
    nn::Net net_;
    std::vector<std::string> outputNames_;  // without those that the network lacks
    LogCallback logCallback_;
    cv::Mat resized_, blob_;  // kept, because there are many small pictures in each frame
    std::vector<cv::Mat> outputs_;
};

}  // namespace inference_backend
