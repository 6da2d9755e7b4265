/*
 * Plays a second film in step with a clip and draws the clip's picture with that film as its mask.
 * A setting made on any thread waits in a snapshot until the render thread takes it over, at the
 * start of each tick and each draw; from then on that thread works on its own copy. Ticks can
 * prepare the film while the effect isn't working yet, and drawing then asks for the moment that
 * belongs to the clip's decoded frame.
 */
#include "kestrom/effects/VideoMattingEffect.h"

#include <algorithm>

#include "kestrom/effects/EffectManager.h"
#include "kestrom/graphics/MaskingBlendPainter.h"

namespace duzevuzuve {

VideoMattingEffect::VideoMattingEffect(std::weak_ptr<EffectHost> host)
    : VideoEffect(std::move(host)) {
    desc.name = "matting";
}

// The file is opened before anybody could have to wait for it.
void VideoMattingEffect::setMattingConfig(const VideoMattingConfig& config) {
    // A loader that already plays this path is kept and only gets the new settings, so a changed
    // trim range doesn't open the file again.
    auto loader = setting_.get().loader;
    if (config.path.empty()) {
        loader = nullptr;
    } else if (!loader || !loader->plays(config.path)) {
        loader = AutoVideoFrameGpuLoader::createTextureLoader(host_, config.path, kSourceNone);
    }
    if (loader) {
        SourceSettingAttribute settings;
        settings.trimRange = config.trimRange;
        loader->getSource()->setSourceSettingAttribute(settings);
        loader->getSource()->setDecMode(config.softDecode, std::clamp(config.decoderThreads, 3, 8));
    }
    // Published last: the render thread can't meet a new loader before its trim range and decoder
    // mode are set.
    setting_.set({config.sourceRange, loader});
    markChanged();
}

// The swap happens here because freeing the old loader's textures takes a Graphic, which the
// setter doesn't have. If only the range changed, the loader and its textures stay.
void VideoMattingEffect::updateMattingConfig(Graphic* graphic) {
    Setting wanted = setting_.get();
    if (applied_.loader && applied_.loader != wanted.loader)
        applied_.loader->deleteGpuResource(graphic);
    applied_ = std::move(wanted);
}

// The matte's moment for a time of the clip; before the effect that of its start.
int64_t VideoMattingEffect::matteTime(int64_t t) const {
    // For an effect that starts at 2 s, t = 1.5 s has the effect time -0.5 s and gives 2 s, while
    // t = 3 s stays 3 s.
    const int64_t due = std::max(t, t - getEffectTime(t));
    const auto owner = getOwner();
    return (owner ? owner->getSourceTime(due) : due) - applied_.sourceRange.getStartUs();
}

bool VideoMattingEffect::doTickSource(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) {
    updateMattingConfig(env.graphic);
    const bool working = VideoEffect::doTickSource(env, t, parentDur);
    if (!working && applied_.loader && inActiveRange(t))
        applied_.loader->tickSource(env, matteTime(t));
    return working;
}

bool VideoMattingEffect::doesEffectWork(VideoCommRenderEnv&, int64_t, int64_t) {
    return applied_.loader != nullptr;
}

// Never waits: what isn't decoded yet makes an export ask again and a preview keep its last frame.
MediaRenderState VideoMattingEffect::doRender(VideoCommRenderEnv& env,
                                              VideoCustomRenderInfo& info) {
    constexpr MediaRenderState kNothingToDo{MediaRenderStatus::kRendered, false};
    updateMattingConfig(env.graphic);
    AutoVideoFrameGpuLoader* loader = applied_.loader.get();
    if (!loader || !info.sourceValid || !applied_.sourceRange.isInRange(info.sourcePts))
        return kNothingToDo;

    MediaRenderState state;
    const bool sourceIsOld = !availMediaRenderStatus(info.sourceStatus) &&
                             info.sourceStatus != MediaRenderStatus::kNotReady;
    if (sourceIsOld) {
        // After a seek the clip still shows the picture of before, and so does the matte.
        loader->tickSource(env, matteTime(info.pts));
    } else {
        // Asks by the decoded frame's time, not by the clip's, so that the mask fits the picture
        // really shown: a frame at 5 s in a range from 4 s gets the film's 1 s.
        state = loader->updateFrame(env, info.sourcePts - applied_.sourceRange.getStartUs());
        const bool matteIsOld =
            !availMediaRenderStatus(state.status) && state.status != MediaRenderStatus::kNotReady;
        if (matteIsOld) return {state.status, false};
    }
    KGLTexture* matte = loader->getTexture();
    if (!matte) {
        loader->reportError(env);
        return {state.status, false};
    }

    MaskingBlendPainter* painter = env.graphic->getMaskingBlendPainter();
    painter->hollow_out = 0;
    painter->draw({.vertexBuffer = env.graphic->getStandardVertexBuffer(),
                   .textures = {info.getImage(0), matte}},
                  info.target, nullptr, painter->getGsoIndex(PipelineBlendState::copy));
    return {state.status, true};
}

void VideoMattingEffect::stopDec() {
    // Taken from the snapshot, so that a loader the render thread hasn't taken over yet is stopped
    // too.
    if (const auto loader = setting_.get().loader) loader->getSource()->active(false);
}

void VideoMattingEffect::deleteGpuResource(Graphic* graphic) {
    if (applied_.loader) {
        applied_.loader->deleteGpuResource(graphic);
        applied_.loader->setInvalid();
    }
    VideoEffect::deleteGpuResource(graphic);
}

void* VideoMattingEffect::QueryInterface(std::string_view id) {
    return id == "matting" ? this : VideoEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
