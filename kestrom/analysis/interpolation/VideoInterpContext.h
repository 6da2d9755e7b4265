#pragma once

#include <memory>
#include <string>

#include "kestrom/analysis/interpolation/RifeFrame.h"
#include "kestrom/analysis/nn/Net.h"

namespace duzevuzuve {

// Draws new pictures between two neighbours of a film, with a network of the RIFE family:
//     in0, in1    the neighbours, 1 x 4 x height x width: red, green, blue and a 1
//     in2         the moment between them, from 0 to 1, in every pixel
//     out0, out1  the flow and the mask of RifeInferenceResult
class VideoInterpContext {
public:
    // Reads name.param and name.bin in that folder.
    bool load(const std::string& dir, const std::string& name);
    // The film's next picture, in planar 4:2:0; all have one size. Keeps a reference.
    bool setFrame(const AVFrame* frame);
    // The picture at i / n of the way from the picture before the last one to the last.
    bool interp(int i, int n, AVFrame* out);
    int64_t getInterpPts(int i, int n) const;

    const std::string& error() const { return error_; }  // why one of them was false

private:
    bool inference(float moment, RifeInferenceResult& out);
    bool fail(std::string error);

    nn::Net net_;
    std::unique_ptr<SafeFilter> inferFilter_;
    RifeFrame previous_, current_;
    cv::Mat timeStep_;
    std::string error_;
};

}  // namespace duzevuzuve
