/*
 * Keeps the two latest pictures of a film and runs a network on them to draw one between. After
 * load(), each setFrame() moves the last picture back one place. interp() then converts whichever
 * of the two has no tensor yet, has inference() run the network for the wanted moment, and hands
 * both pictures with the flow and mask to warpMixTwo().
 */
#include "kestrom/analysis/interpolation/VideoInterpContext.h"

#include <utility>

#include "kestrom/analysis/interpolation/RifeLayers.h"
#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

bool VideoInterpContext::load(const std::string& dir, const std::string& name) {
    registerRifeLayers(net_);
    const std::string path = dir + "/" + name;
    if (!net_.loadParam(path + ".param") || !net_.loadModel(path + ".bin"))
        return fail(net_.error());
    return (net_.computes("out0") && net_.computes("out1")) ||
           fail(path + ".param is no network that draws between pictures");
}

bool VideoInterpContext::setFrame(const AVFrame* frame) {
    std::swap(previous_, current_);
    current_.pts = frame->pts;
    // An empty tensor makes interp() convert the new picture. The swap has carried the older
    // picture's tensor along, so that one is used again for the next pair.
    current_.tensor.release();
    return av_frame_ref_safe(current_.picture.get(), frame) >= 0 || fail("there is no memory");
}

int64_t VideoInterpContext::getInterpPts(int i, int n) const {
    // Multiplies before dividing, or the fraction would be lost: between 0 and 40000, i = 1 of n =
    // 4 gives 10000, whereas 1 / 4 first would give 0. An n of 0 gives the earlier picture's time.
    return n == 0 ? previous_.pts : previous_.pts + (current_.pts - previous_.pts) * i / n;
}

bool VideoInterpContext::interp(int i, int n, AVFrame* out) {
    try {
        for (RifeFrame* frame : {&previous_, &current_})
            if (frame->tensor.empty() && !createRifeFrame(*frame, inferFilter_))
                return fail("a picture can't be converted");
        RifeInferenceResult motion;
        if (!inference(float(double(i) / n), motion)) return false;
        if (!warpMixTwo(previous_, current_, motion, out)) return fail("there is no memory");
        out->pts = getInterpPts(i, n);
        return true;
    } catch (const std::exception& problem) {  // no memory
        return fail(problem.what());
    }
}

bool VideoInterpContext::inference(float moment, RifeInferenceResult& out) {
    const cv::Mat& tensor = previous_.tensor;
    const int sizes[] = {1, 1, tensor.size[2], tensor.size[3]};
    timeStep_.create(4, sizes, CV_32F);
    timeStep_ = moment;
    std::vector<cv::Mat> outputs;
    if (!net_.run({{"in0", tensor}, {"in1", current_.tensor}, {"in2", timeStep_}}, {"out0", "out1"},
                  outputs))
        return fail(net_.error());
    out = {outputs[0], outputs[1]};
    // The flow must have the shape of an input, the mask that of the one-channel time plane.
    if (out.flow.size == tensor.size && out.mask.size == timeStep_.size) return true;
    return fail("the network's flow or mask has a wrong size");
}

bool VideoInterpContext::fail(std::string error) {
    error_ = std::move(error);
    return false;
}

}  // namespace duzevuzuve
