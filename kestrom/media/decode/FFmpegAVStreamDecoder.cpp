/*
 * Decodes one stream with libavcodec and gives every frame the best time it can find. Opening and
 * flushing both go through begin, which forgets the times and sets up anew the checks for a torn
 * beginning. On the way in, packets may be swallowed or stripped of a guessed time; on the way
 * out, torn H.264 pictures are dropped and missing times are reckoned from the frame before.
 */
#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"

#include <string>

#include "kestrom/core/Assert.h"
#include "kestrom/core/EventReporter.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/StringUtils.h"

namespace duzevuzuve {

namespace {

// For the two older web codecs the reference decoder is the faster one.
AVCodec* findDecoder(AVCodecID id) {
    AVCodec* codec = nullptr;
    if (id == AV_CODEC_ID_VP8) codec = avcodec_find_decoder_by_name("libvpx");
    if (id == AV_CODEC_ID_VP9) codec = avcodec_find_decoder_by_name("libvpx-vp9");
    // The named decoders exist only if FFmpeg was built with them; otherwise its default for the
    // codec is used.
    return codec ? codec : avcodec_find_decoder(id);
}

}  // namespace

FFmpegAVStreamDecoder::~FFmpegAVStreamDecoder() {
    FFmpegAVStreamDecoder::closeInternal();
}

bool FFmpegAVStreamDecoder::openInternal() {
    const AVCodecParameters* params = stream_.codecpar;
    const char* media = getMediaTypeString(params->codec_type);
    const auto failed = [media](const char* message) {
        av_log(nullptr, AV_LOG_ERROR, message, media);
        return false;
    };

    AVCodec* codec = findDecoder(params->codec_id);
    if (!codec) {
        av_log(nullptr, AV_LOG_ERROR, "Failed to find %s codec: %d\n", media, params->codec_id);
        reportGlobalEvent("fataldec", "nodec " + std::to_string(params->codec_id));
        return false;
    }
    codec_ = avcodec_alloc_context3(codec);
    if (!codec_) return failed("Failed to allocate the %s codec context\n");
    if (avcodec_parameters_to_context(codec_, params) < 0)
        return failed("Failed to copy %s codec parameters to decoder context\n");
    codec_->pkt_timebase = stream_.timeBase;
    // The codec now lets damaged pictures out as well; receiveWhole drops those that torn_
    // recognises at the beginning.
    if (codec->id == AV_CODEC_ID_H264) codec_->flags |= AV_CODEC_FLAG_OUTPUT_CORRUPT;

    av_log(nullptr, AV_LOG_INFO, "openning %s %s decoder\n", media, codec->name);
    AVDictionary* options = nullptr;  // a copy, because opening takes entries out
    av_dict_copy(&options, stream_.options, 0);
    // Several threads lose a sound decoder's errors, and repeat old sound there.
    const bool sound = params->codec_type == AVMEDIA_TYPE_AUDIO;
    // An entry for threads in the stream's own options wins over this default.
    av_dict_set(&options, "threads", sound ? "1" : "auto", AV_DICT_DONT_OVERWRITE);
    const int opened = avcodec_open2(codec_, codec, &options);
    av_dict_free(&options);
    if (opened < 0) return failed("Failed to open %s codec\n");
    av_log(nullptr, AV_LOG_INFO, "opened %s %s decoder\n", media, codec->name);
    decoderName_ = codec->name;
    // Must come after the context is allocated, because begin reads the codec's id from it.
    begin();
    return true;
}

void FFmpegAVStreamDecoder::begin() {
    firstSent_ = lastPts_ = AV_NOPTS_VALUE;
    beginning_.emplace(*stream_.codecpar);
    torn_.reset();
    if (codec_->codec_id == AV_CODEC_ID_H264) torn_.emplace(*stream_.codecpar);
}

// Freeing also sets codec_ to null, so it does no harm when this runs again, as in a destructor
// after close.
void FFmpegAVStreamDecoder::closeInternal() {
    avcodec_free_context(&codec_);
    torn_.reset();
}

void FFmpegAVStreamDecoder::spareUnreferenced(bool spare) {
    KESTROM_ASSERT(codec_);
    codec_->skip_frame = spare ? AVDISCARD_NONREF : AVDISCARD_DEFAULT;
}

int FFmpegAVStreamDecoder::flushInternal() {
    KESTROM_ASSERT(codec_);
    avcodec_flush_buffers(codec_);
    begin();
    return 0;
}

int FFmpegAVStreamDecoder::sendInternal(const AVPacket* packet) {
    KESTROM_ASSERT(codec_);
    const bool ends = !packet || packet->size == 0;
    // Reports success for a packet that the codec never sees, so the caller goes on to the next
    // one.
    if (!ends && beginning_->contains(*packet)) return 0;
    if (!ends && firstSent_ == AV_NOPTS_VALUE) firstSent_ = packet->pts;
    if (ends && lastPts_ == AV_NOPTS_VALUE) {  // the only picture may come out without its time
        // A lone picture sent with time 40000 that comes out without one then gets 40000 + 0.
        lastPts_ = firstSent_;
        step_ = 0;
    }
    AVPacketPtr untimed;
    if (packet && packet->flags & kPacketPtsGuessed) {  // the decoder knows better
        // The caller's packet is const and may be offered again after EAGAIN, so the time is
        // removed from a clone.
        untimed.reset(av_packet_clone(packet));
        if (!untimed) return AVERROR(ENOMEM);
        untimed->pts = AV_NOPTS_VALUE;
    }
    const int result = avcodec_send_packet(codec_, untimed ? untimed.get() : packet);
    // Only packets that the codec took are noted, or one repeated after EAGAIN would be noted
    // twice.
    if (torn_ && result >= 0) torn_->onSent(packet);
    return result;
}

// Skips torn pictures until one passes; from then on the check is off until begin sets it up
// again.
int FFmpegAVStreamDecoder::receiveWhole(AVFrame* frame) {
    int result = 0;
    do {
        result = avcodec_receive_frame(codec_, frame);
    } while (result >= 0 && torn_ && torn_->contains(*frame));
    if (result >= 0) torn_.reset();
    return result;
}

int FFmpegAVStreamDecoder::recvInternal(AVFrame* frame) {
    KESTROM_ASSERT(codec_);
    const int result = receiveWhole(frame);
    if (result < 0) return result;
    // Only a sound's own time counts the samples that the decoder has left out of the frame.
    const bool isTimedSound = frame->sample_rate > 0 && frame->pts != AV_NOPTS_VALUE;
    if (frame->best_effort_timestamp != AV_NOPTS_VALUE && !isTimedSound) {
        frame->pts = frame->best_effort_timestamp;
    } else if (frame->pts == AV_NOPTS_VALUE && lastPts_ != AV_NOPTS_VALUE) {
        // An untimed frame starts where the last one ended. After a sound frame at 0 with 1024
        // samples at 48000 Hz, the next gets 21333.
        frame->pts = lastPts_ + step_;
    }
    const AVRational rate = stream_.frameRate;
    if (frame->sample_rate > 0) {
        step_ = av_rescale_rnd(frame->nb_samples, 1000000, frame->sample_rate, AV_ROUND_DOWN);
    } else if (rate.num > 0 && rate.den > 0) {
        step_ = av_rescale(1000000, rate.den, rate.num);
    } else if (lastPts_ != AV_NOPTS_VALUE) {
        // Without a known rate, the distance between the last two frames serves as the length.
        // lastPts_ must therefore still hold the previous time here, and is updated only
        // afterwards.
        step_ = frame->pts - lastPts_;
    }
    lastPts_ = frame->pts;
    return 0;
}

}  // namespace duzevuzuve
