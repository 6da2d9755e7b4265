#pragma once

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// Tells from a film's packets when whoever begins to decode among them has a whole picture. Mostly
// that is the key frame itself. Live streams in H.264 may have none behind their first: what they
// mark as such only begins to renew the picture, some of its blocks with each frame.
class PictureRefresh {
public:
    // Where pictures are stored in another order than they are shown in, a decoder loses some of
    // the first ones, which refer to earlier ones. What they would have renewed comes with the next
    // renewal.
    enum class Want { kWhole, kFlawless };
    PictureRefresh(const AVCodecParameters& stream, Want want) : stream_(&stream), want_(want) {}

    // Takes the next packet, until it answers that its picture is the one.
    bool completes(const AVPacket& packet);
    // Whether the packets since the first renewal are needed. Those before a key frame aren't.
    bool hasBegun() const { return begun_ > 0; }

private:
    const AVCodecParameters* stream_;
    Want want_;
    int begun_ = 0;           // renewals
    int missing_ = 0;         // pictures for others to refer to, until this one is complete
    bool reordered_ = false;  // there are pictures that no other refers to
};

}  // namespace duzevuzuve
