/*
 * Feeds pieces of sound to FFmpeg's parser and queues the frames that it finds. open() has to
 * succeed before parse(), which uses the contexts made there, and closectx() drops them together
 * with the queued frames. Times go into the parser as samples and leave as microseconds; nextTime_
 * continues the count for frames that the parser gives no time.
 */
#include "kestrom/media/demux/AVAssetPacketParser.h"

#include <algorithm>

bool AVAssetPacketParser::open() {
    const AVCodecParameters* params = stream_.codecpar;
    if (parser_) return true;
    // AAC is passed on uncut, and without a sample rate no time could be converted.
    if (params->codec_id == AV_CODEC_ID_AAC || params->sample_rate <= 0) return false;
    closectx();
    parser_ = av_parser_init(params->codec_id);
    codec_ = avcodec_alloc_context3(nullptr);
    if (!parser_ || !codec_ || avcodec_parameters_to_context(codec_, params) < 0) {
        closectx();
        return false;
    }
    parser_->flags |= PARSER_FLAG_USE_CODEC_TS;
    return true;
}

void AVAssetPacketParser::closectx() {
    avcodec_free_context(&codec_);
    av_parser_close(parser_);
    parser_ = nullptr;
    output_.clear();
    nextTime_ = AV_NOPTS_VALUE;
    ended_ = false;
}

void AVAssetPacketParser::parse(const AVPacket* packet) {
    if (ended_) return;
    ended_ = !packet;
    const auto toSamples = [this](int64_t us) {
        return us == AV_NOPTS_VALUE
                   ? us
                   : av_rescale_rnd(us, stream_.codecpar->sample_rate, 1000000, AV_ROUND_DOWN);
    };
    int64_t pts = packet ? toSamples(packet->pts) : AV_NOPTS_VALUE;
    int64_t dts = packet && packet->dts != AV_NOPTS_VALUE ? toSamples(packet->dts) : pts;
    if (dts != AV_NOPTS_VALUE) nextTime_ = dts;

    const uint8_t* data = packet ? packet->data : nullptr;
    int size = packet ? packet->size : 0;
    // At the end there are no bytes left, but the parser may hold several frames, so it is called
    // until it gives none.
    for (bool gotFrame = true; size > 0 || (ended_ && gotFrame);) {
        uint8_t* frame = nullptr;
        int frameSize = 0;
        const int used =
            av_parser_parse2(parser_, codec_, &frame, &frameSize, data, size, pts, dts, -1);
        if (used < 0) return;
        // The times belong to the start of the piece, so only the first call gets them.
        pts = dts = AV_NOPTS_VALUE;
        data += used;
        size -= used;
        gotFrame = frameSize > 0;
        if (gotFrame) queueFrame(frame, frameSize);
    }
}

void AVAssetPacketParser::queueFrame(uint8_t* data, int size) {
    const auto toMicroseconds = [this](int64_t samples) {
        return av_rescale_rnd(samples, 1000000, stream_.codecpar->sample_rate, AV_ROUND_DOWN);
    };
    int64_t time = parser_->pts != AV_NOPTS_VALUE ? parser_->pts : parser_->dts;
    if (time == AV_NOPTS_VALUE) time = nextTime_;

    AVPacketPtr frame = newAVPacket();
    if (!frame || av_new_packet(frame.get(), size) < 0) return;
    // The parser's output may point into its own buffer or the input packet, neither of which
    // lasts until the frame is read.
    std::copy_n(data, size, frame->data);
    frame->flags = AV_PKT_FLAG_KEY;
    frame->duration = toMicroseconds(parser_->duration);
    if (time != AV_NOPTS_VALUE) {
        frame->pts = frame->dts = toMicroseconds(time);
        // Counted in samples, so that rounding doesn't add up: 1152 of them at 44100 Hz last
        // 26122.4 us, of which 26122 are kept.
        nextTime_ = time + parser_->duration;
    }
    output_.push(std::move(frame));
}
