#include "kestrom/media/decode/PacketCheck.h"

namespace duzevuzuve {

PacketCheck::PacketCheck(const AVCodecParameters& stream) {
    const bool sound = stream.codec_type == AVMEDIA_TYPE_AUDIO;
    const bool plain = av_get_exact_bits_per_sample(stream.codec_id) > 0;  // any bytes will do
    if (plain || (!sound && stream.codec_type != AVMEDIA_TYPE_VIDEO)) return;
    const AVCodec* decoder = avcodec_find_decoder(stream.codec_id);
    std::unique_ptr<AVCodecContext, CodecDeleter> codec(avcodec_alloc_context3(decoder));
    if (!decoder || !codec || avcodec_parameters_to_context(codec.get(), &stream) < 0) return;
    codec->thread_count = sound ? 1 : 0;  // several lose a sound decoder's errors
    codec->skip_loop_filter = codec->skip_idct = AVDISCARD_ALL;
    if (avcodec_open2(codec.get(), decoder, nullptr) >= 0) codec_ = std::move(codec);
}

void PacketCheck::onRead(const AVPacket& packet, int64_t us) {
    const bool marked = packet.flags & AV_PKT_FLAG_CORRUPT;
    watch_.onPacket(marked, us);
    if (!codec_) watch_.onRead(marked, us);
    if (!codec_ || packet.size == 0) return;
    codec_->reordered_opaque = us;
    if (avcodec_send_packet(codec_.get(), &packet) < 0) watch_.onRead(true, us);
    receive(us);
}

void PacketCheck::receive(int64_t us) {
    for (;;) {
        const int status = avcodec_receive_frame(codec_.get(), frame_.get());
        if (status == AVERROR(EAGAIN) || status == AVERROR_EOF) return;
        const bool patched = frame_->decode_error_flags || frame_->flags & AV_FRAME_FLAG_CORRUPT;
        watch_.onRead(status < 0 || patched, status < 0 ? us : frame_->reordered_opaque);
    }
}

void PacketCheck::onEnd(bool goesOn) {
    if (codec_ && avcodec_send_packet(codec_.get(), nullptr) >= 0) receive(INT64_MAX);
    if (goesOn) watch_.onRangeEnd();
}

}  // namespace duzevuzuve
