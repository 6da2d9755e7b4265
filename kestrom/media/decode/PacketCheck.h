#pragma once

#include <memory>

#include "kestrom/core/AVPtr.h"

namespace duzevuzuve {

// Finds damage in the packets of a stream, at a fraction of what decoding it all costs: sound is
// decoded, pictures are searched for what no encoder writes. A few foreign bytes in the midst of a
// picture stay unseen. Decoders patch up many holes without a word, so they need it, too.
class PacketCheck {
public:
    // Who decodes the sound himself needn't have it done here.
    explicit PacketCheck(const AVCodecParameters& stream, bool decodeSound = true);

    // Ask in the order of the file.
    bool isDamaged(const AVPacket& packet);

private:
    bool isDamagedSound(const AVPacket& packet);
    bool isDamagedPicture(const AVPacket& packet) const;

    struct CodecDeleter {
        void operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
    };
    const AVCodecID codec_;
    const int lengthSize_;                                 // of NAL units
    std::unique_ptr<AVCodecContext, CodecDeleter> sound_;  // null where nothing is to be decoded
    AVFramePtr frame_ = newAVFrame();
};

}  // namespace duzevuzuve
