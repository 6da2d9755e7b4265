#pragma once

#include "kestrom/playback/FFmpegEncodeConsumer.h"

namespace duzevuzuve {

class GifEncodeConsumer : public FFmpegEncodeConsumer {
public:
    using FFmpegEncodeConsumer::FFmpegEncodeConsumer;
    // Here already, because the encoder thread calls the hooks below.
    ~GifEncodeConsumer() override { endEncoding(); }

protected:
    std::unique_ptr<AVStreamEncoder> openEncoder() override;
    std::function<AVFramePtr()> readFrame(Graphic& graphic) override;
};

}  // namespace duzevuzuve
