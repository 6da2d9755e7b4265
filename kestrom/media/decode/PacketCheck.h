#pragma once

#include <cstdint>
#include <deque>
#include <memory>

#include "kestrom/core/AVPtr.h"
#include "kestrom/media/decode/DamageWatch.h"

namespace duzevuzuve {

// Finds damage in a stream that nobody decodes, or whose decoder patches it up without a word.
// Sound is decoded here; pictures are only read, on threads of their own, and not put together
// where their decoder can leave that out.
class PacketCheck {
public:
    explicit PacketCheck(const AVCodecParameters& stream);

    // In the order of the file, with the packet's time in microseconds. Damage may show some
    // packets later.
    void onRead(const AVPacket& packet, int64_t us);
    // The next packet belongs to another recording, which was joined to this one.
    void onBegin();
    // No more packets are wanted, though the stream may go on.
    void onEnd(bool goesOn);
    bool damaged() const { return watch_.damaged(); }

private:
    void decode(const AVPacket* packet);  // null: what is still in work
    void onDecoded(bool damaged, int64_t us, int64_t packetUs = DamageWatch::kUntold);

    struct CodecDeleter {
        void operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
    };
    std::unique_ptr<AVCodecContext, CodecDeleter> codec_;  // null where nothing is to be decoded
    AVFramePtr frame_ = newAVFrame();
    // Times of the packets that the decoder's threads have, at most. The first is the next to come
    // out or to fail.
    std::deque<int64_t> inWork_;
    DamageWatch watch_;
};

}  // namespace duzevuzuve
