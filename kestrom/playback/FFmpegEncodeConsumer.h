#pragma once

#include <functional>

#include "kestrom/media/encode/AVStreamEncoder.h"
#include "kestrom/playback/VideoEncodeConsumer.h"

namespace duzevuzuve {

// Encodes on a thread of its own, so that the next frame is drawn meanwhile, and hands the packets
// to the muxer. This one encodes films in software.
class FFmpegEncodeConsumer : public VideoEncodeConsumer,
                             private CustomThread,
                             private AVEncodedDataReceiver {
public:
    FFmpegEncodeConsumer(std::shared_ptr<ExportOutcome> outcome,
                         std::shared_ptr<ExportSetting> setting,
                         std::shared_ptr<MuxerStream> stream);
    ~FFmpegEncodeConsumer() override;

    bool startEncoding() final;
    void endEncoding() final;
    bool encodeGpuTexture(const CustomThread& device, Graphic& graphic, const PlayPoint& point,
                          bool eof) final;

protected:
    // How another kind of encoder differs. openEncoder() gives null when there is none.
    virtual std::unique_ptr<AVStreamEncoder> openEncoder();
    // Begins to bring the current frame back from the GPU; the answer gives it, one frame later.
    virtual std::function<AVFramePtr()> readFrame(Graphic& graphic);
    static std::function<AVFramePtr()> hold(AVFramePtr frame);  // that came back at once
    virtual const char* getCodecName() const { return "avcodec"; }
    virtual const char* getErrorEvent() const { return "swVencodeError"; }

    const ExportSetting& setting() const { return *setting_; }
    // What the frames that come back from the GPU are; players would guess otherwise for large
    // ones.
    static void tagColors(AVStreamParameters& stream);

private:
    void threadLoopInternal() override;
    void onEncodedDataRecvCB(AVPacket* packet) override;
    bool onEncoderCallerExit() override { return isQuit(); }
    void fail(int error);

    std::shared_ptr<ExportOutcome> outcome_;
    std::shared_ptr<ExportSetting> setting_;
    std::shared_ptr<MuxerStream> stream_;
    std::unique_ptr<AVStreamEncoder> encoder_;
    std::function<AVFramePtr()> begunFrame_;  // empty before the first and after the last
    int64_t begunPts_ = 0;
    AVDataQueueThreadSafe<AVFrame> frameQueue_{3, 2000};

    // The encoder thread's own.
    PlayPeriod period_;
    int packetCount_ = 0;
    int64_t encodeCostUs_ = 0;
};

}  // namespace duzevuzuve
