/*
 * Feeds single NAL units to the device's decoder. decodeData() sets the parameter sets aside and
 * turns other units into length-prefixed form for decodeByte(), which opens the session from the
 * kept sets on first need. Units that arrive before both sets are there are dropped.
 */
#include "kestrom/host/VideoDecoderHW_H264.h"

#include <cstring>

extern "C" {
#include <libavutil/intreadwrite.h>
}

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/core/AvccExtradata.h"

namespace duzevuzuve {

void VideoDecoderHW_H264::decodeData(const uint8_t* data, size_t size) {
    if (!created_ || size <= 4) return;
    constexpr int kTypeSps = 7;
    constexpr int kTypePps = 8;
    // The type is in the low five bits of the byte after the start code: 0x67 & 0x1F is 7, a
    // sequence parameter set.
    const int type = data[4] & 0x1F;
    if (type == kTypeSps) {
        sps_.assign(data, data + size);
    } else if (type == kTypePps) {
        pps_.assign(data, data + size);
    } else {
        std::vector<uint8_t> unit(data, data + size);
        // Written big-endian over the start code and not counting itself, so a buffer of 104 bytes
        // stores 100.
        AV_WB32(unit.data(), uint32_t(size - 4));  // decoders want the length in its place
        decodeByte(unit.data(), size);
    }
}

void VideoDecoderHW_H264::decodeByte(const uint8_t* data, size_t size) {
    if (!created_ || size <= 4 || !startDecode()) return;
    const AVPacketPtr packet = newAVPacket();
    if (av_new_packet(packet.get(), int(size)) < 0) return;
    memcpy(packet->data, data, size);
    const int status = session_->decode(*packet);
    if (status < 0)
        av_log(nullptr, AV_LOG_ERROR, "%s::decode failed status = %d", __func__, status);
}

bool VideoDecoderHW_H264::startDecode() {
    if (session_) return true;
    std::vector<uint8_t> sets = sps_;
    sets.insert(sets.end(), pps_.begin(), pps_.end());
    AvccExtradata avcc;
    // The session takes both sets as a single avcC record in its extradata, so one without the
    // other isn't enough.
    if (sps_.empty() || pps_.empty() || avcc.annexbToAvcc(sets.data(), int(sets.size())) <= 0)
        return false;
    AVStreamParameters stream;
    stream.setCodecTypeAndId(AVMEDIA_TYPE_VIDEO, AV_CODEC_ID_H264);
    stream.setCodecExtradata(avcc.data(), avcc.size());
    session_ = platform::DecompressionSession::create(
        *stream.codecpar, [this](const platform::DecompressionSession::Picture& picture) {
            if (const auto receiver = delegate.lock()) receiver->DecodeOutputData(picture.buffer);
        });
    return session_ != nullptr;
}

}  // namespace duzevuzuve
