/*
 * Hands out a job's audio packets in one of two ways, chosen in prepareAdditonal(). Sound that
 * needs no transcoding is copied from the demuxer and trimmed by whole packets; other sound is
 * read as frames, encoded, and queued by the encoder's callback until readPkt() takes it. Both
 * ways share ended_, which keeps them from reading on after the end.
 */
#include "kestrom/analysis/interpolation/AACPacketReader.h"

#include <algorithm>

namespace duzevuzuve {

AACPacketReader::AACPacketReader(const JobInput& input, const AVSampleAttributes& outFormat,
                                 std::function<bool()> cancel)
    : AVRawFrameReader(input, outFormat, std::move(cancel),
                       {.rebaseTimestamps = true, .useFilter = true}),
      outFormat_(outFormat) {}

void AACPacketReader::prepareAdditonal() {
    ended_ = false;
    needTranscode_ = mediaInfo_NeedTranscodeAudio(input_.info);
    needAdtstoasc_ = !needTranscode_ && mediaInfo_IsRawADTSAAC(input_.info);
    aacEncoder_.reset();
    pktQueue_.clear();
    av_log(nullptr, AV_LOG_INFO,
           "AACPacketReader::prepareAdditonal needTranscode=%d, needAdtstoasc_=%d\n",
           needTranscode_, needAdtstoasc_);
}

bool AACPacketReader::readPkt(AVPacket* packet, bool& got) {
    av_packet_unref(packet);
    if (needTranscode_) {
        while (pktQueue_.empty() && !ended_ && errorCode() == 0) encodeFrame();
        // One frame may yield no packet or several, so the loop above encodes until something is
        // queued. What the final flush queued still comes out before got turns false.
        got = errorCode() == 0 && pktQueue_.read(packet);
    } else {
        got = copyPacket(packet);
    }
    return errorCode() == 0;
}

bool AACPacketReader::copyPacket(AVPacket* packet) {
    const int64_t start = input_.trim.getStartUs();
    while (!ended_) {
        av_packet_unref(packet);
        if (!demuxer_->read(packet, true)) {
            if (input_.isCutOff(*demuxer_)) errorHappen(AVERROR_INVALIDDATA);
            break;
        }
        const int64_t time = avpacket_get_min_ts(packet);
        const bool timed = time != INT64_MAX;
        // The end is exclusive, while a packet that straddles the start is kept whole: with a
        // start of 1000000, one at 990000 lasting 21333 stays and gets -10000 below.
        if (timed && time >= input_.trim.getEndUs()) break;
        // At a film's beginning, the silence that encoders put first belongs to it.
        if (timed && start > 0 && time + packet->duration <= start) continue;
        for (int64_t* each : {&packet->pts, &packet->dts})
            if (*each != AV_NOPTS_VALUE) *each -= start;
        return true;
    }
    ended_ = true;
    av_packet_unref(packet);
    return false;
}

void AACPacketReader::encodeFrame() {
    std::shared_ptr<AVFrame> frame;
    if (!read(frame)) return;
    // A null frame is the end of the sound. The flush queues what the encoder still holds; if no
    // frame ever came, there is no encoder to flush.
    if (!frame) {
        ended_ = true;
        if (aacEncoder_) aacEncoder_->encodeEOF(this);
    } else if (!aacEncoder_ && !openEncoder()) {
        errorHappen(AVERROR_ENCODER_NOT_FOUND);
    } else {
        const int status = aacEncoder_->encodePushRecv(frame.get(), this);
        // EAGAIN means that the encoder wants more input first, so it doesn't count as a failure.
        if (status < 0 && status != AVERROR(EAGAIN)) errorHappen(status);
    }
}

bool AACPacketReader::openEncoder() {
    AudioEncSetting setting;
    setting.samplerate = outFormat_.sampleRate;
    setting.channels = outFormat_.channels;
    // 64000 for mono, 128000 for stereo and for anything with more channels.
    setting.bitrate = std::min(outFormat_.channels, 2) * 64000;
    aacEncoder_ = std::make_unique<AACEncoder>(true);
    return aacEncoder_->open(AV_CODEC_ID_AAC, setting);
}

void AACPacketReader::getStreamInfos(std::vector<AVStreamParameters>& streams,
                                     std::vector<std::string>& bsfs) const {
    streams.push_back(needTranscode_ ? aacEncoder_->getStreamParameters() : streamParams_);
    bsfs.push_back(needAdtstoasc_ ? "aac_adtstoasc" : "");
}

}  // namespace duzevuzuve
