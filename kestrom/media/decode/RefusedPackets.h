#pragma once

#include <algorithm>

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// Counts the packets that a decoder refuses, to tell a damaged spot, which is skipped, from a
// stream that can't be decoded.
class RefusedPackets {
public:
    static constexpr int kLongStretch = 50;  // in a row: about a second

    // A video that was cut within a GOP can't be decoded up to its first key frame: that is no
    // damage, however long it lasts.
    void onPacket(const AVPacket& packet) { begun_ |= (packet.flags & AV_PKT_FLAG_KEY) != 0; }
    void onRefused() {
        refused_ = true;
        if (begun_) longest_ = std::max(longest_, ++inRow_);
    }
    void onFrame() {
        begun_ = decoded_ = true;
        inRow_ = 0;
    }

    bool hadLongStretch() const { return longest_ >= kLongStretch; }
    // Ask at the end: a decoder's first frame comes some packets late.
    bool leftNothing() const { return refused_ && !decoded_; }

private:
    bool begun_ = false;
    bool refused_ = false;
    bool decoded_ = false;
    int inRow_ = 0;
    int longest_ = 0;
};

}  // namespace duzevuzuve
