/*
 * Runs packets through a decoder whose frames are thrown away, and passes each error or patched
 * frame on to watch_ with a time. onRead() sends a packet and decode() collects what comes out. A
 * failure brings no frame to take a time from, so inWork_ keeps those of the packets sent. Where
 * no decoder was opened, the packet's own corrupt flag has to do.
 */
#include "kestrom/media/decode/PacketCheck.h"

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

PacketCheck::PacketCheck(const AVCodecParameters& stream) {
    const bool sound = stream.codec_type == AVMEDIA_TYPE_AUDIO;
    const bool plain = av_get_exact_bits_per_sample(stream.codec_id) > 0;  // any bytes will do
    if (plain || (!sound && stream.codec_type != AVMEDIA_TYPE_VIDEO)) return;
    if (!sound) watch_ = DamageWatch(stream);
    const AVCodec* decoder = avcodec_find_decoder(stream.codec_id);
    std::unique_ptr<AVCodecContext, CodecDeleter> codec(avcodec_alloc_context3(decoder));
    if (!decoder || !codec || avcodec_parameters_to_context(codec.get(), &stream) < 0) return;
    codec->thread_count = sound ? 1 : 0;  // several lose a sound decoder's errors
    codec->skip_loop_filter = codec->skip_idct = AVDISCARD_ALL;
    if (avcodec_open2(codec.get(), decoder, nullptr) >= 0) codec_ = std::move(codec);
}

void PacketCheck::onRead(const AVPacket& packet, int64_t us) {
    if (packet.flags & kPacketBeginsRecording) onBegin();
    watch_.onPacket(packet, us);
    if (!codec_) watch_.onRead(packet.flags & AV_PKT_FLAG_CORRUPT, us);
    if (!codec_ || packet.size == 0) return;
    codec_->reordered_opaque = us;
    const bool threaded = codec_->active_thread_type & FF_THREAD_FRAME;
    // The time goes in before decode(), which reads front() on a failure. Without frame threads
    // only the newest stays; with four of them the last four do.
    inWork_.push_back(us);
    if (inWork_.size() > size_t(threaded ? codec_->thread_count : 1)) inWork_.pop_front();
    AVPacket timed = packet;  // frames come with this time of the packet that they are given for
    timed.dts = us == INT64_MAX ? AV_NOPTS_VALUE : us;
    decode(&timed);
}

void PacketCheck::decode(const AVPacket* packet) {
    int status = avcodec_send_packet(codec_.get(), packet);
    if (status < 0) onDecoded(true, inWork_.front());
    while ((status = avcodec_receive_frame(codec_.get(), frame_.get())) != AVERROR(EAGAIN) &&
           status != AVERROR_EOF) {
        const bool patched = frame_->decode_error_flags || frame_->flags & AV_FRAME_FLAG_CORRUPT;
        if (status < 0)
            onDecoded(true, inWork_.front());
        else
            onDecoded(patched, frame_->reordered_opaque, frame_->pkt_dts);
    }
}

void PacketCheck::onDecoded(bool damaged, int64_t us, int64_t packetUs) {
    watch_.onRead(damaged, us, packetUs);
    // The last time stays, so that a further error of the same packet still finds a front().
    if (inWork_.size() > 1) inWork_.pop_front();
}

void PacketCheck::onBegin() {
    // What the decoder still holds belongs to the old recording, so it is drained first. The flush
    // then lets the drained decoder take packets again.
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
