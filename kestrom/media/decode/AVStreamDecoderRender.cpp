/*
 * Moves packets from an input queue through a decoder into an output queue, one step for each call
 * of decode. A popped packet stays in pending_ until the decoder has dealt with it, so a full
 * output queue delays it without losing it. A new play period flushes the decoder and empties the
 * output before its first packet is decoded.
 */
#include "kestrom/media/decode/AVStreamDecoderRender.h"

#include <utility>

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

AVStreamDecoderRender::AVStreamDecoderRender(AVStreamDecoder* decoder,
                                             std::shared_ptr<Packets> input,
                                             std::shared_ptr<Frames> output)
    : decoder_(decoder), input_(std::move(input)), output_(std::move(output)) {}

bool AVStreamDecoderRender::decode() {
    loops_++;
    if (!pending_) {
        PlayPeriod period;
        MediaRenderStatus status{};
        pending_ = input_->popSafe(period, status, true);
        if (period.valid() && !period.equal(period_)) startPeriod(period);
        if (status == MediaRenderStatus::kEndOfStream) {
            flushEOF();
            return false;
        }
    }
    if (!pending_ || !output_->waitUtilCanPush()) return true;

    const auto start = std::chrono::steady_clock::now();
    const int result = decoder_->decodePushRecv(pending_.get(), this);
    cost_ += std::chrono::steady_clock::now() - start;
    if (result == AVERROR(EAGAIN)) return true;  // the packet's turn comes again
    pending_.reset();
    // The consumer is told of the end here as well, or it would wait for frames that this period
    // no longer brings.
    if (result < 0) output_->signalEOF(period_);
    return result >= 0;
}

// What the decoder still holds belongs to the period before.
void AVStreamDecoderRender::startPeriod(const PlayPeriod& period) {
    decoder_->flush();
    output_->clearSafe();
    period_ = period;
}

void AVStreamDecoderRender::flushEOF() {
    decoder_->decodeEOF(this);
    // Draining leaves a codec closed to new packets until it is flushed, so this makes it ready
    // for another period.
    decoder_->flush();
    output_->signalEOF(period_);
    av_log(nullptr, AV_LOG_ERROR, "%s decoder, cost = %f sec, encoder_loop_count = %d\n",
           getMediaTypeString(decoder_->streamParameters().codecpar->codec_type), cost_.count(),
           loops_);
}

}  // namespace duzevuzuve
