#pragma once

#include "kestrom/effects/AVCommonEffectManager.h"
#include "kestrom/effects/VideoEffect.h"
#include "kestrom/effects/VideoRenderInfo.h"

namespace duzevuzuve {

// Effects that draw. Times are microseconds in the owner's time, durations the owner's length.
class VideoEffectManagerBase : public AVCommonEffectManager {
public:
    using AVCommonEffectManager::AVCommonEffectManager;

    // Control thread.
    void seek(const PlayPeriod& period, bool preview);
    void stopAllDec();

    // Video render thread.
    virtual MediaRenderState renderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) = 0;
    // Lets the effects prepare or release their resources.
    virtual void tickImage(VideoCommRenderEnv& env, int64_t t, int64_t duration);
    virtual bool needRenderWhenPause(VideoCommRenderEnv& env, int64_t t, int64_t duration);
    virtual bool propertiesChanged();
    virtual void deleteGpuResource(Graphic* graphic);
    void releaseRenderEffects() { releaseQueue(queue_); }

protected:
    void refreshVideoRenderEffectQueues(Graphic* graphic);

    EffectQueue<VideoEffect> queue_;
};

}  // namespace duzevuzuve
