#pragma once

#include <functional>
#include <memory>
#include <opencv2/core.hpp>
#include <vector>

#include "kestrom/analysis/nn/Params.h"

namespace nn {

class WeightFile;

using Shape = std::vector<int>;

inline Shape shapeOf(const cv::Mat& blob) {
    return {blob.size.p, blob.size.p + blob.dims};
}

// What one layer computes, for layers that OpenCV doesn't have. Blobs are continuous floats whose
// first dimension is always 1: a picture is 1 x channels x height x width.
class Layer {
public:
    virtual ~Layer() = default;

    // How many dimensions the outputs have, not counting the leading 1.
    virtual int outputRank(const std::vector<int>& inputRanks) const { return inputRanks.at(0); }

    // One shape for each output. Throws when the inputs don't fit; the run then fails.
    virtual std::vector<Shape> outputShapes(const std::vector<Shape>& inputs) const = 0;

    // The outputs are there already, in those shapes; only their values are missing.
    virtual void forward(const std::vector<cv::Mat>& inputs, std::vector<cv::Mat>& outputs) = 0;

    // Whether an output may lie on its input's memory.
    virtual bool inPlace() const { return false; }
};

// Reads what the layer needs from its line in the text file and, in order, from the weights.
using LayerCreator = std::function<std::unique_ptr<Layer>(const Params&, WeightFile&)>;

}  // namespace nn
