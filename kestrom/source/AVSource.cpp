/*
 * Opens a media file with one reader and makes a render for its sound, its pictures or both,
 * depending on what the file has. Each wrapper owns its render, registers it with the controller
 * as the stream to drive and forwards the requests for a target to it. The two renders share the
 * reader and, through the context, the state that lets sound wait for the picture.
 */
#include "kestrom/source/AVSource.h"

#include "kestrom/source/AVSourceAudioRender.h"
#include "kestrom/source/AVSourceVideoRender.h"

namespace duzevuzuve {
namespace {

// Pictures are decoded ahead, on a thread of their own.
class AVSourceVideoRenderWrapper : public SourceVideoRender {
public:
    explicit AVSourceVideoRenderWrapper(const AVSourceContext& context)
        : render_(context, *this, AVSourceCommonRender::Threading::kOwnThread) {
        controller_.setStream(&render_);
    }

private:
    void updateVideoTarget(const PlayPoint& sourcePoint, SourceVideoRenderTarget& target) override {
        render_.updateVideoTarget(sourcePoint, target);
    }
    // A new output size starts a new period only if the render stands still; a moving one goes on
    // without a restart.
    void onUpdateAttributeLocked(AttributeName name) override {
        if (name == AttributeName::kVideoOutSize && render_.standsStill())
            controller_.beginNewPeriod();
    }

    AVSourceVideoRender render_;
};

// Sound is decoded when it is asked for.
class AVSourceAudioRenderWrapper : public SourceAudioRender {
public:
    explicit AVSourceAudioRenderWrapper(const AVSourceContext& context)
        : render_(context, *this, AVSourceCommonRender::Threading::kCallersThread) {
        controller_.setStream(&render_);
    }

private:
    void updateAudioTarget(const PlayPoint& point, const PlayPoint& sourcePoint,
                           SourceAudioRenderTarget& target) override {
        render_.updateAudioTarget(point, sourcePoint, target);
    }

    AVSourceAudioRender render_;
};

}  // namespace

AVSource::AVSource(const std::shared_ptr<StreamingStates>& states, const std::string& path,
                   DemuxMode mode, const SourceSettingAttribute& settings)
    : reader_(std::make_shared<AVIndependPacketReader>(path, mode, settings)) {
    settings_ = reader_.get();
    raw_ = reader_->getSourceRawAttribute();

    AVSourceContext context{states, getId(), reader_, nullptr};
    // Must be set before the renders are made, as both are to get the same counter. With only one
    // stream it stays null, and sound then never waits for a picture.
    if (raw_.hasAudio && raw_.hasVideo) {
        context.videoPeriod = std::make_shared<std::atomic<int32_t>>(PlayPeriod::kNone);
    }
    if (raw_.hasAudio) audioRender_ = std::make_shared<AVSourceAudioRenderWrapper>(context);
    if (raw_.hasVideo) videoRender_ = std::make_shared<AVSourceVideoRenderWrapper>(context);
}

}  // namespace duzevuzuve
