/*
 * Shows a film or picture as a sticker over the frame and plays its sound. For each frame the
 * media source fills the target, the texture manager uploads it, the bound effects adjust it and
 * the transformer places it. Outside its time the sticker only lets the source prepare or stop.
 * Picture and sound come from the same media source, and both turn timeline times into sticker
 * times first. Changes of media or settings end in refreshMediaInfo, which hands the sticker's
 * length to the source.
 */
#include "kestrom/timeline/VideoClipSticker.h"

#include "kestrom/core/SizeUtils.h"
#include "kestrom/effects/EffectHost.h"
#include "kestrom/effects/VideoAdjustEffect.h"
#include "kestrom/effects/VideoEnhanceEffect.h"
#include "kestrom/timeline/MediaSound.h"

namespace duzevuzuve {
namespace {

// A free function because media_ needs the manager in the initialiser list. Gives an empty pointer
// once the host is gone.
std::weak_ptr<SourceManager> sourceManagerOf(const std::weak_ptr<EffectHost>& host) {
    const auto alive = host.lock();
    return alive ? alive->getSourceManager() : nullptr;
}

}  // namespace

VideoClipSticker::VideoClipSticker(std::weak_ptr<EffectHost> host)
    : VideoSticker(host),
      media_(sourceManagerOf(host)),
      boundEffects_(std::make_shared<PreNormVideoEffectMgr>(host)),
      audioEffects_(std::make_shared<AudioEffectManager>(host)) {
    desc.name = "vclipsticker";
    // The transformer is built with the same 0.1; change the two together.
    desc.addProp("vchratio", 0.1, 0.01, 20.0);
    boundEffects_->addBoundEffect(std::make_shared<VideoAdjustEffect>(host));
    auto enhance = std::make_shared<VideoEnhanceEffect>(host);
    enhance->setEnable(false);
    boundEffects_->addBoundEffect(std::move(enhance));
}

void VideoClipSticker::setMedia(const std::string& path, SourceType type) {
    media_.setSrcPath(path, type);
    refreshMediaInfo();
}

void VideoClipSticker::changeSettings(const std::function<void(SourceSettingAttribute&)>& change) {
    media_.changeSettings(change);
    refreshMediaInfo();
}

void VideoClipSticker::refreshMediaInfo() {
    // Called by hand because media that was just exchanged may still have the range of its former
    // owner.
    onSettingChanged(kRangeChanged);
    markChanged();
}

void VideoClipSticker::onSettingChanged(int flags) {
    // The media's range is in sticker time: a sticker from 4 to 10 s gives 0 to 6 s.
    if (flags & kRangeChanged) media_.setParentRange(0, getCustomRange().getDuration());
}

bool VideoClipSticker::onCheckProp(const std::string& name, const PropValue& value) {
    av_log(nullptr, AV_LOG_INFO, "VideoClipSticker %s changed\n", name.c_str());
    if (name != "vchratio") return VideoSticker::onCheckProp(name, value);
    transformer_.setVideoCanvasSizeRatio(float(value.getFloatValue(-1)), true);
    return true;
}

void VideoClipSticker::seek(const PlayPeriod& period, bool preview) {
    media_.seek({period.serial, period.start - getCustomRange().getStartUs()}, preview);
}

// Its period begins where the timeline's does, so that it shows whether the sticker has moved.
PlayPoint VideoClipSticker::toSourcePoint(const PlayPoint& point, int64_t t) const {
    // With a period begun at 4 s, an offset of 2 s and a sticker starting at 3 s, the sticker time
    // at 6 s is 3 s and the period starts at 1 s. Moving the sticker to 5 s makes that -1 s, so
    // the source can tell that it has to go elsewhere.
    return {{point.period.serial, getEffectTime(t) - point.offset}, point.samplePos, point.offset};
}

bool VideoClipSticker::doTickSource(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) {
    // When the base answers true the source is left alone here, since doRender asks it for the
    // picture itself.
    if (VideoSticker::doTickSource(env, t, parentDur)) return true;
    if (const auto render = media_.getVideoRender(nullptr)) {
        // Decoding starts ahead of the sticker and stops after it.
        render->prepareOnRenderThread(toSourcePoint(env.playPoint, t), *env.states);
    }
    if (inDeactiveRange(t)) target_->clear();
    return false;
}

// An export mustn't go on without what can't be read.
bool VideoClipSticker::reportBrokenMedia(VideoCommRenderEnv& env) const {
    const SourceRawAttribute raw = media_.getRawAttribute();
    std::string error = raw.error;
    // Media can open without an error and still end before it gives a picture. An end of stream
    // with a picture in hand is no error, as that picture can go on being shown.
    if (error.empty() && raw.hasVideo && target_->status == MediaRenderStatus::kEndOfStream &&
        !target_->image())
        error = "there is no picture in this part of it";
    if (error.empty()) return false;
    env.states->mediaErrors().report(media_.getSrcPath(), error);
    return true;
}

MediaRenderState VideoClipSticker::doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) {
    const auto render = media_.getVideoRender(target_.get());
    // A picture that is to be uploaded again must not be replaced before that.
    if (render && (!target_->needIRR(false) || !target_->image()))
        render->updateVideoTargetWithAutoCtl(toSourcePoint(env.playPoint, info.pts), *target_);
    // The report comes first in the condition, so a preview reports broken media as well; only an
    // export fails because of it.
    if (reportBrokenMedia(env) && env.states->compiling())
        return {MediaRenderStatus::kFailed, false};
    if (!render) return {};

    MediaRenderState state{target_->status, false};
    // An export gives the status back rather than draw an older picture. A preview goes on with
    // whatever texture it has.
    if (!availMediaRenderStatus(state.status) && env.states->compiling()) return state;
    textures_.updateTexture(*target_, env.graphic, media_.getRawAttribute().video);
    if (!textures_.getTexture()) return state;

    const TimePoint point = getEffectTimePoint(info.pts);
    // The bound effects work in sticker time on a record of their own, while info keeps the
    // frame's target for drawSticker.
    VideoCustomRenderInfo record(false, point.first, point.second, textures_.getTexture(), nullptr,
                                 false);
    record.sourcePts = textures_.getRawPts();
    record.sourceValid = textures_.hasImage();
    record.sourceStatus = textures_.getStatus();
    const MediaRenderState adjusted = boundEffects_->renderImage(env, record);
    KGLTexture* image = boundEffects_->getPreNormImage(record, adjusted);
    if (!image) return {MediaRenderStatus::kFailed, false};

    // Set for every frame, before the transformer is used, because new media or another output
    // size changes the aspects.
    transformer_.setVideoAspect(getSizeRatio(image->size, kOrientation0));
    transformer_.setCanvasAspect(getSizeRatio(info.target->size, kOrientation0));
    setAffineInfo(env, transformer_, point.first, false);
    drawSticker(env, info, transformer_, point, image,
                env.graphic->getStandardVertexBuffer({.flip = vmirror_, .mirror = hmirror_}));
    state.rendered = true;
    state.updateStatusIfNeed(adjusted.status);
    return state;
}

void VideoClipSticker::renderAudio(AudioCommRenderEnv& env, const AudioCustomRenderInfo& info) {
    checkRange(info.duration);
    const int64_t time = getEffectTime(info.pts);
    // The playing range is in sticker time, like the position: at 5 s on the timeline, a sticker
    // from 4 to 10 s is at 1 s of 0 to 6 s.
    const AVTimeRange playing(0, getEffectDur());
    renderMediaSound(env, media_, *audioEffects_, toSourcePoint(env.playPoint, info.pts), playing,
                     {time, playing.getDuration()});
}

void VideoClipSticker::deleteGpuResource(Graphic* graphic) {
    textures_.destroyGraphicResource();
    boundEffects_->deleteGpuResource(graphic);
    VideoSticker::deleteGpuResource(graphic);
}

void* VideoClipSticker::QueryInterface(std::string_view id) {
    return id == "vclipsticker" ? this : VideoSticker::QueryInterface(id);
}

}  // namespace duzevuzuve
