#pragma once

#include <cstdint>

#include "kestrom/core/AVPtr.h"

namespace duzevuzuve {

// A packet on its way from a reader to a decoder.
struct AVPacketWithMetadata {
    AVPacketPtr packet = newAVPacket();
    int64_t wraps = 0;  // passes of a looping clip that ended since the last seek
    int64_t clipTime = AV_NOPTS_VALUE;

    // Ready to be read into, also after it was moved away.
    void reset() {
        if (packet) {
            av_packet_unref(packet.get());
        } else {
            packet = newAVPacket();
        }
        wraps = 0;
        clipTime = AV_NOPTS_VALUE;
    }
};

}  // namespace duzevuzuve
