#pragma once

#include <map>
#include <memory>
#include <opencv2/dnn.hpp>
#include <string>
#include <vector>

#include "kestrom/analysis/nn/Layer.h"

namespace nn {

struct LayerLine;

// A network as OpenCV has it, built layer by layer in the order of the file.
class Graph {
public:
    // One output of one of OpenCV's layers. The rank doesn't count the leading 1.
    struct Blob {
        int layer = 0;
        int output = 0;
        int rank = 3;
    };
    using Blobs = std::vector<Blob>;

    // A layer that OpenCV has, with one output.
    Blob add(const std::string& type, cv::dnn::LayerParams settings, const Blobs& inputs, int rank);
    // One that it doesn't have.
    Blobs add(std::unique_ptr<Layer> layer, const Blobs& inputs, size_t outputs = 1);

    // Blobs by their names in the file.
    void setInputs(const std::vector<std::string>& names, const std::vector<int>& ranks);
    void name(const std::string& name, Blob blob);
    bool has(const std::string& name) const { return blobs_.contains(name); }
    Blob blob(const std::string& name) const { return blobs_.at(name); }

    void run(const std::map<std::string, cv::Mat>& inputs, const std::vector<std::string>& wanted,
             std::vector<cv::Mat>& outputs);

private:
    void checkShapes(const std::map<std::string, cv::Mat>& inputs);

    std::vector<std::unique_ptr<Layer>> ownLayers_;  // longer than the network, which calls them
    cv::dnn::Net net_;
    std::vector<std::string> inputs_;
    std::vector<cv::dnn::MatShape> inputShapes_;  // of the last run
    std::map<std::string, Blob> blobs_;
};

}  // namespace nn
