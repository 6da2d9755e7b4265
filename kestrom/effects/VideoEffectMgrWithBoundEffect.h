#pragma once

#include <functional>

#include "kestrom/effects/VideoEffectManager.h"

namespace duzevuzuve {

// Has effects of its own that no one can remove; they draw before those of the groups.
class VideoEffectMgrWithBoundEffect : public VideoEffectManager {
public:
    using VideoEffectManager::VideoEffectManager;

    // Before the first frame only.
    void addBoundEffect(std::shared_ptr<VideoEffect> effect);
    // Null when no bound effect has that type name.
    std::shared_ptr<VideoEffect> getBindEffect(const std::string& name) const;

    // How a clip's time becomes its media's; before the first frame only.
    void setSourceClock(std::function<int64_t(int64_t)> clock) { sourceClock_ = std::move(clock); }
    int64_t getSourceTime(int64_t t) const override { return sourceClock_ ? sourceClock_(t) : t; }

    // Where the clip lies; before the first edit only.
    void setPlace(std::function<AVTimeRange()> place) { place_ = std::move(place); }
    AVTimeRange getPlace() const override { return place_ ? place_() : AVTimeRange(); }

    void tickImage(VideoCommRenderEnv& env, int64_t t, int64_t duration) override;
    bool needRenderWhenPause(VideoCommRenderEnv& env, int64_t t, int64_t duration) override;
    bool propertiesChanged() override;
    void deleteGpuResource(Graphic* graphic) override;

protected:
    void getWorkingEffects(VideoCommRenderEnv& env, int64_t t, int64_t duration,
                           VEMRenderContext& out) override;

private:
    std::vector<std::shared_ptr<VideoEffect>> boundEffects_;
    std::function<int64_t(int64_t)> sourceClock_;
    std::function<AVTimeRange()> place_;
};

}  // namespace duzevuzuve
