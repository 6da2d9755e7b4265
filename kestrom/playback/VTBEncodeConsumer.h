#pragma once

#include "kestrom/playback/FFmpegEncodeConsumer.h"

namespace duzevuzuve {

// Encodes on the device's own encoder, from pixel buffers that the GPU fills.
class VTBEncodeConsumer : public FFmpegEncodeConsumer {
public:
    using FFmpegEncodeConsumer::FFmpegEncodeConsumer;
    // Here already, because the encoder thread calls the hooks below.
    ~VTBEncodeConsumer() override { endEncoding(); }

protected:
    std::unique_ptr<AVStreamEncoder> openEncoder() override;
    std::function<AVFramePtr()> readFrame(Graphic& graphic) override;
    const char* getCodecName() const override { return "videotoolbox"; }
    const char* getErrorEvent() const override { return "hwVencodeError"; }
};

}  // namespace duzevuzuve
