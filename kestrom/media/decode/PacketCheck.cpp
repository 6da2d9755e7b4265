#include "kestrom/media/decode/PacketCheck.h"

#include <algorithm>
#include <cstring>

#include "kestrom/media/decode/HevcNalUnits.h"
#include "kestrom/media/demux/NalUnits.h"

namespace duzevuzuve {
namespace {

// From how many zeros in a row on there is a hole in a coded picture. Where start codes divide it,
// only such a code may follow more than a few; the others have less than this of them.
constexpr struct {
    AVCodecID codec;
    size_t zeros;
} kHoles[] = {
    {AV_CODEC_ID_H264, 8},       {AV_CODEC_ID_HEVC, 8},       {AV_CODEC_ID_MPEG4, 8},
    {AV_CODEC_ID_MPEG2VIDEO, 8}, {AV_CODEC_ID_MPEG1VIDEO, 8}, {AV_CODEC_ID_VP8, 4000},
    {AV_CODEC_ID_VP9, 4000},
};

bool hasHole(NalUnit data, size_t smallest) {
    size_t zeros = 0;
    uint64_t word = 0;
    for (size_t i = 0; i + sizeof(word) <= data.size(); i += sizeof(word)) {
        memcpy(&word, &data[i], sizeof(word));
        if (word == 0) {
            zeros += sizeof(word);
            continue;
        }
        const auto isSet = [](uint8_t byte) { return byte != 0; };
        if (zeros >= smallest && *std::ranges::find_if(data.subspan(i), isSet) != 1) return true;
        zeros = 0;
    }
    return false;
}

// Whether the lengths of the units lead to the packet's end.
bool isFilled(NalUnit data, int lengthSize) {
    bool any = false;
    while (data.size() >= size_t(lengthSize)) {
        size_t length = 0;
        for (int i = 0; i < lengthSize; ++i) length = length << 8 | data[i];
        data = data.subspan(lengthSize);
        if (length > data.size()) return false;
        any |= length > 0;
        data = data.subspan(length);
    }
    return any;
}

}  // namespace

PacketCheck::PacketCheck(const AVCodecParameters& stream, bool decodeSound)
    : codec_(stream.codec_id), lengthSize_(nalLengthSize(stream)) {
    const bool plain = av_get_exact_bits_per_sample(codec_) > 0;  // any bytes are sound there
    if (stream.codec_type != AVMEDIA_TYPE_AUDIO || plain || !decodeSound) return;
    const AVCodec* decoder = avcodec_find_decoder(codec_);
    sound_.reset(avcodec_alloc_context3(decoder));
    if (!decoder || avcodec_parameters_to_context(sound_.get(), &stream) < 0 ||
        avcodec_open2(sound_.get(), decoder, nullptr) < 0)
        sound_.reset();
}

bool PacketCheck::isDamaged(const AVPacket& packet) {
    if (packet.flags & AV_PKT_FLAG_CORRUPT) return true;
    if (packet.size == 0) return false;
    return sound_ ? isDamagedSound(packet) : isDamagedPicture(packet);
}

bool PacketCheck::isDamagedSound(const AVPacket& packet) {
    bool damaged = avcodec_send_packet(sound_.get(), &packet) < 0;
    int status = 0;
    while ((status = avcodec_receive_frame(sound_.get(), frame_.get())) >= 0)
        damaged |= frame_->decode_error_flags || frame_->flags & AV_FRAME_FLAG_CORRUPT;
    return damaged || (status != AVERROR(EAGAIN) && status != AVERROR_EOF);
}

bool PacketCheck::isDamagedPicture(const AVPacket& packet) const {
    const NalUnit data(packet.data, size_t(packet.size));
    const bool hevc = codec_ == AV_CODEC_ID_HEVC, units = hevc || codec_ == AV_CODEC_ID_H264;
    if (units && lengthSize_ > 0 && !isFilled(data, lengthSize_)) return true;

    const auto hole = std::ranges::find(kHoles, codec_, [](const auto& row) { return row.codec; });
    if (hole == std::end(kHoles) || !hasHole(data, hole->zeros)) return false;
    if (!units) return true;
    // What isn't a slice may hold whatever its writer liked.
    const auto isTorn = [&](NalUnit unit) {
        const int type = hevc ? unit[0] >> 1 & 0x3F : unit[0] & 0x1F;
        const bool slice = hevc ? isHevcSlice(type) : type >= 1 && type <= 5;
        return slice && hasHole(unit, hole->zeros);
    };
    return std::ranges::any_of(splitNalUnits(data, lengthSize_), isTorn);
}

}  // namespace duzevuzuve
