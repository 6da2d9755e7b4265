/*
 * Runs pictures through an ncnn network and returns its outputs as plain lists of floats.
 * load_model() has to succeed first, because it reads the network and settles which outputs are
 * asked for; forward() then scales and normalises the picture in toBlob(), runs the network and
 * copies the results. The buffers are members that the next call overwrites, so two threads must
 * not call forward() on the same engine at once.
 */
#include "kestrom/analysis/tracking/NCNNInferenceEngine.h"

#include <filesystem>
#include <opencv2/imgproc.hpp>

#include "kestrom/analysis/nn/Pictures.h"
#include "kestrom/core/FFmpeg.h"

namespace inference_backend {
namespace {

// Of the channels in the order that the network wants, 0 to 255.
constexpr float kMeans[] = {123.675f, 116.28f, 103.53f};
constexpr float kDeviations[] = {58.395f, 57.12f, 57.375f};

}  // namespace

void NCNNInferenceEngine::log(const std::string& level, const std::string& message) const {
    if (logCallback_) {
        logCallback_(level, message);
        return;
    }
    // Any level besides ERROR and WARN is logged as information.
    const int avLevel = level == "ERROR"  ? AV_LOG_ERROR
                        : level == "WARN" ? AV_LOG_WARNING
                                          : AV_LOG_INFO;
    av_log(nullptr, avLevel, "[BoTSORT][NCNN] %s\n", message.c_str());
}

bool NCNNInferenceEngine::load_model(const std::string& paramPath, const std::string& binPath) {
    log("INFO", "Loading ncnn model from:");
    log("INFO", "  param: " + paramPath);
    log("INFO", "  bin: " + binPath);
    const auto missing = [&](const char* kind, const std::string& path) {
        // With an error code exists() doesn't throw, and a path that can't be looked up counts as
        // missing.
        std::error_code error;
        if (std::filesystem::exists(path, error)) return false;
        log("ERROR", std::string(kind) + " file not found: " + path);
        return true;
    };
    if (missing("Param", paramPath) || missing("Bin", binPath)) return false;
    if (!net_.loadParam(paramPath)) {
        log("ERROR", "Failed to load param file. " + net_.error());
        return false;
    }
    if (!net_.loadModel(binPath)) {
        log("ERROR", "Failed to load bin file. " + net_.error());
        return false;
    }
    // Cleared so that a second load doesn't add to the first. A lacking output doesn't fail the
    // load, but the later ones move up: of a, b and c without b, c is at index 1 in the result of
    // forward().
    outputNames_.clear();
    for (const std::string& name : params_.outputNames) {
        if (net_.computes(name)) {
            outputNames_.push_back(name);
        } else {
            log("ERROR", "Failed to extract output: " + name);
        }
    }
    log("INFO", "Model loaded successfully");
    return true;
}

std::vector<std::vector<float>> NCNNInferenceEngine::forward(const cv::Mat& image) {
    if (params_.inputDimensions.size() < 4) {
        log("ERROR", "Invalid input dimensions in config");
        return {};
    }
    // OpenCV reports a bad picture by throwing, whereas net_ reports by its return value, hence
    // the two ways to fail.
    try {
        toBlob(image);
    } catch (const cv::Exception& problem) {
        log("ERROR", std::string("Exception during inference: ") + problem.what());
        return {};
    }
    if (!net_.run({{params_.inputName, blob_}}, outputNames_, outputs_)) {
        log("ERROR", "Exception during inference: " + net_.error());
        return {};
    }
    std::vector<std::vector<float>> result;
    for (const cv::Mat& output : outputs_) {
        // Flattened and copied, since outputs_ is reused by the next run.
        result.emplace_back(output.ptr<float>(), output.ptr<float>() + output.total());
    }
    return result;
}

// Puts the picture into blob_ in the network's size, channels and range.
void NCNNInferenceEngine::toBlob(const cv::Mat& image) {
    const int height = params_.inputDimensions[2], width = params_.inputDimensions[3];
    const cv::Mat* source = &image;
    if (image.rows != height || image.cols != width) {
        // Stretches the picture to fit, without keeping its proportions.
        cv::resize(image, resized_, {width, height}, 0, 0, cv::INTER_LINEAR);
        source = &resized_;
    }
    blob_.create(std::vector<int>{1, 3, height, width}, CV_32F);
    std::array<nn::Channel, 3> channels;
    for (int i = 0; i < 3; ++i) {
        // (value - mean) / deviation, written as a factor and an offset. In the first channel 255
        // becomes 4.367 - 2.118 = 2.249. With swapRB, channel 0 is read from channel 2 of the
        // picture.
        channels[i] = {params_.swapRB ? 2 - i : i, 1 / kDeviations[i], -kMeans[i] / kDeviations[i]};
    }
    nn::writePicture(*source, channels, blob_);
}

}  // namespace inference_backend
