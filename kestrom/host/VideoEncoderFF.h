#pragma once

#include "kestrom/core/Export.h"
#include "kestrom/host/VideoDataEncoder.h"
#include "kestrom/media/encode/AVEncodedDataReceiver.h"

namespace duzevuzuve {

class AVStreamEncoder;
class SafeFilter;

// Delivers whole frames, made by one of the engine's stream encoders at 25 frames a second.
class KESTROM_API VideoEncoderFF : public VideoDataEncoder, private AVEncodedDataReceiver {
public:
    ~VideoEncoderFF() override;

    bool encodeData(const std::shared_ptr<platform::PixelBuffer>& picture,
                    bool forceKeyFrame) override;
    bool adjustBitRate(int64_t bitRate) override { return true; }
    bool stopEncoder() override;
    void closeEncoder() override;

protected:
    VideoEncoderFF();

    std::unique_ptr<SafeFilter> converter_;  // null: the encoder takes the pictures as they are
    std::unique_ptr<AVStreamEncoder> encoder_;

private:
    void onEncodedDataRecvCB(AVPacket* packet) override;

    int64_t pictures_ = 0;
};

class KESTROM_API VideoEncoderHW_FF : public VideoEncoderFF {
public:
    // Null when the device can't encode this.
    static std::unique_ptr<VideoEncoderHW_FF> create(const VideoEncoderParameter& param);
};

class KESTROM_API VideoEncoderSW_FF : public VideoEncoderFF {
public:
    static std::unique_ptr<VideoEncoderSW_FF> create(const VideoEncoderParameter& param);
};

}  // namespace duzevuzuve
