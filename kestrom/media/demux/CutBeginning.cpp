/*
 * Tells which pictures at the beginning of a recording depend on others before it, either packet
 * by packet while they are copied or once for a film as a whole.
 */
#include "kestrom/media/demux/CutBeginning.h"

#include "kestrom/core/AVPtr.h"
#include "kestrom/media/demux/NalUnits.h"

namespace duzevuzuve {

bool CutBeginning::refersBack(const AVPacket& packet) {
    // Once a whole picture was met, a packet refers back if it is shown earlier than that one; a
    // packet without a time is let through.
    if (!refresh_) return packet.pts != AV_NOPTS_VALUE && packet.pts < shownFrom_;
    const bool whole = refresh_->completes(packet);
    if (!whole) return !refresh_->hasBegun();
    if (!refresh_->hasBegun() && packet.pts != AV_NOPTS_VALUE) shownFrom_ = packet.pts;
    refresh_.reset();
    return false;
}

bool refersBack(AVDemuxer& film) {
    if (!film.hasStream(false)) return false;
    const AVStreamParameters stream = film.getAVStreamParameters(false);
    const AVPacketPtr packet = newAVPacket();
    do {
        av_packet_unref(packet.get());
        if (!film.read(packet.get(), false)) return false;
    } while (!(packet->flags & AV_PKT_FLAG_KEY));
    // H.264 and HEVC number their pictures on to the next true key frame.
    const AVCodecID codec = stream.codecpar->codec_id;
    if (codec == AV_CODEC_ID_H264 || codec == AV_CODEC_ID_HEVC)
        return !isTrueKeyFrame(*stream.codecpar, *packet);
    // Other codecs show it by their order: if the key frame is shown at 80 ms and the next packet
    // at 40 ms, that one needs pictures before the key frame.
    const int64_t shown = packet->pts;
    av_packet_unref(packet.get());
    return film.read(packet.get(), false) && packet->pts < shown;
}

}  // namespace duzevuzuve
