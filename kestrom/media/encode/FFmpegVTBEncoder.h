#pragma once

#include "kestrom/media/encode/AVStreamEncoder.h"
#include "platform/PixelBufferPool.h"
#include "platform/VideoEncoder.h"

namespace duzevuzuve {

// The device's own encoder. Frames that carry a platform pixel buffer are handed on, those in
// memory (YUV 4:2:0) are copied into one.
class FFmpegVTBEncoder : public AVStreamEncoder {
public:
    void close() override { encoder_.reset(); }

protected:
    bool onOpen(const EncSetting& setting) override;
    int send(AVFrame* frame) override;
    int receive(AVPacket* packet) override;

private:
    std::shared_ptr<platform::PixelBuffer> toPixelBuffer(const AVFrame* frame);

    std::unique_ptr<platform::VideoEncoder> encoder_;
    std::unique_ptr<platform::PixelBufferPool> pool_;  // for frames in memory
    bool forceIdr_ = false;                            // frames may ask for a key frame
    bool ended_ = false;
};

}  // namespace duzevuzuve
