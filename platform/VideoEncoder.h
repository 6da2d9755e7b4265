#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/Export.h"
#include "platform/PixelBuffer.h"

namespace platform {

struct VideoEncoderSetting {
    bool hevc = false;  // else H.264
    int width = 0;
    int height = 0;
    int frameRate = 30;
    int64_t bitRate = 1000000;  // bit/s, on average
    int keyFrameInterval = 30;  // frames, at most
    int maxBFrames = 0;
    int refs = 1;
    int threads = 0;      // 0: its own choice
    std::string profile;  // "baseline", "main", "high", "main10"; empty: the encoder's choice
    ColorAttachments colors;
};

struct EncodedPicture {
    std::vector<uint8_t> data;  // NAL units with start codes, without parameter sets
    int64_t pts = 0;            // us
    int64_t dts = 0;
    bool keyFrame = false;
};

// The device's own H.264 and HEVC encoder: it takes pictures as they come from the GPU and looks
// at no later one to code the present. One thread at a time.
class PLATFORM_API VideoEncoder {
public:
    // Null when the device has no encoder to give, or none for this setting.
    static std::unique_ptr<VideoEncoder> open(const VideoEncoderSetting& setting);
    // What an unavailable one is like: for trying out the engine's way around it.
    static void setAvailable(bool available) { available_ = available; }

    ~VideoEncoder();

    const std::vector<uint8_t>& parameterSets() const { return parameterSets_; }
    void setBitRate(int64_t bitRate);

    bool encode(const std::shared_ptr<PixelBuffer>& picture, int64_t ptsUs, bool keyFrame = false);
    // No more pictures follow; the rest can be taken.
    bool finish();
    std::optional<EncodedPicture> takePicture();

private:
    struct Codec;

    VideoEncoder(std::unique_ptr<Codec> codec);

    static inline std::atomic<bool> available_{true};

    std::unique_ptr<Codec> codec_;
    std::vector<uint8_t> parameterSets_;
};

}  // namespace platform
