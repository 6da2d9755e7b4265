#include "kestrom/media/decode/PacketCheck.h"

#include "kestrom/core/FFmpegUtils.h"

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
    if (packet.flags & kPacketBeginsRecording) onBegin();
    const bool marked = packet.flags & AV_PKT_FLAG_CORRUPT;
    watch_.onPacket(marked, us);
    if (!codec_) watch_.onRead(marked, us);
    if (!codec_ || packet.size == 0) return;
    codec_->reordered_opaque = us;
    const bool threaded = codec_->active_thread_type & FF_THREAD_FRAME;
    inWork_.push_back(us);
    if (inWork_.size() > size_t(threaded ? codec_->thread_count : 1)) inWork_.pop_front();
    decode(&packet);
}

void PacketCheck::decode(const AVPacket* packet) {
    int status = avcodec_send_packet(codec_.get(), packet);
    if (status < 0) onDecoded(true, inWork_.front());
    while ((status = avcodec_receive_frame(codec_.get(), frame_.get())) != AVERROR(EAGAIN) &&
           status != AVERROR_EOF) {
        const bool patched = frame_->decode_error_flags || frame_->flags & AV_FRAME_FLAG_CORRUPT;
        onDecoded(status < 0 || patched, status < 0 ? inWork_.front() : frame_->reordered_opaque);
    }
}

void PacketCheck::onDecoded(bool damaged, int64_t us) {
    watch_.onRead(damaged, us);
    if (inWork_.size() > 1) inWork_.pop_front();
}

void PacketCheck::onBegin() {
    onEnd(false);
    if (codec_) avcodec_flush_buffers(codec_.get());
    inWork_.clear();
    watch_.onBegin();
}

void PacketCheck::onEnd(bool goesOn) {
    if (codec_ && !inWork_.empty()) decode(nullptr);
    inWork_.clear();
    if (goesOn) watch_.onRangeEnd();
}

}  // namespace duzevuzuve
