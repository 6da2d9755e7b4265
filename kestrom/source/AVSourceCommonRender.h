#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <mutex>
#include <utility>

#include "kestrom/core/CustomThread.h"
#include "kestrom/core/StreamingStates.h"
#include "kestrom/media/clip/AVPacketReader.h"
#include "kestrom/media/clip/SourceRenderTarget.h"
#include "kestrom/media/decode/AVDecodedDataReceiver.h"
#include "kestrom/media/decode/AVStreamDecoder.h"
#include "kestrom/source/AVSourceRenderQueue.h"
#include "kestrom/source/SourceStreamAutoController.h"

namespace duzevuzuve {

// What the renders of an audio-video source share.
struct AVSourceContext {
    std::shared_ptr<StreamingStates> states;
    uint32_t sourceId = 0;
    std::shared_ptr<AVPacketReader> reader;
    // Only with both sound and picture: the serial of the timeline's period whose pictures have
    // begun to come. The sound waits for it.
    std::shared_ptr<std::atomic<int32_t>> videoPeriod;
};

// Decodes one stream of a source, step by step: reads a packet, notices new settings, seeks and
// passes of a loop, decodes, and lets the subclass queue what comes out. The steps run on a thread
// of its own or, without one, on the thread that asks for the data.
//
// Everything belongs to the decoding thread, except the subclass's queue: waitMutex_ guards it, and
// wake_ tells either side of a change.
class AVSourceCommonRender : public AVDecodedDataReceiver,
                             public SourceStreamAutoController::Stream,
                             protected CustomThread {
public:
    enum class Threading { kOwnThread, kCallersThread };

    void seekStream(const PlayPeriod& parent, const PlayPeriod& source,
                    bool onRenderThread) override;
    void switchStream(bool active, bool onRenderThread) override;
    void giveWay(bool rests) override;

protected:
    AVSourceCommonRender(AVSourceContext context, AVMediaType media, Threading threading);

    enum class RenderEvent {
        kUpdate,  // settings or attributes changed
        kFlush,   // a new seek
        kDelete,  // decoding is switched off
        kEndOfStream,
        kLoopSwitch,  // a pass of a looping clip has ended
    };
    virtual void doRenderEvent(RenderEvent event) = 0;
    // A seek that needs no new start: what the decoder has given or still holds lies at its target.
    virtual void goOn() {}
    virtual bool checkRenderAttribute() = 0;  // whether the subclass's attributes changed
    virtual const AVSourceRenderQueue& queue() const = 0;

    virtual bool readPacket();
    virtual bool doFilterPacket(const AVPacketWithMetadata& /*packet*/) { return true; }
    virtual std::shared_ptr<AVStreamDecoder> createHwDecoder(const AVStreamParameters& params);
    virtual std::shared_ptr<AVStreamDecoder> createSoftDecoder(const AVStreamParameters& params);
    virtual int decPkt(const AVPacket* packet);  // null drains the decoder

    void onDecodedDataRecvCB(AVFrame* frame) override;
    bool onDecoderCallerExit() override;

    // One step; false when there is nothing to do for now.
    bool decodeRenderLoop();
    void decodeRenderEnd();
    // Says that the file can't be played as its clip wants it. Any thread.
    void reportError(const std::string& reason) const;

    // Render thread: repeats update, which moves data from the queue into the target and returns
    // whether it took any, until the target has what it needs or may not wait any longer.
    template <class Update>
    void updateTarget(const SourceRenderTarget& target, Update&& update);

    AVStreamDecoder* decoder() const { return decoder_.get(); }  // null until the first packet

    const AVSourceContext context_;
    const bool ownThread_;
    AVPacketPtsInfo ptsInfo_;      // as of the last packet read
    AVPacketWithMetadata packet_;  // the last packet read
    SeekInfo seekTaken_;
    int64_t wrapsTaken_ = 0;
    std::atomic<bool> forceSoftware_{false};  // the render thread may set it

private:
    static bool wantsMore(MediaRenderStatus status) {
        return status == MediaRenderStatus::kBehind || status == MediaRenderStatus::kNotReady ||
               status == MediaRenderStatus::kEmpty;
    }

    void threadLoopInternal() override;
    bool mayReadLocked() const;
    void checkReadPtsInfo();
    void flushDecoder();
    void decodePacket();
    void decodeEndOfStream();
    void createDecoder();
    void giveUp();
    void reportUndecodable() const;
    void reportBreak() const;

    const AVMediaType media_;
    std::shared_ptr<AVStreamDecoder> decoder_;
    bool unsupported_ = false;  // nothing decodes this stream
    bool needKeyFrame_ = true;
    bool contextDirty_ = true;
    int settingTaken_ = -1;
    int eofHandled_ = -1;  // the seek whose end of stream was handled
    int hwFailures_ = 0;
    int badPackets_ = 0;  // in a row, without a frame between them
    bool activeOnCaller_ = false;
    bool rests_ = false;  // under waitMutex_
};

template <class Update>
void AVSourceCommonRender::updateTarget(const SourceRenderTarget& target, Update&& update) {
    if (ownThread_) {
        std::unique_lock lock(waitMutex_);
        if (update() || std::exchange(rests_, false)) notify();
        if (target.needUpdate() && context_.states && context_.states->compiling()) {
            wake_.wait_for(lock, std::chrono::milliseconds(20));
            if (update()) notify();
        }
    } else {
        activeOnCaller_ = true;
        bool progress = true;
        do {
            progress = decodeRenderLoop();
            progress |= update();
        } while (progress && wantsMore(target.status));
    }
    if (target.status == MediaRenderStatus::kEndOfStream) reportBreak();
}

}  // namespace duzevuzuve
