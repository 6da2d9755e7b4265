#pragma once

#include <chrono>
#include <cstdint>
#include <memory>

#include "kestrom/core/AVDataQueueThreadSafe.h"
#include "kestrom/core/PlayPeriod.h"
#include "kestrom/media/decode/AVDecodedDataReceiver.h"
#include "kestrom/media/decode/AVStreamDecoder.h"

namespace duzevuzuve {

// Pumps packets from one queue through a decoder into a queue of frames, for a thread that does
// nothing else. Frames carry the play period of their packets. Sources pump for themselves: this
// waits for another consumer.
class AVStreamDecoderRender : private AVDecodedDataReceiver {
public:
    using Packets = AVDataQueueThreadSafe<AVPacket>;
    using Frames = AVDataQueueThreadSafe<AVFrame>;

    // The decoder must outlive the pump.
    AVStreamDecoderRender(AVStreamDecoder* decoder, std::shared_ptr<Packets> input,
                          std::shared_ptr<Frames> output);

    // One step, which waits as long as the queues do. False when this period's decoding has ended.
    bool decode();

private:
    void onDecodedDataRecvCB(AVFrame* frame) override { output_->pushSafe(frame, period_); }
    void startPeriod(const PlayPeriod& period);
    void flushEOF();

    AVStreamDecoder* const decoder_;
    const std::shared_ptr<Packets> input_;
    const std::shared_ptr<Frames> output_;
    AVPacketPtr pending_;
    PlayPeriod period_;
    int loops_ = 0;
    std::chrono::duration<double> cost_{0};
};

}  // namespace duzevuzuve
