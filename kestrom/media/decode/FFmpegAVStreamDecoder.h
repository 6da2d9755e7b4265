#pragma once

#include <optional>

#include "kestrom/media/decode/AVStreamDecoder.h"
#include "kestrom/media/decode/TornBeginning.h"
#include "kestrom/media/decode/TornPictures.h"

namespace duzevuzuve {

// FFmpeg's software decoders.
class FFmpegAVStreamDecoder : public AVStreamDecoder {
public:
    ~FFmpegAVStreamDecoder() override;

    void spareUnreferenced(bool spare) override;

protected:
    bool openInternal() override;
    void closeInternal() override;
    int flushInternal() override;
    int sendInternal(const AVPacket* packet) override;
    int recvInternal(AVFrame* frame) override;

private:
    void begin();
    int receiveWhole(AVFrame* frame);

    AVCodecContext* codec_ = nullptr;
    std::optional<TornBeginning> beginning_;  // since a flush
    std::optional<TornPictures> torn_;        // until the first whole picture after a flush
    int64_t firstSent_ = AV_NOPTS_VALUE;      // the time of the first packet since then
    int64_t lastPts_ = AV_NOPTS_VALUE;
    int64_t step_ = 0;  // from the last frame to the one after it
};

}  // namespace duzevuzuve
