#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <opencv2/core.hpp>
#include <string>

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// A network that marks objects in a picture with boxes: buildInterpreter() once, then detect() for
// each picture, converted to the size and format that it wants. One thread at a time.
class YoloModelDetector {
public:
    // Not built yet.
    static std::shared_ptr<YoloModelDetector> createYoloModelDet(const std::string& path);
    // Decoders leave the GPU to the network then.
    static bool IsGpuDelegateSupported() { return true; }

    explicit YoloModelDetector(std::string path) : modelPath_(std::move(path)) {}
    virtual ~YoloModelDetector() = default;

    virtual bool buildInterpreter() = 0;
    virtual bool isBuilded() const = 0;
    virtual void resetInterpreter() = 0;

    // Hands over the frame's time and a row for each candidate: centre, width and height in pixels
    // of the input, then a score for each class. Calls nothing when the network fails.
    using OutputCallback = std::function<void(int64_t pts, cv::Mat& candidates)>;
    virtual void detect(AVFrame* frame, const OutputCallback& onOutput) = 0;

    int inputWidth() const { return inputWidth_; }
    int inputHeight() const { return inputHeight_; }
    AVPixelFormat pixelFormat() const { return pixelFormat_; }

protected:
    const std::string modelPath_;
    int inputWidth_ = 640;
    int inputHeight_ = 640;
    AVPixelFormat pixelFormat_ = AV_PIX_FMT_RGB24;
};

}  // namespace duzevuzuve
