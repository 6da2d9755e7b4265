/*
 * Draws stickers over a frame and plays their sound. For a frame the working stickers are gathered
 * from the effect queue, sorted in with picture-in-picture clips when the caller has such, and
 * drawn one over the other. Sound comes from a second queue that only the audio side refreshes and
 * walks, so it doesn't depend on what is being drawn.
 */
#include "kestrom/timeline/StickerManager.h"

#include <algorithm>
#include <tuple>

#include "kestrom/effects/VideoSticker.h"
#include "kestrom/timeline/VideoClipSticker.h"
#include "kestrom/timeline/VideoPIPTrack.h"

namespace duzevuzuve {

MediaRenderState SortableStickerElement::renderImage(VideoCommRenderEnv& env,
                                                     VideoCustomRenderInfo& info) const {
    // An element without a sticker must have both track and clip.
    return sticker ? sticker->render(env, info) : track->renderPIP(env, info, *clip);
}

std::shared_ptr<AVCommonEffect> StickerManager::createEffect(const std::string& type) {
    auto sticker = VideoSticker::CreateVideoSticker(host_, type);
    if (!sticker) return nullptr;
    setEffectOwner(*sticker);
    // renderElements tests this mark: without it the sticker would be drawn on a copy of the
    // frame.
    sticker->setSticker(true);
    return sticker;
}

std::vector<SortableStickerElement> StickerManager::getWorkingStickers(
    VideoCommRenderEnv& env, const VideoCustomRenderInfo& info) {
    refreshVideoRenderEffectQueues(env.graphic);
    std::vector<SortableStickerElement> elements;
    for (auto& [effect, sticker, group] : queue_.entries) {
        if (!sticker->isEnabled()) {
            sticker->deleteGpuResource(env.graphic);
            sticker->stopDec();
            continue;
        }
        if (!sticker->tickSource(env, info.pts, info.duration)) continue;
        // Counts working stickers only: groups 3, 3, 5 get positions 0, 1, 0.
        bool sameGroup = !elements.empty() && elements.back().key == group;
        int position = sameGroup ? elements.back().position + 1 : 0;
        elements.push_back({sticker, nullptr, nullptr, sticker->getZValue(), group, position});
    }
    return elements;
}

MediaRenderState StickerManager::renderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) {
    return renderElements(env, info, getWorkingStickers(env, info));
}

MediaRenderState StickerManager::renderImageWithPIP(VideoCommRenderEnv& env,
                                                    VideoCustomRenderInfo& info,
                                                    std::vector<SortableStickerElement> elements) {
    std::ranges::move(getWorkingStickers(env, info), std::back_inserter(elements));
    // The sort isn't stable, so position is needed to keep the stickers of a group in queue order.
    std::ranges::sort(elements, {}, [](auto& e) { return std::tuple(e.z, e.key, e.position); });
    return renderElements(env, info, elements);
}

// Most elements draw straight over the frame. One that reads what lies below it draws on a copy of
// the frame so far, so that the frame wanders between the record's target and the scratch one.
MediaRenderState StickerManager::renderElements(
    VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
    const std::vector<SortableStickerElement>& elements) {
    MediaRenderState state;
    VideoCustomRenderInfo local = info;
    auto copyFrameTo = [&](KGLRenderTarget* target) {
        // The old target's texture has to be taken first, as setTarget replaces local.target.
        local.restartImages(local.target->colorTexture.get());
        local.setTarget(target, false);
        local.directDraw(env);
    };
    std::shared_ptr<KGLRenderTarget> scratch;
    for (auto& element : elements) {
        auto* sticker = element.sticker;
        if (sticker && (sticker->needInputImage() || !sticker->isSticker())) {
            if (!scratch) scratch = scratchStore_.getTarget(env.graphic, info.target);
            copyFrameTo(local.target == scratch.get() ? info.target : scratch.get());
        } else {
            // Without this the element would get the image left by an earlier copyFrameTo.
            local.restartImages(info.getImage(0));
        }
        auto result = element.renderImage(env, local);
        local.keep = true;
        state.updateStatusIfNeed(result.status);
        // A preview goes on without the element; an export gives up the frame and leaves the
        // target half drawn.
        if (!availMediaRenderStatus(result.status) && env.states->compiling()) {
            state.rendered = false;
            return state;
        }
    }
    // An odd number of copies leaves the frame in the scratch target.
    if (local.target != info.target) copyFrameTo(info.target);
    return state;
}

void StickerManager::deleteGpuResource(Graphic* graphic) {
    VideoEffectManagerBase::deleteGpuResource(graphic);
    scratchStore_.deleteGpuResource(graphic);
}

void StickerManager::renderAudio(AudioCommRenderEnv& env, const AudioCustomRenderInfo& info) {
    // Tested before the refresh, which brings the queue up to date; a version of 0 isn't counted
    // as an edit.
    if (soundQueue_.version && isStale(soundQueue_)) env.states->countSoundEdit();
    stopAbandoned(refreshQueue(soundQueue_, "vclipsticker"));
    for (auto& entry : soundQueue_.entries) {
        if (entry.effect->isEnabled()) entry.as->renderAudio(env, info);
    }
}

}  // namespace duzevuzuve
