#pragma once

#include <memory>

#include "kestrom/core/AVPtr.h"

namespace duzevuzuve {

// Finds damage in the packets of a stream that is copied, at a fraction of what decoding it all
// costs: sound is decoded, pictures are searched for what no encoder writes. A few foreign bytes in
// the midst of a picture stay unseen.
class PacketCheck {
public:
    explicit PacketCheck(const AVCodecParameters& stream);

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
    std::unique_ptr<AVCodecContext, CodecDeleter> sound_;  // null where that can't be damaged
    AVFramePtr frame_ = newAVFrame();
};

}  // namespace duzevuzuve
