/*
 * Runs a libavcodec encoder between callers that count in microseconds and a codec that may use
 * another time base. Opening goes from the stream parameters to the context, through the
 * subclass's init_avctx(), and after avcodec_open2() back to the parameters, which from then on
 * describe the real output. send() and receive() convert times in opposite directions and both
 * need an open context. lastPlace_ lets send() keep the video times strictly rising.
 */
#include "kestrom/media/encode/FFmpegCommonEncoder.h"

#include "kestrom/core/Assert.h"
#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

void FFmpegCommonEncoder::close() {
    context_.reset();
    // Otherwise a reopened encoder would drop pictures that start again at time zero.
    lastPlace_ = INT64_MIN;
}

bool FFmpegCommonEncoder::onOpen(const EncSetting& setting) {
    KESTROM_ASSERT(!context_);
    const bool opened = openContext(setting);
    if (!opened) close();
    return opened;
}

bool FFmpegCommonEncoder::openContext(const EncSetting& setting) {
    const char* media = getMediaTypeString(streamPar_.codecpar->codec_type);
    AVCodec* codec = find_avcodec(setting);
    if (!codec) {
        av_log(nullptr, AV_LOG_ERROR, "can not find %s encoder\n", media);
        return false;
    }
    context_.reset(avcodec_alloc_context3(codec));
    if (!context_) {
        av_log(nullptr, AV_LOG_ERROR, "alloc encoder context failed\n");
        return false;
    }
    // Comes before init_avctx(), so that a subclass can replace these general values.
    fillContext();
    if (!init_avctx(context_.get(), setting)) return false;
    const int status = avcodec_open2(context_.get(), codec, &streamPar_.options);
    if (status < 0) {
        av_log(nullptr, AV_LOG_ERROR, "Failed to open %s codec: %s\n", media,
               avErrorString(status).c_str());
        return false;
    }
    streamPar_.sideData.clear();
    // The parameters are read back after opening, because the codec creates or settles some of
    // them, such as its global header, just then.
    streamPar_.setCodecParameter(context_.get());
    on_opened_avctx(context_.get());
    return true;
}

void FFmpegCommonEncoder::fillContext() {
    // A thread count that is already among the options stays.
    av_dict_set(&streamPar_.options, "threads", "auto", AV_DICT_DONT_OVERWRITE);
    const AVCodecParameters* par = streamPar_.codecpar;
    AVCodecContext* context = context_.get();
    if (par->codec_type == AVMEDIA_TYPE_AUDIO) {
        context->sample_rate = par->sample_rate;
        context->channels = par->channels;
        context->channel_layout = par->channel_layout;
        context->sample_fmt = AVSampleFormat(par->format);
        av_log(nullptr, AV_LOG_INFO, "FFmpegCommonEncoder sample_rate=%d\n", par->sample_rate);
    } else {
        context->width = par->width;
        context->height = par->height;
        context->pix_fmt = AVPixelFormat(par->format);
        context->sample_aspect_ratio = par->sample_aspect_ratio;
        context->framerate = streamPar_.frameRate;
        context->color_primaries = par->color_primaries;
        context->color_trc = par->color_trc;
        context->colorspace = par->color_space;
        context->color_range = par->color_range;
        context->chroma_sample_location = par->chroma_location;
    }
    // This is a default that init_avctx() may change, so the rescaling in send() and receive()
    // reads the context's value.
    context->time_base = AV_TIME_BASE_Q;
    // Puts the codec's headers into extradata, where containers such as MP4 expect them, instead
    // of into the key frames.
    context->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    context->bit_rate = par->bit_rate;
    av_log(nullptr, AV_LOG_INFO, "FFmpegCommonEncoder bitrate=%d\n", int(par->bit_rate));
}

AVCodec* FFmpegCommonEncoder::find_avcodec(const EncSetting& setting) {
    const AVCodecID codec = streamPar_.codecpar->codec_id;
    return codec == AV_CODEC_ID_NONE ? nullptr : avcodec_find_encoder(codec);
}

int FFmpegCommonEncoder::send(AVFrame* frame) {
    KESTROM_ASSERT(context_);
    if (!frame) return avcodec_send_frame(context_.get(), nullptr);
    if (context_->codec_type == AVMEDIA_TYPE_VIDEO) {
        context_->field_order = AV_FIELD_PROGRESSIVE;
        context_->sample_aspect_ratio = frame->sample_aspect_ratio;
        frame->quality = context_->global_quality;
    }
    // A full encoder gets the same frame again, so its own time must survive the call.
    const int64_t pts = frame->pts;
    if (pts != AV_NOPTS_VALUE) frame->pts = av_rescale_q(pts, AV_TIME_BASE_Q, context_->time_base);
    const int64_t place = frame->pts;
    // A picture on the same tick as the last one, or before it, is dropped but reported as
    // accepted. With a time base of 1/25, 80000 and 90000 both become 2, so the second is left
    // out.
    const bool taken =
        context_->codec_type == AVMEDIA_TYPE_VIDEO && pts != AV_NOPTS_VALUE && place <= lastPlace_;
    const int status = taken ? 0 : avcodec_send_frame(context_.get(), frame);
    // Moves on just when the codec has accepted the frame. Otherwise the retry after EAGAIN would
    // look like a duplicate and be lost.
    if (status >= 0 && !taken) lastPlace_ = place;
    frame->pts = pts;
    return status;
}

int FFmpegCommonEncoder::receive(AVPacket* packet) {
    KESTROM_ASSERT(context_);
    const int status = avcodec_receive_packet(context_.get(), packet);
    if (status < 0) return status;
    // Without it the last frame of a file would last no time.
    if (packet->duration == 0 && context_->framerate.num > 0)
        packet->duration = av_rescale_q(1, av_inv_q(context_->framerate), context_->time_base);
    // The duration is filled in by the codec's clock before this line, so it is converted along
    // with the times. One frame at 25 a second ends as 40000.
    av_packet_rescale_ts(packet, context_->time_base, AV_TIME_BASE_Q);
    return 0;
}

}  // namespace duzevuzuve
