#pragma once

#include <atomic>
#include <cstdint>

#include "kestrom/media/filter/AVStreamFilter.h"
#include "kestrom/source/AVSourceCommonRender.h"
#include "kestrom/source/AVSourceVideoQueue.h"
#include "kestrom/source/RecentFrames.h"
#include "kestrom/source/SourceVideoPostProcessor.h"
#include "kestrom/source/StashFrameMgr.h"
#include "kestrom/source/VideoPacketDropReader.h"

namespace duzevuzuve {

// Decodes the pictures of an audio-video source ahead of the play point.
class AVSourceVideoRender : public AVSourceCommonRender, private AVStreamFilterDataReceiver {
public:
    // Follows the attributes of the parent, which owns it.
    AVSourceVideoRender(AVSourceContext context, const SourceVideoRender& parent,
                        Threading threading);
    ~AVSourceVideoRender() override;

    void updateVideoTarget(const PlayPoint& sourcePoint, SourceVideoRenderTarget& target);
    // Whether a preview shows one picture and asks for no other: it keeps the size that it has.
    bool standsStill();

private:
    void doRenderEvent(RenderEvent event) override;
    void goOn() override;
    bool checkRenderAttribute() override;
    const AVSourceRenderQueue& queue() const override { return queue_; }
    int outRate() const;  // frames a second that are shown; 0 for any
    size_t mostKeptFrames() const;
    bool readPacket() override;
    std::shared_ptr<AVStreamDecoder> createHwDecoder(const AVStreamParameters& params) override;
    std::shared_ptr<AVStreamDecoder> createSoftDecoder(const AVStreamParameters& params) override;
    int decPkt(const AVPacket* packet) override;
    bool onDecoderCallerExit() override;

    // From the decoder, and from there through the post-processor.
    void onDecodedDataRecvCB(AVFrame* frame) override;
    void expectFrame(int64_t pts);
    void handOn(AVFrame* frame);
    void onAVStreamFilterReceived(AVStreamFilter* from, AVFrame* frame) override;
    void renderVideoFrame(AVFrame* frame);
    void renderStashFrame();
    void pushVideoQueue(AVSourceVideoQueue::ImagePtr image, bool complete);

    int64_t picturesInPass() const;
    void resetRenderContext();
    void checkDecLatencyOverflow();

    const SourceVideoRender& parent_;
    VideoPacketDropReader dropReader_;
    SourceVideoPostProcessor postProcessor_;
    StashFrameMgr stash_;
    RecentFrames recent_;
    AVSourceVideoQueue queue_;  // under waitMutex_

    // Since the last seek or pass of a loop.
    int64_t delivered_ = 0;
    int64_t dropped_ = 0;
    int64_t contextStart_ = 0;  // monotonic, us
    bool firstFrameDecoded_ = false;
    bool rendered_ = false;  // a frame of the part that the clip shows
};

}  // namespace duzevuzuve
