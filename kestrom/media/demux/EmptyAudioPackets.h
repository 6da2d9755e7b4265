#pragma once

#include <algorithm>
#include <memory>

#include "kestrom/core/FFmpeg.h"

extern "C" {
#include <libavcodec/vorbis_parser.h>
}

namespace duzevuzuve {

// Some AVI and Ogg files have empty packets among their audio, which decoders take for an error or
// for the end. The Ogg demuxer even gives them a duration when it counts back from the end of a
// page, and miscounts the others: their timestamps come out seconds too early, or a little late.
class EmptyAudioPackets {
public:
    // Takes every packet of a stream since the last seek, with the demuxer's own timestamps, and
    // mends those. Whether the packet is to be left out.
    bool skips(AVPacket& packet, const AVStream& stream) {
        const AVCodecParameters& codec = *stream.codecpar;
        if (codec.codec_type != AVMEDIA_TYPE_AUDIO) return false;
        if (packet.size == 0) {
            if (!parser_ && codec.codec_id == AV_CODEC_ID_VORBIS && codec.sample_rate > 0)
                parser_.reset(av_vorbis_parse_init(codec.extradata, codec.extradata_size));
            return true;
        }
        if (packet.pts == AV_NOPTS_VALUE) return false;
        if (parser_) mend(packet, stream);
        next_ = std::max<int64_t>(av_sat_add64(packet.pts, packet.duration), 0);
        return false;
    }
    // Whether it has met such timestamps.
    bool mends() const { return parser_ != nullptr; }

private:
    struct FreeParser {
        void operator()(AVVorbisParseContext* parser) const { av_vorbis_parse_free(&parser); }
    };

    // A packet follows the one before, unless it lies so far behind that audio was lost.
    void mend(AVPacket& packet, const AVStream& stream) {
        constexpr AVRational kLeastGap{1, 10};  // seconds
        const int samples = av_vorbis_parse_frame(parser_.get(), packet.data, packet.size);
        packet.duration =
            av_rescale_q(std::max(samples, 0), {1, stream.codecpar->sample_rate}, stream.time_base);
        if (packet.pts < av_sat_add64(next_, av_rescale_q(1, kLeastGap, stream.time_base)))
            packet.pts = packet.dts = next_;
    }

    std::unique_ptr<AVVorbisParseContext, FreeParser> parser_;  // from the first empty packet on
    int64_t next_ = 0;  // where the last packet ends; Ogg has no audio before 0
};

}  // namespace duzevuzuve
