#pragma once

#include "kestrom/core/Export.h"
#include "kestrom/host/VideoDataEncoder.h"
#include "platform/VideoEncoder.h"

namespace duzevuzuve {

// The device's own encoder, for live video: every NAL unit is delivered by itself, and the
// parameter sets again before each key frame.
class KESTROM_API VideoEncoderHW_Apple : public VideoDataEncoder {
public:
    // Null when the device can't encode this.
    static std::unique_ptr<VideoEncoderHW_Apple> create(const VideoEncoderParameter& param);

    bool encodeData(const std::shared_ptr<platform::PixelBuffer>& picture,
                    bool forceKeyFrame) override;
    bool adjustBitRate(int64_t bitRate) override;
    bool stopEncoder() override;
    void closeEncoder() override { session_ = nullptr; }

private:
    void deliverPictures();
    void deliverNalUnits(const std::vector<uint8_t>& data, bool isKeyFrame) const;

    std::unique_ptr<platform::VideoEncoder> session_;
    int64_t frameTime_ = 0;  // us from one picture to the next
    int64_t pictures_ = 0;
};

}  // namespace duzevuzuve
