/*
 * Gives the muxer one stream's packets in two ways: AVConverter decodes and encodes anew,
 * DemuxerConverter copies. AVConverter::readPkt() feeds frames through encodeFrame() until the
 * encoder's callback has filled packets_ or the input has ended. prepareConvert() must come before
 * follow(), because it drops the encoder that follow() takes over. Frames go in by the encoder's
 * clock, which runs on across joined pieces, and readPkt() turns the packets' times back into the
 * input's.
 */
#include "kestrom/jobs/convert/AVConverter.h"

#include <algorithm>

#include "kestrom/core/EngineError.h"
#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

AVConverter::AVConverter(const JobInput& input, const AVSampleAttributes& format,
                         std::function<bool()> cancel, const AVReadingOptions& options)
    : cancel_(cancel),
      start_(input.trim.getStartUs()),
      pictureLength_(
          av_rescale(AV_TIME_BASE, format.frameRate.den, std::max(format.frameRate.num, 1))),
      reader_(input, format, std::move(cancel), options),
      begin_(start_) {}

bool AVConverter::prepareConvert() {
    if (!openInput()) return false;
    inputEnded_ = false;
    encoder_.reset();
    packets_.clear();
    lastPts_ = INT64_MIN;
    return true;
}

void AVConverter::follow(AVConverter* before, int64_t at, bool last) {
    // Packets of the piece before may still be inside this encoder; they then come out of this
    // converter's readPkt().
    if (before && before->handsOver_) encoder_ = std::move(before->encoder_);
    flows_ = encoder_ != nullptr;
    begin_ = end_ = at;
    last_ = last;
}

bool AVConverter::readPkt(AVPacket* packet, bool& got) {
    av_packet_unref(packet);
    got = false;
    while (packets_.empty() && !inputEnded_)
        if (!encodeFrame()) return false;
    got = packets_.read(packet);
    // With a range from 5 s that is placed at 12 s, the frame 1 s into it is encoded at 13 s and
    // leaves here as 6 s. A context with the same output offset moves it to 13 s again.
    if (got && packet->pts != AV_NOPTS_VALUE) packet->pts -= begin_ - start_;
    if (got && packet->dts != AV_NOPTS_VALUE) packet->dts -= begin_ - start_;
    return true;
}

bool AVConverter::encodeFrame() {
    std::shared_ptr<AVFrame> read;
    if (!readFrame(read)) return fail(describeError(reader_.errorCode()));
    int status = 0;
    if (read) {
        read->pts += begin_;
        keepTimesRising(read.get());
        // A sample rate marks sound: 1024 samples at 48000 Hz last 21333 us. A picture lasts one
        // frame of the reader's format, 40000 us at 25 fps.
        end_ = read->pts + (read->sample_rate > 0
                                ? av_rescale(read->nb_samples, AV_TIME_BASE, read->sample_rate)
                                : pictureLength_);
        AVFrame* frame = adapt(read.get());
        if (!frame) return fail("a picture can't be converted");
        if (!encoder_) encoder_ = openEncoder(frame);
        if (!encoder_) return fail("there is no encoder for these settings");
        status = encoder_->encodePushRecv(frame, this);
    } else {
        inputEnded_ = true;
        // An encoder that has given no packet yet is emptied instead of handed over, so that this
        // piece can still yield the packet that describes its stream.
        handsOver_ = !last_ && flows_;
        if (encoder_ && !handsOver_) status = encoder_->encodeEOF(this);
    }
    return status >= 0 || status == AVERROR_EOF || status == AVERROR(EAGAIN) ||
           fail("it can't be encoded: " + describeError(status));
}

void AVConverter::keepTimesRising(AVFrame* frame) {
    if (frame->pts <= lastPts_) {
        av_log(nullptr, AV_LOG_WARNING, "pts error, pts = %f, last pts = %f\n",
               double(frame->pts) / 1e6, double(lastPts_) / 1e6);
        frame->pts = lastPts_ + 1000;
    }
    lastPts_ = frame->pts;
}

std::shared_ptr<DemuxerConverter> DemuxerConverter::create(const JobInput& input, bool audio) {
    auto demuxer = AVDemuxer::createDemuxer(input.path);
    const int64_t start = input.trim.getStartUs();
    // Some containers tell only further into the file what another one has in its header.
    if (!demuxer || demuxer->prepare(audio ? kDemuxAudio : kDemuxVideo, true) < 0 ||
        !demuxer->hasStream(audio) || (start > 0 && demuxer->seekToUs(start) < 0))
        return nullptr;
    return std::shared_ptr<DemuxerConverter>(
        new DemuxerConverter(std::move(demuxer), input, audio));
}

// With a range from 1 s, a sound packet at 0.96 s that lasts 0.04 s is dropped, as it ends where
// the range begins. Earlier pictures stay, because later ones are decoded from them.
bool DemuxerConverter::readPkt(AVPacket* packet, bool& got) {
    do {
        av_packet_unref(packet);
        got = demuxer_->read(packet, audio_);
        // A seek may land before the range; only pictures are needed from there.
    } while (got && audio_ && packet->pts + packet->duration <= input_.trim.getStartUs());
    if (!got) return !input_.isCutOff(*demuxer_) || fail("it breaks off");
    got = avpacket_get_min_ts(packet) < input_.trim.getEndUs();
    if (!got) av_packet_unref(packet);
    return true;
}

ConvertedStream DemuxerConverter::getStreamInfo() const {
    // ADTS has a header in each packet; the filter takes it off and makes the single stream header
    // that MP4 wants.
    const bool adts = audio_ && mediaInfo_IsRawADTSAAC(input_.info);
    return {demuxer_->getAVStreamParameters(audio_), adts ? "aac_adtstoasc" : ""};
}

}  // namespace duzevuzuve
