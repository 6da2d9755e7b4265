#pragma once

#include "kestrom/effects/KeyFrameMapper.h"
#include "kestrom/effects/VideoEffect.h"
#include "kestrom/templates/EngineCommon.h"
#include "kestrom/templates/ImageFilter.h"

namespace VAV {

using namespace duzevuzuve;

// "eng1imgfilter": the look of a filter file, as strong as "power" says at the time.
class VideoEngine1ImageFilterEffect : public VideoEffect, public EngineCommon {
public:
    explicit VideoEngine1ImageFilterEffect(std::weak_ptr<EffectHost> host);

    // Any thread, which reads the file unless it is in the cache. Without a path, or a filter in
    // the file, the picture stays as it is.
    void setKzFilterName(const std::string& path);

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    bool somethingDirty() override { return filterChanged_; }
    std::vector<int64_t> getNewProgramTimes() const override { return {0}; }
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    std::string path_;                          // this and the next under the effect's lock
    std::shared_ptr<ImageFilterData> newData_;  // for the render thread
    std::atomic<bool> filterChanged_ = false;

    // The render thread's.
    KeyFrameMapper<float> power_;
    ImageFilter filter_;
};

}  // namespace VAV
