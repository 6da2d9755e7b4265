#pragma once

#include <array>

#include "kestrom/core/Export.h"
#include "kestrom/host/VideoDataEncoder.h"

// Encodes the pictures of a camera to bare H.264 with the encoders that the host chooses. All of
// them get every picture; the delegate hears of what each one makes of it.
class KESTROM_API VideoEncoder : public duzevuzuve::VideoEncoderDelegate,
                                 public std::enable_shared_from_this<VideoEncoder> {
public:
    static std::shared_ptr<VideoEncoder> create();
    ~VideoEncoder() override { closeEncoder(); }

    std::weak_ptr<duzevuzuve::VideoEncoderDelegate> delegate;

    enum ID : int64_t { kSoftware = 0, kDevice = 1, kDeviceByFFmpeg = 2 };

    // False when there is no such encoder, or it can't encode this. A new one takes the place of
    // its like.
    bool createEncoderWithID(int64_t id, const duzevuzuve::VideoEncoderParameter& wanted);
    // False when one of the encoders fails.
    bool encodeData(const std::shared_ptr<platform::PixelBuffer>& picture, bool forceKeyFrame);
    bool stopEncoder();  // delivers what is still inside
    void closeEncoder();

    void EncodeOutputData(const uint8_t* data, size_t size, bool isKeyFrame) override;

private:
    VideoEncoder() = default;

    template <class F>
    bool all(F f) {
        bool good = true;
        for (const ID id : {kDevice, kDeviceByFFmpeg, kSoftware})
            if (encoders_[id]) good = f(*encoders_[id]) && good;
        return good;
    }

    std::array<std::unique_ptr<duzevuzuve::VideoDataEncoder>, 3> encoders_;  // by ID
};
