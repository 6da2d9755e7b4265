#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "platform/PixelBuffer.h"

namespace duzevuzuve {

struct VideoEncoderParameter {
    int ProfileLevel = 1;
    int Width = 0;
    int Height = 0;
    uint32_t Type = platform::fourCC("avc1");
    int64_t BitRate = 1048576;  // bit/s
    int FrameRate = 15;
    int MaxKeyFrameInterval = 240;  // seconds
    bool AllowFrameReordering = false;
};

class VideoEncoderDelegate {
public:
    virtual ~VideoEncoderDelegate() = default;
    // H.264 data that begins with a start code, lent for the call.
    virtual void EncodeOutputData(const uint8_t* data, size_t size, bool isKeyFrame) = 0;
};

// Encodes pictures to bare H.264 for a host that sends or stores it itself. One thread at a time;
// the delegate is called on it.
class VideoDataEncoder {
public:
    virtual ~VideoDataEncoder() = default;

    virtual bool encodeData(const std::shared_ptr<platform::PixelBuffer>& picture,
                            bool forceKeyFrame) = 0;
    virtual bool adjustBitRate(int64_t bitRate) = 0;
    // Delivers what is still inside.
    virtual bool stopEncoder() = 0;
    virtual void closeEncoder() = 0;

    std::weak_ptr<VideoEncoderDelegate> delegate;

protected:
    void deliver(const uint8_t* data, size_t size, bool isKeyFrame) const {
        if (const auto receiver = delegate.lock())
            receiver->EncodeOutputData(data, size, isKeyFrame);
    }
};

}  // namespace duzevuzuve
