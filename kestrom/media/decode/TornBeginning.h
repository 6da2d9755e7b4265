#pragma once

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// An HEVC film that was cut out of a longer one may begin with pictures that refer to some before
// the cut. Their decoder makes grey ones of them without a word, so it gets none of them. That of
// H.264 marks such pictures: see TornPictures.
class TornBeginning {
public:
    explicit TornBeginning(const AVCodecParameters& stream)
        : lasts_(stream.codec_id == AV_CODEC_ID_HEVC) {}

    // Takes the film's packets from where decoding begins.
    bool contains(const AVPacket& packet) {
        constexpr int kLongestGroup = 300;  // pictures; some live streams have no second key frame
        lasts_ = lasts_ && !(packet.flags & AV_PKT_FLAG_KEY) && ++count_ <= kLongestGroup;
        return lasts_;
    }

private:
    bool lasts_;
    int count_ = 0;
};

}  // namespace duzevuzuve
