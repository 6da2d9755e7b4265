#pragma once

#include <algorithm>

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// Some AVI and Ogg files have empty packets among their audio, which decoders take for an error or
// for the end. The Ogg demuxer even gives them a duration when it counts back from the end of a
// page, so that the timestamps of the others come out too early, by seconds, and never too late.
class EmptyAudioPackets {
public:
    // Takes every packet of a stream since the last seek, with the demuxer's own timestamps, and
    // mends those. Whether the packet is to be left out.
    bool skips(AVPacket& packet, const AVCodecParameters& stream) {
        if (stream.codec_type != AVMEDIA_TYPE_AUDIO) return false;
        if (packet.size == 0) {
            mends_ = stream.codec_id == AV_CODEC_ID_VORBIS;
            return true;
        }
        if (packet.pts == AV_NOPTS_VALUE) return false;
        if (mends_ && packet.pts < next_) packet.pts = packet.dts = next_;
        next_ = std::max<int64_t>(av_sat_add64(packet.pts, packet.duration), 0);
        return false;
    }
    // Whether it has met such timestamps.
    bool mends() const { return mends_; }

private:
    bool mends_ = false;
    int64_t next_ = 0;  // where the last packet ends; Ogg has no audio before 0
};

}  // namespace duzevuzuve
