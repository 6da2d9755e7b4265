/*
 * Carries property values, key frames and time ranges between the app's plain types and the
 * engine's Effect. Every method hands a small function to tell, for changes, or to ask, for
 * answers, both from Handle; neither the effect nor its values are cached here. Times pass through
 * usableTime or usableEnd on the way in, and floating-point values are checked with areNumbers
 * before they are written. What belongs to a narrower engine type than Effect is reached through
 * onInterface, by that type and its name.
 */
#include "kestrom/app/UxEffect.h"

#include "kestrom/app/EffectInterface.h"
#include "kestrom/app/Numbers.h"
#include "kestrom/effects/VideoEffect.h"
#include "kestrom/templates/EngineCommon.h"

using duzevuzuve::AVCommonEffect;
using duzevuzuve::Effect;
using duzevuzuve::EngineCommon;
using duzevuzuve::VideoEffect;

void UxEffect::setIntValAtTime(const std::string& key, int64_t v, int64_t time) {
    // The base-value setters of the header come through here as well, with a time of -1, so both
    // kinds of write share one path. The function refers to key and v by reference, so it must not
    // outlive this call.
    tell([&](Effect& effect) { effect.setIntVal(key, v, usableTime(time)); });
}

void UxEffect::setFloatValAtTime(const std::string& key, double v, int64_t time) {
    // A value that fails the check is dropped without a word to the caller, and the property keeps
    // what it had.
    if (areNumbers(v)) tell([&](Effect& effect) { effect.setFloatVal(key, v, usableTime(time)); });
}

void UxEffect::setStringValAtTime(const std::string& key, const std::string& v, int64_t time) {
    tell([&](Effect& effect) { effect.setStringVal(key, v, usableTime(time)); });
}

void UxEffect::setVec2ValAtTime(const std::string& key, const UxVec2& v, int64_t time) {
    // The components stand or fall together: if x passes and y fails, neither is written, so a
    // vector is never half updated.
    if (areNumbers(v.x, v.y))
        tell([&](Effect& effect) { effect.setVec2Val(key, {v.x, v.y}, usableTime(time)); });
}

void UxEffect::setVec3ValAtTime(const std::string& key, const UxVec3& v, int64_t time) {
    if (areNumbers(v.x, v.y, v.z))
        tell([&](Effect& effect) { effect.setVec3Val(key, {v.x, v.y, v.z}, usableTime(time)); });
}

void UxEffect::setVec4ValAtTime(const std::string& key, const UxVec4& v, int64_t time) {
    if (areNumbers(v.x, v.y, v.z, v.w))
        tell([&](Effect& effect) {
            effect.setVec4Val(key, {v.x, v.y, v.z, v.w}, usableTime(time));
        });
}

int64_t UxEffect::getIntValAtTime(const std::string& key, int64_t time) const {
    return ask([&](Effect& effect) { return effect.getIntVal(key, usableTime(time)); });
}

double UxEffect::getFloatValAtTime(const std::string& key, int64_t time) const {
    return ask([&](Effect& effect) { return effect.getFloatVal(key, usableTime(time)); });
}

std::string UxEffect::getStringValAtTime(const std::string& key, int64_t time) const {
    return ask([&](Effect& effect) { return effect.getStringVal(key, usableTime(time)); });
}

UxVec2 UxEffect::getVec2ValAtTime(const std::string& key, int64_t time) const {
    return ask([&](Effect& effect) {
        // Eigen's types end here. The components are copied into the app's own struct, which lets
        // UxEffect.h do without naming Eigen.
        const Eigen::Vector2f v = effect.getVec2Val(key, usableTime(time));
        return UxVec2{v.x(), v.y()};
    });
}

UxVec3 UxEffect::getVec3ValAtTime(const std::string& key, int64_t time) const {
    return ask([&](Effect& effect) {
        const Eigen::Vector3f v = effect.getVec3Val(key, usableTime(time));
        return UxVec3{v.x(), v.y(), v.z()};
    });
}

UxVec4 UxEffect::getVec4ValAtTime(const std::string& key, int64_t time) const {
    return ask([&](Effect& effect) {
        const Eigen::Vector4f v = effect.getVec4Val(key, usableTime(time));
        return UxVec4{v.x(), v.y(), v.z(), v.w()};
    });
}

bool UxEffect::removeKeyframeAtTime(const std::string& key, int64_t time) {
    return ask([&](Effect& effect) {
        effect.removeKeyframeAtTime(key, usableTime(time));
        // Says that the effect was reached, not that something was removed: a time without a key
        // frame gives true, too. The false for an effect that is gone comes from ask.
        return true;
    });
}

bool UxEffect::removeAllKeyframe(const std::string& key) {
    return ask([&](Effect& effect) {
        effect.removeAllKeyframe(key);
        return true;
    });
}

bool UxEffect::removeAllEffectKeyFrame() {
    return ask([&](Effect& effect) {
        effect.removeAllEffectKeyFrame();
        return true;
    });
}

bool UxEffect::hasKeyframeList(const std::string& key) const {
    return ask([&](Effect& effect) { return effect.hasKeyframeList(key); });
}

int64_t UxEffect::findKeyframeTime(const std::string& key, int64_t time, int flags) const {
    // The fallback is given explicitly because 0 is a valid key frame time, namely the effect's
    // start, and so can't stand for "none".
    return ask(int64_t{-1}, [&](Effect& effect) {
        return effect.findKeyframeTime(key, usableTime(time), flags);
    });
}

int UxEffect::getIndex() const {
    return ask([](Effect& effect) { return effect.getIndex(); });
}

void UxEffect::moveTo(int index) {
    tell([=](Effect& effect) { effect.moveInOwner(index); });
}

int64_t UxEffect::getUUID() const {
    return ask([](Effect& effect) { return effect.GetID(); });
}

std::string UxEffect::getName() const {
    return ask([](Effect& effect) { return effect.getDesc().name; });
}

int UxEffect::getEngineType() const {
    // The generation is a matter of EngineCommon, not of Effect. The name and the type given to
    // onInterface must belong together, here and in the calls below.
    return ask(onInterface<EngineCommon>("engcommon",
                                         [](auto& common) { return common.getGeneration(); }));
}

void UxEffect::removeFromParent() {
    tell([](Effect& effect) { effect.removeFromOwner(); });
}

void UxAVCommonEffect::setInPoint(int64_t in) {
    tell(onInterface<AVCommonEffect>(
        "avceffect", [=](auto& effect) { effect.setInPoint(usableTime(in), true); }));
}

void UxAVCommonEffect::setOutPoint(int64_t out) {
    tell(onInterface<AVCommonEffect>(
        "avceffect", [=](auto& effect) { effect.setOutPoint(usableEnd(out), true); }));
}

// Changes both ends in one step. Moving 0 to 2000000 on to 5000000 to 8000000 with the two single
// setters, start first, would pass through a start of 5000000 with an end of 2000000.
void UxAVCommonEffect::setInOutPoint(int64_t in, int64_t out) {
    tell(onInterface<AVCommonEffect>("avceffect", [=](auto& effect) {
        effect.setInOutPoint(usableTime(in), usableEnd(out), true);
    }));
}

int64_t UxAVCommonEffect::getInPoint() const {
    // Reads the range that the points describe. In clip range mode the effect lasts as long as the
    // clip, so this need not be where it really begins; the same goes for the out point.
    return ask(onInterface<AVCommonEffect>(
        "avceffect", [](auto& effect) { return effect.getCustomRange().getStartUs(); }));
}

int64_t UxAVCommonEffect::getOutPoint() const {
    return ask(onInterface<AVCommonEffect>(
        "avceffect", [](auto& effect) { return effect.getCustomRange().getEndUs(); }));
}

void UxAVCommonEffect::setClipRangeMode(bool on) {
    tell(onInterface<AVCommonEffect>("avceffect",
                                     [=](auto& effect) { effect.setClipRangeMode(on); }));
}

void UxAVCommonEffect::setEnable(bool enable) {
    tell(onInterface<AVCommonEffect>("avceffect", [=](auto& effect) { effect.setEnable(enable); }));
}

void UxVideoEffect::setZValue(int z) {
    // Drawing order exists only for effects on the picture, hence the narrower VideoEffect
    // interface instead of the "avceffect" one used above.
    tell(onInterface<VideoEffect>("veffect", [=](auto& effect) { effect.setZValue(z); }));
}

int UxVideoEffect::getZValue() const {
    return ask(
        onInterface<VideoEffect>("veffect", [](auto& effect) { return effect.getZValue(); }));
}
