/*
 * Brings the pictures of a source into a texture, in a play period of its own that restarts when
 * the timeline begins a newer one or the time jumps back. updateFrame() first lets the stream
 * follow the time, then fetches a frame and uploads it, after which processFrame() may put another
 * picture in its place. Still pictures skip the range checks and are loaded once.
 */
#include "kestrom/effects/AutoVideoFrameGpuLoader.h"

#include <chrono>
#include <thread>
#include <utility>

#include "kestrom/effects/EffectHost.h"
#include "kestrom/source/SourceManager.h"

namespace duzevuzuve {
namespace {

// A request this much earlier than the one before is a jump, not the jitter of playback.
constexpr int64_t kJumpBackUs = 100'000;

}  // namespace

std::shared_ptr<AutoVideoFrameGpuLoader> AutoVideoFrameGpuLoader::createTextureLoader(
    const std::weak_ptr<EffectHost>& host, const std::string& path, SourceType type) {
    const auto owner = host.lock();
    auto source =
        owner ? owner->getSourceManager()->createSource(path, type, false, false) : nullptr;
    return source ? std::make_shared<AutoVideoFrameGpuLoader>(std::move(source)) : nullptr;
}

AutoVideoFrameGpuLoader::AutoVideoFrameGpuLoader(std::shared_ptr<Source> source)
    : source_(std::move(source)),
      isImage_(isImageSourceType(source_->getRawAttribute().type)),
      render_(source_->getVideoRender()) {}

bool AutoVideoFrameGpuLoader::plays(const std::string& path) const {
    return path == getPath() && source_->getRawAttribute().error.empty();
}

void AutoVideoFrameGpuLoader::reportError(VideoCommRenderEnv& env) const {
    const std::string& error = source_->getRawAttribute().error;
    if (!error.empty()) env.states->mediaErrors().report(getPath(), error);
}

void AutoVideoFrameGpuLoader::setTimeRange(const AVTimeRange& range) {
    range_.setRange(range);
    if (!isImage_ && render_) source_->setParentRange(range.getStartUs(), range.getEndUs());
}

void AutoVideoFrameGpuLoader::tickSource(VideoCommRenderEnv& env, int64_t t) {
    if (isImage_ || !render_) return;
    // Between the activation and the retention range nothing is started or released, so a time
    // that wavers around an edge doesn't make the decoder stop and start again.
    if (range_.getActivationRange().isInRange(t)) {
        checkPeriod(env.playPoint.period, t);
        render_->checkStreamStatusOnRenderThread(pointAt(t), 0, nullptr);
    } else if (!range_.getRetentionRange().isInRange(t)) {
        deleteGpuResource(env.graphic);
        activeRender(false);
    }
}

MediaRenderState AutoVideoFrameGpuLoader::updateFrame(VideoCommRenderEnv& env, int64_t t) {
    if (render_ && isImage_) return {MediaRenderStatus::kRendered, updateImageFrame(env)};
    tickSource(env, t);
    // No frame is due here, so this counts as available rather than as still loading.
    if (!render_ || !range_.getClippedRange().isInRange(t)) {
        return {MediaRenderStatus::kAvailable, true};
    }
    return renderLoadFrame(env, pointAt(t));
}

MediaRenderState AutoVideoFrameGpuLoader::updateFrameBlock(VideoCommRenderEnv& env, int64_t t,
                                                           int tries) {
    MediaRenderState state = updateFrame(env, t);
    // The first attempt counts as well: 5 tries make at most 5 calls with 4 pauses, and 0 or 1
    // make a single call.
    while (!availMediaRenderStatus(state.status) && --tries > 0) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        state = updateFrame(env, t);
    }
    return state;
}

bool AutoVideoFrameGpuLoader::updateImageFrame(VideoCommRenderEnv& env) {
    // A file without pictures counts as done. As long as no texture has come, each call tries
    // again.
    if (!render_ || getTexture()) return true;
    adopted_ = env.playPoint.period;
    period_.startNewPeriod(0);
    const MediaRenderState state = renderLoadFrame(env, pointAt(0));
    // The texture has the picture by now, so the decoded frame needn't be kept.
    target_.clear();
    return availMediaRenderStatus(state.status) || getTexture();
}

KGLTexture* AutoVideoFrameGpuLoader::getTexture() const {
    return processed_ ? processed_->colorTexture.get() : textures_.getTexture();
}

void AutoVideoFrameGpuLoader::activeRender(bool active) {
    if (render_) render_->activeStream(active, true);
}

void AutoVideoFrameGpuLoader::setInvalid() {
    // Without this, checkPeriod() would take the timeline's current period for one already adopted
    // and not seek.
    adopted_.resetPeriod();
    activeRender(false);
}

void AutoVideoFrameGpuLoader::deleteGpuResource(Graphic*) {
    // tickSource() comes here for every time outside the retention range, so only the first call
    // after a load does the work.
    if (std::exchange(released_, true)) return;
    target_.clear();
    textures_.destroyGraphicResource();
    processed_ = nullptr;
}

void AutoVideoFrameGpuLoader::checkPeriod(const PlayPeriod& period, int64_t t) {
    // The time is stored on every call, whatever follows. Going from 2000000 to 1950000 is jitter,
    // while going to 1850000 is 150000 back and starts a new period.
    const bool jumpedBack = std::exchange(lastTime_, t) - t > kJumpBackUs;
    if (!period.largeThan(adopted_) && !jumpedBack) return;
    adopted_ = period;
    // The period has to start at t before the seek, and before tickSource() calls pointAt(), which
    // counts from that start.
    period_.startNewPeriod(t);
    render_->seek(period_, false);
}

MediaRenderState AutoVideoFrameGpuLoader::renderLoadFrame(VideoCommRenderEnv& env,
                                                          const PlayPoint& point) {
    released_ = false;
    render_->updateVideoTargetWithAutoCtl(point, target_);
    textures_.updateTexture(target_, env.graphic, source_->getRawAttribute().video);
    if (KGLTexture* frame = textures_.getTexture()) processFrame(env, frame);
    return {target_.status, getTexture() != nullptr};
}

}  // namespace duzevuzuve
