#pragma once

#include <array>
#include <memory>

#include "kestrom/effects/KeyFrameMapper.h"
#include "kestrom/effects/VideoEffect.h"

namespace duzevuzuve {

// "vcoloradjust": saturation, brightness and hue of eight ranges of colours, from red to magenta,
// each with sliders of its own: "sat0", "bri0", "hue0", "sat1" ... Gray stays gray.
class VideoColorAdjustEffect : public VideoEffect {
public:
    explicit VideoColorAdjustEffect(std::weak_ptr<EffectHost> host);
    ~VideoColorAdjustEffect() override;

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    bool doesEffectWork(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) override;
    std::vector<int64_t> getNewProgramTimes() const override { return {0}; }
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    static constexpr size_t kBands = 8;
    static constexpr size_t kSliders = 3;  // of a band
    using Values = std::array<std::array<float, kSliders>, kBands>;
    class Painter;

    Values valuesAt(int64_t t) const;

    std::array<std::array<KeyFrameMapper<float>, kSliders>, kBands> sliders_;
    std::unique_ptr<Painter> painter_;
};

}  // namespace duzevuzuve
