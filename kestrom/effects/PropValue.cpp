/*
 * Compares a property's kind, fixed by its base value, with the wanted one. A mismatch is logged
 * in the form of a failed assertion, but execution goes on.
 */
#include "kestrom/effects/PropValue.h"

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

bool PropValue::checkType(EffectPropType wanted) const {
    if (type() == wanted) return true;
    static constexpr const char* kConditions[] = {
        "type_ == kEpTypeInt",  "type_ == kEpTypeFloat", "type_ == kEpTypeVec2",
        "type_ == kEpTypeVec3", "type_ == kEpTypeVec4",
    };
    av_log(nullptr, AV_LOG_PANIC, "Assertion %s failed at %s:%d\n", kConditions[wanted], __FILE__,
           __LINE__);
    return false;
}

}  // namespace duzevuzuve
