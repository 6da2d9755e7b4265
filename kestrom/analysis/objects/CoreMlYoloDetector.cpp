/*
 * Finds objects in BGRA frames with a network read from a folder. buildInterpreter() loads the
 * network, then runs it once on a black picture, which proves the output's layout and also
 * allocates input_. detect() relies on both: it fills input_ from the frame, runs the network and
 * hands one row for each candidate to the callback. A network that fails either step is dropped,
 * so net_ being set after buildInterpreter() means that the model can be used.
 */
#include "kestrom/analysis/objects/CoreMlYoloDetector.h"

#include "kestrom/analysis/nn/Pictures.h"
#include "kestrom/analysis/objects/YoloClasses.h"
#include "kestrom/core/TimeCost.h"

namespace duzevuzuve {
namespace {

constexpr int kBoxValues = 4;
constexpr int kLongestSide = 4096;

}  // namespace

std::shared_ptr<YoloModelDetector> YoloModelDetector::createYoloModelDet(const std::string& path) {
    return std::make_shared<CoreMlYoloDetector>(path);
}

CoreMlYoloDetector::CoreMlYoloDetector(std::string path) : YoloModelDetector(std::move(path)) {
    pixelFormat_ = AV_PIX_FMT_BGRA;
}

bool CoreMlYoloDetector::buildInterpreter() {
    if (modelPath_.empty()) return false;  // nobody wants objects
    std::string problem = load();
    // Only after load() succeeded: tryOut() needs net_ with its one input, and the width and
    // height that load() may have set.
    if (problem.empty()) problem = tryOut();
    if (problem.empty()) return true;
    av_log(nullptr, AV_LOG_ERROR, "Error loading CoreML model: %s\n", problem.c_str());
    // load() has already set net_, even if it failed; without this isBuilded() would answer true.
    resetInterpreter();
    return false;
}

std::string CoreMlYoloDetector::load() {
    net_ = std::make_unique<nn::Net>();
    if (!net_->loadParam(modelPath_ + "/model.param") ||
        !net_->loadModel(modelPath_ + "/model.bin")) {
        return net_->error();
    }
    if (net_->inputs().size() != 1 || net_->outputs().empty()) {
        return modelPath_ + " isn't for pictures";
    }
    const nn::Shape& shape = net_->inputs()[0].shape;  // channels, height, width
    if (shape.size() == 3 && shape[1] > 0 && shape[2] > 0) {
        // Bounds what tryOut() allocates: 3 x 4096 x 4096 floats are about 200 MB.
        if (std::max(shape[1], shape[2]) > kLongestSide)
            return modelPath_ + " has too large an input";
        // A file that doesn't name its size leaves both as they were, and tryOut() shows whether
        // the model accepts them.
        inputWidth_ = shape[2];
        inputHeight_ = shape[1];
    }
    return "";
}

// On a black picture. Exports are often made for one size, and don't name it.
std::string CoreMlYoloDetector::tryOut() {
    input_ = cv::Mat(nn::Shape{1, 3, inputHeight_, inputWidth_}, CV_32F, cv::Scalar(0));
    if (!run()) {
        return cv::format("%s fails at %d x %d pixels; does its Input layer name its size? (%s)",
                          modelPath_.c_str(), inputWidth_, inputHeight_, net_->error().c_str());
    }
    const nn::Shape shape = nn::shapeOf(outputs_[0]);
    const int rows = kBoxValues + static_cast<int>(yolo_classes.size());
    // Four box values and 80 classes make 84 rows. Another number would mean other classes, and
    // detect()'s rows would be misread.
    if (shape.size() == 3 && shape[1] == rows) return "";
    std::string sizes = "1";
    for (size_t i = 1; i < shape.size(); ++i) sizes += " x " + std::to_string(shape[i]);
    return cv::format("%s gives %s values instead of 1 x %d x candidates", modelPath_.c_str(),
                      sizes.c_str(), rows);
}

bool CoreMlYoloDetector::run() {
    return net_->run({{net_->inputs()[0].name, input_}}, {net_->outputs().back()}, outputs_);
}

void CoreMlYoloDetector::detect(AVFrame* frame, const OutputCallback& onOutput) {
    // Frames aren't scaled here: one of another size is dropped without calling onOutput.
    if (!net_ || frame->width != inputWidth_ || frame->height != inputHeight_) return;
    const TimeCost cost("coreml");
    // Wraps the frame's memory without a copy; linesize is the step because rows may be padded.
    const cv::Mat picture(frame->height, frame->width, CV_8UC4, frame->data[0],
                          static_cast<size_t>(frame->linesize[0]));
    // In BGRA channel 2 is red and 0 is blue, so the order here is red, green, blue. The factor
    // brings 0 to 255 into 0 to 1.
    nn::writePicture(picture, {{{2, 1 / 255.f}, {1, 1 / 255.f}, {0, 1 / 255.f}}}, input_);
    if (!run()) {
        av_log(nullptr, AV_LOG_ERROR, "%s\n", net_->error().c_str());
        return;
    }
    const cv::Mat& output = outputs_[0];
    // 1 x 84 x n is seen as 84 rows of n and then turned to n rows of 84. The turned matrix has
    // its own memory, so the next run can't change it.
    cv::Mat candidates = output.reshape(1, output.size[1]).t();
    onOutput(frame->pts, candidates);
}

}  // namespace duzevuzuve
