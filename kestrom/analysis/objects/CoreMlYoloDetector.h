#pragma once

#include <vector>

#include "kestrom/analysis/nn/Net.h"
#include "kestrom/analysis/objects/YoloModelDetector.h"

namespace duzevuzuve {

// Runs a model that lies as model.param and model.bin in a folder. Its one input is a picture whose
// size the file may name, its last output 1 x 84 x candidates: a box and a score for each class.
class CoreMlYoloDetector : public YoloModelDetector {
public:
    explicit CoreMlYoloDetector(std::string path);

    bool buildInterpreter() override;
    bool isBuilded() const override { return net_ != nullptr; }
    void resetInterpreter() override { net_.reset(); }
    void detect(AVFrame* frame, const OutputCallback& onOutput) override;

private:
    // Each answers what is wrong with the model; empty when nothing is.
    std::string load();
    std::string tryOut();
    bool run();  // from input_ to outputs_

    std::unique_ptr<nn::Net> net_;
    cv::Mat input_;
    std::vector<cv::Mat> outputs_;
};

}  // namespace duzevuzuve
