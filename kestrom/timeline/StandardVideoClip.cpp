#include "kestrom/timeline/StandardVideoClip.h"

namespace duzevuzuve {

bool StandardVideoClip::isStillImage() const {
    return isImageSourceType(getMediaSource().getRawAttribute().type);
}

float StandardVideoClip::getMediaAspect() const {
    return getMediaSource().getRawAttribute().video.ratio;
}

void StandardVideoClip::onSetFilePath() {
    context_->setVideoAttribute(getMediaSource().getRawAttribute().video);
}

std::shared_ptr<Clip> StandardVideoClip::dupClip() const {
    auto copy = std::make_shared<StandardVideoClip>(*this);
    copy->createEffectMgr();
    return copy;
}

MediaRenderState StandardVideoClip::renderImage(VideoCommRenderEnv& env,
                                                VideoCustomRenderInfo& info) {
    auto render = getMediaSource().getVideoRender(sourceTarget_.get());
    if (!render) {
        info.directDraw(env);
        return {};
    }

    AVTimeRange range = getTrackRange();
    int64_t clipTime = info.pts - range.getStartUs();
    // A picture that is to be uploaded again must not be replaced before that.
    if (!sourceTarget_->needIRR(false) || !sourceTarget_->image()) {
        render->updateVideoTargetWithAutoCtl(toSourcePoint(env.playPoint, clipTime),
                                             *sourceTarget_);
    }
    MediaRenderState state{sourceTarget_->status};
    VideoCustomRenderInfo local(info.opaque, clipTime, range.getDuration(), info.target, info.keep);
    context_->updateTextureFromSource(env, *sourceTarget_, local);
    // Without a new picture a preview shows the clip's last one, or before its first one what the
    // window shows already; an export waits.
    const bool showsLast =
        env.states->preview() && (sourceTarget_->image() != nullptr || !info.opaque);
    if (!availMediaRenderStatus(state.status) && !showsLast) {
        state.rendered = false;
        return state;
    }
    // Media that ended without a single picture can't be read: an export mustn't take it for black.
    if (state.status == MediaRenderStatus::kEndOfStream && !sourceTarget_->image()) {
        env.states->mediaErrors().report(getMediaSource().getSrcPath(),
                                         "there is no picture in this part of it");
        if (env.states->compiling()) return {MediaRenderStatus::kFailed, false};
    }
    state.updateStateIfNeed(context_->renderImage(env, local));
    return state;
}

}  // namespace duzevuzuve
