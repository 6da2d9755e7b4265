#pragma once

#include <map>

#include "kestrom/effects/EffectManager.h"
#include "kestrom/effects/VideoEffect.h"
#include "kestrom/effects/VideoTransition.h"

namespace duzevuzuve {

class VideoMainTrack;

// The transitions of a main track. Each belongs to the clip before it; the default one takes every
// place that has none. A template, when there is one, joins the clips' pictures in their stead.
class TransitionManager : public EffectManager {
public:
    explicit TransitionManager(const std::shared_ptr<VideoMainTrack>& track);

    // The transition after the clip at that position; the default one for a negative position.
    // Null, and nothing changed, for an unknown type or position.
    std::shared_ptr<VideoTransition> setVideoTransition(const std::string& type, int index);
    std::shared_ptr<VideoTransition> getTransition(int index) const;
    void removeTransition(int index);
    void removeAllTransition();

    // By clip; 0 is the default one. Without report the track isn't laid out again.
    void removeTransitionByClipUuid(uint32_t clipId, bool report);
    // To another clip; the track lays itself out afterwards.
    void moveTransition(uint32_t fromClipId, const std::shared_ptr<Clip>& to);
    bool hasTransitionByClipUuid(uint32_t clipId) const;
    TransitionInfo getTransitionInfoByClipUuid(uint32_t clipId) const;
    void setTransitionRangeByClipUUID(uint32_t clipId, int64_t start, int64_t end);

    // An unknown type removes the template.
    std::shared_ptr<VideoEffect> setVideoTemplate(const std::string& type);
    void removeVideoTemplate();

    void removeEffectByUUID(uint32_t id) override;
    void effectDurationChanged() override;
    int getClipIndexOfTransition(uint32_t id) const override;

    // Control thread.
    void seek(const PlayPeriod& period, bool preview);
    void stopAllDec();

    // Video render thread. Times are the track's.
    bool hasVideoTemplate(Graphic* graphic);  // which draws single clips, too
    MediaRenderState renderImage(VideoCommRenderEnv& env, VideoTransRenderInfo& info);
    bool needRenderWhenPause(VideoCommRenderEnv& env, int64_t pts, int64_t duration);
    void deleteGpuResource(Graphic* graphic);
    void stopVideoRender();

private:
    // What the track uses now, by the id of the clip before each transition; 0 is the default one.
    struct Set {
        std::map<uint32_t, std::shared_ptr<VideoTransition>> transitions;
        std::shared_ptr<VideoEffect> videoTemplate;
    };

    // Runs a change of the set under the lock; it answers whether it changed anything. What it
    // removes must outlive the lock.
    template <class F>
    bool change(F f);
    std::shared_ptr<VideoTransition> find(uint32_t clipId) const;
    uint32_t clipIdAt(int index) const;
    void refreshOnRenderThread(Graphic* graphic);

    const std::weak_ptr<VideoMainTrack> track_;
    Set set_;  // under the manager's lock
    std::atomic<bool> changed_ = true;
    // The video render thread's.
    Set renderSet_;
    std::shared_ptr<VideoTransition> shown_;  // in the last frame
};

}  // namespace duzevuzuve
