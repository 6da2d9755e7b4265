#pragma once

#include <memory>
#include <string>

#include "lumbrey/records/JqBaseModel.h"
#include "lumbrey/records/Values.h"

// What a clip lists. Times are seconds.

// A point of a speed curve, or a step: from here to the next one, the clip plays at this speed.
// Before the first step and after the last one the speed is 1.
struct LUMBREY_API JqSpeedModel : JqBaseModel {
    double currentTime = 0;  // of a step: in the media
    double speedValue = 0;
    double percentTime = 0;  // of a curve: a share of the trimmed clip

    const lumbrey::Fields& fields() const override;
};

// What the user made of one parameter of an effect.
struct LUMBREY_API JqFxAdjustModel : JqBaseModel {
    std::string adjustName;
    double adjustValue = 0;
    int index = 0;          // of the effect's own parameter
    bool isVolume = false;  // no parameter, but the volume of the effect's sound

    const lumbrey::Fields& fields() const override;
};

// All that a clip can animate, at one time of it. Each value means what it means on the clip, but
// for the scale of plain captions and for the mask.
struct LUMBREY_API JqKeyFrameModel : JqBaseModel {
    double keyFrame_Time = 0;  // from the item's start in the film, after trims and speed
    double keyFrame_OriginTime = 0;

    // The height of clipSizeToZero(), but 0.1 * textlineCount * clipScale() for a plain caption
    // that was sized by setClipScale().
    double keyFrame_ClipScale = 1;
    lumbrey::Point keyFrame_ClipPosition;
    double keyFrame_ClipRotate = 0;
    double keyFrame_opacity = 1;

    double keyFrame_filterValue = 0;
    double keyFrame_contrastAdjustVal = 0;
    double keyFrame_luminanceAdjustVal = 0;
    double keyFrame_saturationAdjustVal = 0;
    double keyFrame_sharpnessAdjustVal = 0;
    double keyFrame_hueAdjustVal = 0;
    double keyFrame_temperatureAdjustVal = 0;
    double keyFrame_shadowHighlightAdjustVal = 0;
    double keyFrame_vignetteAdjustVal = 0;

    double keyFrame_volume = 1;

    // The first two are only kept. For a mask that lies at overlayMaskCenter() (x, y), turned by r
    // radians, the others are (2 * x - 1, 2 * y), overlayMaskRectSize(), overlayMaskGradient() and
    // -r * 180 / pi.
    lumbrey::Point keyFrame_maskCenter;
    double keyFrame_maskScale = 0;
    lumbrey::Point keyFrame_maskRotationCenter;
    lumbrey::Size keyFrame_maskRect;
    double keyFrame_maskGradient = 0;
    double keyFrame_maskRotation = 0;

    // What the clip looks like at a time between two key frames.
    static std::shared_ptr<JqKeyFrameModel> between(const JqKeyFrameModel& before,
                                                    const JqKeyFrameModel& after, double time);

    const lumbrey::Fields& fields() const override;
};
