#include "kestrom/jobs/convert/AVConverter.h"

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

AVConverter::AVConverter(const JobInput& input, const AVSampleAttributes& format,
                         std::function<bool()> cancel, const AVReadingOptions& options)
    : cancel_(cancel),
      start_(input.trim.getStartUs()),
      reader_(input, format, std::move(cancel), options) {}

bool AVConverter::prepareConvert() {
    if (!reader_.prepareReader()) return false;
    inputEnded_ = false;
    encoder_.reset();
    packets_.clear();
    lastPts_ = INT64_MIN;
    return true;
}

bool AVConverter::readPkt(AVPacket* packet, bool& got) {
    av_packet_unref(packet);
    got = false;
    while (packets_.empty() && !inputEnded_)
        if (!encodeFrame()) return false;
    got = packets_.read(packet);
    return true;
}

bool AVConverter::encodeFrame() {
    std::shared_ptr<AVFrame> read;
    if (!reader_.read(read)) return false;
    int status = 0;
    if (read) {
        read->pts += start_;
        keepTimesRising(read.get());
        AVFrame* frame = adapt(read.get());
        if (frame && !encoder_) encoder_ = openEncoder(frame);
        if (!frame || !encoder_) return false;
        status = encoder_->encodePushRecv(frame, this);
    } else {
        inputEnded_ = true;
        if (encoder_) status = encoder_->encodeEOF(this);
    }
    return status >= 0 || status == AVERROR_EOF || status == AVERROR(EAGAIN);
}

void AVConverter::keepTimesRising(AVFrame* frame) {
    if (frame->pts <= lastPts_) {
        av_log(nullptr, AV_LOG_WARNING, "pts error, pts = %f, last pts = %f\n",
               double(frame->pts) / 1e6, double(lastPts_) / 1e6);
        frame->pts = lastPts_ + 1000;
    }
    lastPts_ = frame->pts;
}

std::shared_ptr<DemuxerConverter> DemuxerConverter::create(const JobInput& input, bool audio,
                                                           bool check) {
    auto demuxer = AVDemuxer::createDemuxer(input.path);
    const int64_t start = input.trim.getStartUs();
    // Some containers tell only further into the file what another one has in its header.
    if (!demuxer || demuxer->prepare(audio ? kDemuxAudio : kDemuxVideo, true) < 0 ||
        !demuxer->hasStream(audio) || (start > 0 && demuxer->seekToUs(start) < 0))
        return nullptr;
    return std::shared_ptr<DemuxerConverter>(
        new DemuxerConverter(std::move(demuxer), input, audio, check));
}

DemuxerConverter::DemuxerConverter(std::shared_ptr<AVDemuxer> demuxer, const JobInput& input,
                                   bool audio, bool check)
    : demuxer_(std::move(demuxer)), input_(input), audio_(audio) {
    if (check) check_.emplace(*demuxer_->getAVStreamParameters(audio).codecpar);
}

bool DemuxerConverter::readPkt(AVPacket* packet, bool& got) {
    do {
        av_packet_unref(packet);
        got = demuxer_->read(packet, audio_);
        // A seek may land before the range; only pictures are needed from there.
    } while (got && audio_ && packet->pts + packet->duration <= input_.trim.getStartUs());
    if (!got && input_.isCutOff(*demuxer_)) return false;
    const int64_t time = got ? avpacket_get_min_ts(packet) : INT64_MAX;
    if (!got || time >= input_.trim.getEndUs()) {
        av_packet_unref(packet);
        return isWhole(std::exchange(got, false));
    }
    if (check_) check_->onRead(*packet, time);
    got = !check_ || !check_->damaged();
    return got;
}

bool DemuxerConverter::isWhole(bool goesOn) {
    if (check_) check_->onEnd(goesOn);
    return !check_ || !check_->damaged();
}

ConvertedStream DemuxerConverter::getStreamInfo() const {
    const bool adts = audio_ && mediaInfo_IsRawADTSAAC(input_.info);
    return {demuxer_->getAVStreamParameters(audio_), adts ? "aac_adtstoasc" : ""};
}

}  // namespace duzevuzuve
