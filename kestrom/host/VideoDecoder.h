#pragma once

#include <cstdint>
#include <memory>

#include "kestrom/core/Export.h"
#include "kestrom/host/VideoDecoderHW_H264.h"

// The counterpart of VideoEncoder: decodes bare H.264 with the decoder that the host chooses. One
// thread at a time; the delegate is called on it.
class KESTROM_API VideoDecoder : public duzevuzuve::VideoDecoderDelegate,
                                 public std::enable_shared_from_this<VideoDecoder> {
public:
    static std::shared_ptr<VideoDecoder> create();

    std::weak_ptr<duzevuzuve::VideoDecoderDelegate> delegate;

    enum ID : int64_t { kDevice = 1 };

    // Always true: an unknown id changes nothing. A new decoder takes the place of the one before.
    bool createDecoderWithID(int64_t id);
    // As those of VideoDecoderHW_H264; without a decoder they do nothing.
    void decodeData(const uint8_t* data, size_t size);
    void decodeByte(const uint8_t* data, size_t size);
    void closeDecoder();

    void DecodeOutputData(const std::shared_ptr<platform::PixelBuffer>& picture) override;

private:
    VideoDecoder() = default;

    std::unique_ptr<duzevuzuve::VideoDecoderHW_H264> videoDecoder_;
};
