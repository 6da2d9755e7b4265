#pragma once

#include <map>
#include <memory>
#include <opencv2/core.hpp>
#include <string>
#include <vector>

#include "kestrom/analysis/nn/Layer.h"
#include "kestrom/analysis/nn/ParamFile.h"

namespace nn {

class Graph;

// A network from the two files that ncnn's tools write: its layers as text (.param) and their
// weights (.bin). OpenCV computes it on all cores; one thread at a time uses a network.
//
//     nn::Net net;
//     if (!net.loadParam("a.param") || !net.loadModel("a.bin")) return net.error();
//     std::vector<cv::Mat> outputs;
//     net.run({{"in0", picture}}, {"out0", "out1"}, outputs);
class Net {
public:
    struct Input {
        std::string name;
        Shape shape;  // without the leading 1, 0 where the file leaves a size open
    };

    Net();
    ~Net();

    // For layers of the caller's own, by their type in the file. Before loading.
    void registerLayer(const std::string& type, LayerCreator creator);

    // Each begins anew and is false when the file can't be used.
    bool loadParam(const std::string& path);
    bool loadModel(const std::string& path);

    // What the text file says; there after loadParam.
    const std::vector<Input>& inputs() const { return inputs_; }
    const std::vector<std::string>& outputs() const { return outputs_; }  // that no layer reads

    // Whether a blob of that name can be wanted; there after loadModel.
    bool computes(const std::string& name) const;
    // Blobs are floats in 1 x channels x height x width. The wanted ones keep their values until
    // the next run. False when anything doesn't fit.
    bool run(const std::map<std::string, cv::Mat>& inputs, const std::vector<std::string>& wanted,
             std::vector<cv::Mat>& outputs);

    // What went wrong last, as a sentence.
    const std::string& error() const { return error_; }

private:
    std::map<std::string, LayerCreator> creators_;
    std::vector<LayerLine> lines_;
    std::vector<Input> inputs_;
    std::vector<std::string> outputs_;
    std::unique_ptr<Graph> graph_;  // there after loadModel
    std::string error_;
};

}  // namespace nn
