/*
 * Draws clips that float over the frame, either one by one among the stickers or all at once. For
 * the first way, getWorkingPIP lists the clips that have a picture and renderPIP then draws a
 * single one of them; both convert the timeline's time to the track's themselves.
 */
#include "kestrom/timeline/VideoPIPTrack.h"

#include <algorithm>
#include <limits>

namespace duzevuzuve {

void VideoPIPTrack::getWorkingPIP(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                                  std::vector<SortableStickerElement>& elements) {
    checkMaxEnd(info.duration);
    refreshVideoClips(env.graphic);
    AVTimeRange range = getEffectiveRange();
    // Track 2 gets the smallest int plus 2. A negative index counts as 0, since adding it would
    // overflow.
    int key = std::numeric_limits<int>::min() + std::max(getIndex(), 0);
    for (int index = 0; auto& clip : videoClips_) {
        int position = index++;
        auto* video = clip->QueryVideoClip();
        if (video && video->tickImage(env, info.pts - range.getStartUs())) {
            // The element gets plain pointers to clips that videoClips_ holds, so it has to be
            // used before the next refresh.
            elements.push_back({nullptr, this, video, video->getZValue(), key, position});
        }
    }
    serveCapture(env, info.target);
}

MediaRenderState VideoPIPTrack::renderPIP(VideoCommRenderEnv& env,
                                          const VideoCustomRenderInfo& info, VideoClip& clip) {
    if (!info.keep) {
        env.graphic->getKGLGraphic()->clearRenderTargetColor(info.target, clearColor(false));
    }
    AVTimeRange range = getEffectiveRange();
    // Drawn with keep set, because the target is either cleared above or holds a picture to draw
    // over.
    VideoCustomRenderInfo record(false, info.pts - range.getStartUs(), range.getDuration(),
                                 info.target, true);
    return clip.renderImage(env, record);
}

MediaRenderState VideoPIPTrack::onRenderImage(VideoCommRenderEnv& env,
                                              VideoCustomRenderInfo& info) {
    if (!info.keep) {
        env.graphic->getKGLGraphic()->clearRenderTargetColor(info.target, clearColor(false));
    }
    MediaRenderState state;
    // The time is already the track's here, as renderImage has converted it.
    VideoCustomRenderInfo record(false, info.pts, info.duration, info.target, true);
    for (auto& clip : videoClips_) {
        auto* video = clip->QueryVideoClip();
        if (!video || !video->tickImage(env, info.pts)) continue;
        if (!env.merge(video->renderImage(env, record), state)) break;
    }
    return state;
}

}  // namespace duzevuzuve
