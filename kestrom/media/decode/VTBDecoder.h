#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <set>

#include "kestrom/media/decode/AVStreamDecoder.h"
#include "platform/DecompressionSession.h"

namespace duzevuzuve {

// The device's own decoder. Opening fails at once where there is none for the stream. The device
// gives pictures in the order of decoding; here they are put into the order of showing.
class VTBDecoder : public AVStreamDecoder {
public:
    // Frames either hold the device's pixel buffers or are copied to memory.
    explicit VTBDecoder(bool keepPixelBuffers) : keepPixelBuffers_(keepPixelBuffers) {}
    ~VTBDecoder() override { VTBDecoder::closeInternal(); }

protected:
    bool openInternal() override;
    void closeInternal() override;
    int flushInternal() override;
    int sendInternal(const AVPacket* packet) override;
    int recvInternal(AVFrame* frame) override;

private:
    using Picture = platform::DecompressionSession::Picture;

    void learnDelay(int64_t pts);
    bool isLeadingOnly(const AVPacket& packet);
    int deliver(const Picture& picture, AVFrame* frame) const;

    const bool keepPixelBuffers_;
    std::unique_ptr<platform::DecompressionSession> session_;
    std::list<Picture> held_;  // in the order of decoding
    int delay_ = 0;            // how many are held back before one is shown
    bool delayKnown_ = false;
    std::multiset<int64_t> sentTimes_;  // the last ones, while the delay is being learnt
    int64_t lastPts_ = AV_NOPTS_VALUE;
    int64_t decoded_ = 0;  // since the start or the last flush
    bool seenIdr_ = false;
    bool draining_ = false;
};

}  // namespace duzevuzuve
