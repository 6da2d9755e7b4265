#pragma once

#include "kestrom/media/encode/AVStreamEncoder.h"
#include "platform/VideoEncoder.h"

namespace duzevuzuve {

// The device's own encoder, for frames that carry a platform pixel buffer.
class FFmpegVTBEncoder : public AVStreamEncoder {
public:
    void close() override { encoder_.reset(); }

protected:
    bool onOpen(const EncSetting& setting) override;
    int send(AVFrame* frame) override;
    int receive(AVPacket* packet) override;

private:
    std::unique_ptr<platform::VideoEncoder> encoder_;
    bool ended_ = false;
};

}  // namespace duzevuzuve
