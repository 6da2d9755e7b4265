#include "kestrom/analysis/objects/CoreMlYoloDetector.h"

#include "kestrom/analysis/nn/Pictures.h"
#include "kestrom/core/TimeCost.h"

namespace duzevuzuve {
namespace {

constexpr int kBoxValues = 4;

}  // namespace

std::shared_ptr<YoloModelDetector> YoloModelDetector::createYoloModelDet(const std::string& path) {
    return std::make_shared<CoreMlYoloDetector>(path);
}

CoreMlYoloDetector::CoreMlYoloDetector(std::string path) : YoloModelDetector(std::move(path)) {
    pixelFormat_ = AV_PIX_FMT_BGRA;
}

bool CoreMlYoloDetector::buildInterpreter() {
    if (modelPath_.empty()) return false;  // nobody wants objects
    auto net = std::make_unique<nn::Net>();
    const bool loaded =
        net->loadParam(modelPath_ + "/model.param") && net->loadModel(modelPath_ + "/model.bin");
    if (!loaded || net->inputs().size() != 1 || net->outputs().empty()) {
        const std::string problem = loaded ? "it isn't for pictures" : net->error();
        av_log(nullptr, AV_LOG_ERROR, "Error loading CoreML model: %s\n", problem.c_str());
        return false;
    }
    const nn::Shape& shape = net->inputs()[0].shape;  // channels, height, width
    if (shape.size() == 3 && shape[1] > 0 && shape[2] > 0) {
        inputWidth_ = shape[2];
        inputHeight_ = shape[1];
    }
    net_ = std::move(net);
    return true;
}

void CoreMlYoloDetector::detect(AVFrame* frame, const OutputCallback& onOutput) {
    if (!net_ || frame->width != inputWidth_ || frame->height != inputHeight_) return;
    const TimeCost cost("coreml");
    const cv::Mat picture(frame->height, frame->width, CV_8UC4, frame->data[0],
                          static_cast<size_t>(frame->linesize[0]));
    input_.create(std::vector<int>{1, 3, frame->height, frame->width}, CV_32F);
    nn::writePicture(picture, {{{2, 1 / 255.f}, {1, 1 / 255.f}, {0, 1 / 255.f}}}, input_);
    if (!net_->run({{net_->inputs()[0].name, input_}}, {net_->outputs().back()}, outputs_)) {
        av_log(nullptr, AV_LOG_ERROR, "%s\n", net_->error().c_str());
        return;
    }
    const cv::Mat& output = outputs_[0];
    if (output.dims != 3 || output.size[1] <= kBoxValues) {
        av_log(nullptr, AV_LOG_ERROR, "The model's output holds no boxes\n");
        return;
    }
    cv::Mat candidates = output.reshape(1, output.size[1]).t();
    onOutput(frame->pts, candidates);
}

}  // namespace duzevuzuve
