#pragma once

#include "kestrom/effects/KeyFrameMapper.h"
#include "kestrom/effects/VideoEffect.h"
#include "kestrom/templates/EngineCommon.h"
#include "kestrom/templates/ImageFilter.h"

namespace VAV {

// "eng1imgfilter": the look of a filter file, as strong as "power" says at the time.
class VideoEngine1ImageFilterEffect : public duzevuzuve::VideoEffect,
                                      public duzevuzuve::EngineCommon {
public:
    explicit VideoEngine1ImageFilterEffect(std::weak_ptr<duzevuzuve::EffectHost> host);

    // Any thread, which reads the file unless it is in the cache. Without a path, or a filter in
    // the file, the picture stays as it is.
    void setKzFilterName(const std::string& path);

    void deleteGpuResource(duzevuzuve::Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const duzevuzuve::PropValue& value) override;
    bool somethingDirty() override { return filterChanged_; }
    std::vector<int64_t> getNewProgramTimes() const override { return {0}; }
    duzevuzuve::MediaRenderState doRender(duzevuzuve::VideoCommRenderEnv& env,
                                          duzevuzuve::VideoCustomRenderInfo& info) override;

private:
    std::string path_;                          // this and the next under the effect's lock
    std::shared_ptr<ImageFilterData> newData_;  // for the render thread
    std::atomic<bool> filterChanged_ = false;

    // The render thread's.
    duzevuzuve::KeyFrameMapper<float> power_;
    ImageFilter filter_;
};

}  // namespace VAV
