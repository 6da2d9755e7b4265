#pragma once

#include <memory>
#include <string>

#include "kestrom/core/CustomThread.h"
#include "kestrom/core/Snapshot.h"
#include "kestrom/core/StreamingStates.h"
#include "kestrom/media/clip/SourceAttributes.h"
#include "kestrom/media/clip/SourceSettingApplyer.h"
#include "kestrom/source/AVSourceVideoQueue.h"
#include "kestrom/source/SourceVideoPostProcessor.h"
#include "kestrom/source/SourceVideoRender.h"
#include "kestrom/stickers/StickerDecoder.h"

namespace duzevuzuve {

// Plays an animated picture: draws its frames on a thread of its own, a little ahead of the play
// point. Of a clip's settings only the trim and the loop apply.
class DynamicStickerRender : public SourceVideoRender,
                             public SourceSettingApplyer,
                             private SourceStreamAutoController::Stream,
                             private AVStreamFilterDataReceiver,
                             private CustomThread {
public:
    DynamicStickerRender(std::shared_ptr<StreamingStates> states, const std::string& path,
                         SourceType type);
    ~DynamicStickerRender() override;

    int getFrameCount() const { return decoder_.getFrameCount(); }
    void getSourceRawAttribute(SourceRawAttribute& raw) const;

    void setSettingAttr(const SourceSettingAttribute& settings) override;
    SourceSettingAttribute getSettingAttr() const override { return settings_.get(); }

private:
    void seekStream(const PlayPeriod& parent, const PlayPeriod& source, bool) override;
    void switchStream(bool active, bool onRenderThread) override;
    void updateVideoTarget(const PlayPoint& sourcePoint, SourceVideoRenderTarget& target) override;

    void threadLoopInternal() override;
    bool seekInfoChangedLocked() const { return seek_.generation != queue_.seek().generation; }
    bool checkReadStateLocked() const;
    void updateSeekInfoLocked();
    void renderNextFrame();
    void pushQueue(AVSourceVideoQueue::ImagePtr image);  // null ends the stream
    void onAVStreamFilterReceived(AVStreamFilter* from, AVFrame* frame) override;

    const std::shared_ptr<StreamingStates> states_;
    const std::string path_;
    Snapshot<SourceSettingAttribute> settings_;

    // Under waitMutex_: the last seek asked for, and the pictures of the last one taken.
    SeekInfo seek_;
    AVSourceVideoQueue queue_;

    // The worker's own.
    StickerDecoder decoder_;
    SourceVideoPostProcessor postProcessor_;
    int index_ = 0;        // of the frame in hand
    int64_t nextPts_ = 0;  // clip time; grows on from pass to pass of a loop
};

}  // namespace duzevuzuve
