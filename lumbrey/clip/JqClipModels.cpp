/*
 * Lists the values of speed points, effect parameters and key frames by name, so that shared code
 * can handle these records without knowing their types. Each table is built once and pairs a name
 * with a member, not with a value, so it serves all objects of its type. Blending two key frames
 * walks the same table, which makes it the one place that decides what gets animated.
 */
#include "lumbrey/clip/JqClipModels.h"

#include "lumbrey/records/Fields.h"

const lumbrey::Fields& JqSpeedModel::fields() const {
    using M = JqSpeedModel;
    static const lumbrey::Fields fields{
        {"currentTime", &M::currentTime},
        {"speedValue", &M::speedValue},
        {"percentTime", &M::percentTime},
    };
    return fields;
}

const lumbrey::Fields& JqFxAdjustModel::fields() const {
    using M = JqFxAdjustModel;
    static const lumbrey::Fields fields{
        {"adjustName", &M::adjustName},
        {"adjustValue", &M::adjustValue},
        {"index", &M::index},
        {"isVolume", &M::isVolume},
    };
    return fields;
}

std::shared_ptr<JqKeyFrameModel> JqKeyFrameModel::between(const JqKeyFrameModel& before,
                                                          const JqKeyFrameModel& after,
                                                          double time) {
    // For frames at 2 and 6 s, the time 3 s gives (3 - 2) / (6 - 2) = 0.25. The frames need
    // different times, or this divides by zero. The share isn't limited: 7 s would give 1.25.
    const double share =
        (time - before.keyFrame_Time) / (after.keyFrame_Time - before.keyFrame_Time);
    // Begins as a copy of the earlier frame, so a value that isn't in the table keeps what it had
    // there.
    const auto frame = std::make_shared<JqKeyFrameModel>(before);
    for (const lumbrey::Field& field : frame->fields()) field.mix(*frame, after, share);
    return frame;
}

const lumbrey::Fields& JqKeyFrameModel::fields() const {
    using M = JqKeyFrameModel;
    // A new animated value needs a row here, or between() won't mix it.
    static const lumbrey::Fields fields{
        {"keyFrame_Time", &M::keyFrame_Time},
        {"keyFrame_OriginTime", &M::keyFrame_OriginTime},
        {"keyFrame_ClipScale", &M::keyFrame_ClipScale},
        {"keyFrame_ClipPosition", &M::keyFrame_ClipPosition},
        {"keyFrame_ClipRotate", &M::keyFrame_ClipRotate},
        {"keyFrame_opacity", &M::keyFrame_opacity},
        {"keyFrame_filterValue", &M::keyFrame_filterValue},
        {"keyFrame_contrastAdjustVal", &M::keyFrame_contrastAdjustVal},
        {"keyFrame_luminanceAdjustVal", &M::keyFrame_luminanceAdjustVal},
        {"keyFrame_saturationAdjustVal", &M::keyFrame_saturationAdjustVal},
        {"keyFrame_sharpnessAdjustVal", &M::keyFrame_sharpnessAdjustVal},
        {"keyFrame_hueAdjustVal", &M::keyFrame_hueAdjustVal},
        {"keyFrame_temperatureAdjustVal", &M::keyFrame_temperatureAdjustVal},
        {"keyFrame_shadowHighlightAdjustVal", &M::keyFrame_shadowHighlightAdjustVal},
        {"keyFrame_vignetteAdjustVal", &M::keyFrame_vignetteAdjustVal},
        {"keyFrame_volume", &M::keyFrame_volume},
        {"keyFrame_maskCenter", &M::keyFrame_maskCenter},
        {"keyFrame_maskScale", &M::keyFrame_maskScale},
        {"keyFrame_maskGradient", &M::keyFrame_maskGradient},
        {"keyFrame_maskRotation", &M::keyFrame_maskRotation},
        {"keyFrame_maskRotationCenter", &M::keyFrame_maskRotationCenter},
        {"keyFrame_maskRect", &M::keyFrame_maskRect},
    };
    return fields;
}
