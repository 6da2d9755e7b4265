#pragma once

#include <vector>

#include "kestrom/core/Export.h"
#include "platform/DecompressionSession.h"

namespace duzevuzuve {

class VideoDecoderDelegate {
public:
    virtual ~VideoDecoderDelegate() = default;
    virtual void DecodeOutputData(const std::shared_ptr<platform::PixelBuffer>& picture) = 0;
};

// Decodes bare H.264 on the device's own decoder, one NAL unit at a time. Pictures reach the
// delegate before the call returns; none do where no platform::DecompressionSession is installed.
class KESTROM_API VideoDecoderHW_H264 {
public:
    void createDecoder() { created_ = true; }
    void closeDecoder() { created_ = false; }
    // One NAL unit behind a start code of four bytes.
    void decodeData(const uint8_t* data, size_t size);
    // NAL units as an MP4 file has them, each behind its length in four bytes. The parameter sets
    // must have come through decodeData().
    void decodeByte(const uint8_t* data, size_t size);

    std::weak_ptr<VideoDecoderDelegate> delegate;

private:
    bool startDecode();

    bool created_ = false;
    std::vector<uint8_t> sps_;  // with start codes, as is the next
    std::vector<uint8_t> pps_;
    std::unique_ptr<platform::DecompressionSession> session_;
};

}  // namespace duzevuzuve
