#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "platform/PixelBuffer.h"

// Media in a host's hands, with what is needed to make sense of it.
namespace duzevuzuve {

// Sound that knows its format.
struct AudioSampleBuffer {
    int sampleRate = 0;
    int channels = 0;
    std::vector<int16_t> samples;  // interleaved
};

// A picture with its timestamp.
struct VideoSampleBuffer {
    std::shared_ptr<platform::PixelBuffer> imageBuffer;
    int64_t pts = 0;  // us
};

// What a decoder must know of a video stream.
struct VideoFormatDescription {
    uint32_t codecType = 0;  // platform::fourCC("avc1") or "hvc1"
    int width = 0;
    int height = 0;
    std::vector<uint8_t> extradata;  // the avcC or hvcC record
};

// One coded picture.
struct EncodedSampleBuffer {
    std::shared_ptr<const VideoFormatDescription> format;
    std::span<const uint8_t> data;  // still its maker's
};

}  // namespace duzevuzuve
