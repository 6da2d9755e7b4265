/*
 * Declares an effect that turns named sliders into a colour pass and a sharpening pass. Property
 * changes go into one key frame mapper per slider, and each frame reads them all at one time into
 * a Values array, from which the passes are set up.
 */
#pragma once

#include <array>
#include <memory>

#include "kestrom/effects/KeyFrameMapper.h"
#include "kestrom/effects/PictureCorrection.h"
#include "kestrom/effects/VideoEffect.h"

namespace duzevuzuve {

// "vadjust": the nine sliders of picture correction, from "contrast" to "vignette". Every clip has
// one; while all sliders rest it does no work.
class VideoAdjustEffect : public VideoEffect {
public:
    explicit VideoAdjustEffect(std::weak_ptr<EffectHost> host);
    // Defined in the .cpp file, because unique_ptr can delete a ColorPainter only where that class
    // is complete.
    ~VideoAdjustEffect() override;

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    bool doesEffectWork(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) override;
    std::vector<int64_t> getNewProgramTimes() const override;
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    // Indexes Values, sliders_ and kSliderNames alike, so the names must keep this order.
    enum Slider {
        kContrast,
        kLuminance,
        kSaturation,
        kSharpness,
        kHue,
        kTemperature,
        kHighlight,
        kShadows,
        kVignette,
        kSliderCount
    };
    using Values = std::array<float, kSliderCount>;
    class ColorPainter;

    static const std::array<const char*, kSliderCount> kSliderNames;

    Values valuesAt(int64_t t) const;

    std::array<KeyFrameMapper<float>, kSliderCount> sliders_;
    std::unique_ptr<ColorPainter> colors_;
    PictureCorrection correction_;
};

}  // namespace duzevuzuve
