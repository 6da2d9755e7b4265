/*
 * Takes drawn frames from the GPU on the device's thread and encodes them on its own thread.
 * encodeGpuTexture() starts reading one frame back and queues the one before it;
 * threadLoopInternal() pops frames, encodes them, and the packets return through
 * onEncodedDataRecvCB() to the muxer's stream. The end travels the same way, as an EOF first in
 * the frame queue and then in the stream. Either thread can report a failure to the shared
 * outcome. startEncoding() must come first, and endEncoding() joins the thread before it drops the
 * encoder.
 */
#include "kestrom/playback/FFmpegEncodeConsumer.h"

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/graphics/Yuv420PMediaConverter.h"
#include "kestrom/media/encode/LibX2645Encoder.h"

extern "C" {
#include <libavutil/time.h>
}

namespace duzevuzuve {

FFmpegEncodeConsumer::FFmpegEncodeConsumer(std::shared_ptr<ExportOutcome> outcome,
                                           std::shared_ptr<ExportSetting> setting,
                                           std::shared_ptr<MuxerStream> stream)
    : outcome_(std::move(outcome)), setting_(std::move(setting)), stream_(std::move(stream)) {
    threadName_ = "videoencoder";
}

FFmpegEncodeConsumer::~FFmpegEncodeConsumer() {
    endEncoding();
}

bool FFmpegEncodeConsumer::startEncoding() {
    encoder_ = openEncoder();
    if (!encoder_) {
        av_log(nullptr, AV_LOG_ERROR, "open %s encoder failed\n", getCodecName());
        return false;
    }
    av_log(nullptr, AV_LOG_INFO, "open %s encoder successfully\n", getCodecName());
    return startThread();
}

void FFmpegEncodeConsumer::endEncoding() {
    releaseHandleThread();
    encoder_ = nullptr;
}

std::unique_ptr<AVStreamEncoder> FFmpegEncodeConsumer::openEncoder() {
    auto encoder = std::make_unique<LibX2645Encoder>();
    const bool opened = encoder->open(AV_CODEC_ID_NONE, setting_->vsetting, tagColors);
    return opened ? std::move(encoder) : nullptr;
}

void FFmpegEncodeConsumer::tagColors(AVStreamParameters& stream) {
    stream.codecpar->color_primaries = AVCOL_PRI_BT709;
    stream.codecpar->color_trc = AVCOL_TRC_BT709;
    // The matrix differs from the other two tags: SMPTE 170M has the coefficients of BT.601. It
    // has to match the conversion to YUV, or players show shifted colours.
    stream.codecpar->color_space = AVCOL_SPC_SMPTE170M;
}

std::function<AVFramePtr()> FFmpegEncodeConsumer::readFrame(Graphic& graphic) {
    const VideoEncSetting& video = setting_->vsetting;
    return graphic.getyuv420Converter(video.width, video.height)
        ->beginYuvFrame(graphic.getCurrentTarget());
}

std::function<AVFramePtr()> FFmpegEncodeConsumer::hold(AVFramePtr frame) {
    // std::function needs something it can copy, so the frame sits behind a shared pointer. It is
    // moved out, so the answer is good for one call.
    return [held = std::make_shared<AVFramePtr>(std::move(frame))] { return std::move(*held); };
}

bool FFmpegEncodeConsumer::encodeGpuTexture(const CustomThread& device, Graphic& graphic,
                                            const PlayPoint& point, bool eof) {
    // The GPU still draws this frame while the one before it goes to the encoder.
    auto begun = eof ? nullptr : readFrame(graphic);
    // Frame and time are swapped together, so each frame keeps its own time. For A, B and eof: the
    // first call queues nothing, the second queues A with A's time, the third queues B and then
    // the end.
    const auto previous = std::exchange(begunFrame_, std::move(begun));
    const int64_t pts = std::exchange(begunPts_, point.getPtsUs());
    if (previous) {
        AVFramePtr frame = previous();
        if (!frame) {
            fail(AVERROR_EXTERNAL);
            return false;
        }
        frame->pts = pts;
        while (!frameQueue_.waitUtilCanPush())
            if (device.isQuit() || isQuit() || outcome_->isKnown()) return true;
        frameQueue_.pushSafe(std::move(frame), point.period);
    }
    if (eof) frameQueue_.signalEOF(point.period);
    return true;
}

void FFmpegEncodeConsumer::threadLoopInternal() {
    AVFramePtr frame;
    bool ended = false;
    while (!isQuit() && !ended) {
        ++loopCount_;
        MediaRenderStatus status = MediaRenderStatus::kRendered;
        // Pops only when no frame is left over: if the stream has no room, the loop comes round
        // again with the same frame, so none is lost.
        if (!frame) frame = frameQueue_.popSafe(period_, status, true);
        ended = status == MediaRenderStatus::kEndOfStream;
        if (!ended && (!frame || !stream_->waitUtilCanPush())) continue;

        const int64_t start = av_gettime_relative();
        const int result =
            ended ? encoder_->encodeEOF(this) : encoder_->encodePushRecv(frame.get(), this);
        encodeCostUs_ += av_gettime_relative() - start;
        frame = nullptr;
        // AVERROR_EXIT and AVERROR_EOF mean that encoding was stopped or is drained, which is no
        // failure.
        if (result < 0 && result != AVERROR_EXIT && result != AVERROR_EOF) {
            fail(result);
            break;
        }
        // Comes after encodeEOF(), so the packets the encoder still held are ahead of the end.
        // After a failure no end is signalled.
        if (ended) stream_->signalEOF(period_);
    }
    av_log(nullptr, AV_LOG_WARNING, "%s encoder cost = %f sec, encoder_loop_count = %d\n",
           getCodecName(), double(encodeCostUs_) / 1e6, int(loopCount_));
    av_log(nullptr, AV_LOG_INFO, "recvPktCount =%d\n", packetCount_);
    av_log(nullptr, AV_LOG_INFO, "video encoder %s %s\n", getCodecName(),
           isQuit() ? "abort" : "end");
}

void FFmpegEncodeConsumer::onEncodedDataRecvCB(AVPacket* packet) {
    // The stream gets its parameters ahead of the first packet. Times are in microseconds: 2500000
    // is logged as 2.5.
    if (packetCount_++ == 0) stream_->setStreamPar(encoder_->getStreamParameters());
    if (packet->flags & AV_PKT_FLAG_KEY)
        av_log(nullptr, AV_LOG_INFO, "video key frame pts %f\n", double(packet->pts) / 1e6);
    stream_->pushPacket(packet, period_);
}

void FFmpegEncodeConsumer::fail(int error) {
    av_log(nullptr, AV_LOG_ERROR, "%s encoding error:%s\n", getCodecName(),
           avErrorString(error).c_str());
    outcome_->fail({getErrorEvent(), "the pictures can't be encoded: " + avErrorString(error)});
}

}  // namespace duzevuzuve
