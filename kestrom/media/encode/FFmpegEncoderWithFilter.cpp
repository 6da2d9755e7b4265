/*
 * Puts a filter in front of the codec: send() pushes a frame into it, and the converted frames
 * come back through onAVStreamFilterReceived(), which feeds the codec. Packets taken out there to
 * make room wait in pending_, and receive() hands them on first, so their order holds. Without a
 * filter, frames go straight to the codec.
 */
#include "kestrom/media/encode/FFmpegEncoderWithFilter.h"

#include "kestrom/core/AVSampleAttributes.h"

namespace duzevuzuve {

void FFmpegEncoderWithFilter::close() {
    FFmpegCommonEncoder::close();
    filter_.reset();
    pending_.clear();
}

void FFmpegEncoderWithFilter::setAudioConversion(const AVCodecContext* context,
                                                 const std::string& first) {
    const AVSampleAttributes format(context->sample_fmt, context->sample_rate, context->channels);
    auto filter =
        std::make_shared<FFmpegStreamFilter>(first + format.getAudioFormatString(), false);
    // A codec with a fixed frame length, such as AAC, needs frames cut to size.
    if (!(context->codec->capabilities & AV_CODEC_CAP_VARIABLE_FRAME_SIZE))
        filter->setOutputFrameSize(context->frame_size);
    setFilter(std::move(filter));
}

int FFmpegEncoderWithFilter::send(AVFrame* frame) {
    if (!filter_) return FFmpegCommonEncoder::send(frame);
    if (!frame) {
        // Frames left in the filter must reach the codec before the null frame ends its input.
        filter_->filterEOF(this);
        FFmpegCommonEncoder::send(nullptr);
        return AVERROR_EOF;
    }
    sendStatus_ = 0;
    const int status = filter_->filterPushRecv(frame, this);
    // EAGAIN from the filter means that it wants more input, which is no failure.
    const bool filterFailed = status < 0 && status != AVERROR(EAGAIN);
    return filterFailed ? status : sendStatus_;
}

void FFmpegEncoderWithFilter::onAVStreamFilterReceived(AVStreamFilter* from, AVFrame* frame) {
    int status = FFmpegCommonEncoder::send(frame);
    while (status == AVERROR(EAGAIN)) {
        AVPacketPtr packet = newAVPacket();
        status = FFmpegCommonEncoder::receive(packet.get());
        if (status < 0) break;
        pending_.push_back(std::move(packet));
        status = FFmpegCommonEncoder::send(frame);
    }
    if (sendStatus_ >= 0) sendStatus_ = status;  // one push may give several frames
}

int FFmpegEncoderWithFilter::receive(AVPacket* packet) {
    if (pending_.empty()) return FFmpegCommonEncoder::receive(packet);
    av_packet_move_ref(packet, pending_.front().get());
    pending_.pop_front();
    return 0;
}

}  // namespace duzevuzuve
