#include "kestrom/media/clip/AVPacketPtsInfo.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/SaturatingCast.h"

namespace duzevuzuve {

bool AVSourceSettingContext::setRawTrimRange(const AVTimeRange& range) {
    if (range == rawTrim_) return false;
    rawTrim_ = range;
    updateTrimRealRange();
    return true;
}

bool AVSourceSettingContext::setTone(const VoiceChangerParameter& tone) {
    if (!tone_.setParameter(tone.pitch(), tone.tempo(), tone.rate())) return false;
    updateTrimRealRange();
    return true;
}

bool AVSourceSettingContext::setVariableSpeed(const std::string& curve) {
    if (curve == curveText_) return false;
    curveText_ = curve;
    curve_ = curve.empty() ? nullptr : std::make_shared<VariantSpeedCalculator>(curve);
    updateTrimRealRange();
    return true;
}

bool AVSourceSettingContext::setChangePitch(bool change) {
    return std::exchange(changePitch_, change) != change;
}

bool AVSourceSettingContext::setLoop(bool loop) {
    return std::exchange(loop_, loop) != loop;
}

int64_t AVSourceSettingContext::getRealPtsFromRawPts(int64_t raw, Axis from, Axis to) const {
    const int64_t real = toReal(from == Axis::kTrimmed ? raw + rawTrim_.getStartUs() : raw);
    return to == Axis::kTrimmed ? std::max<int64_t>(0, real - realTrim_.getStartUs()) : real;
}

int64_t AVSourceSettingContext::getRawPtsFromRealPts(int64_t real, Axis from, Axis to) const {
    const int64_t raw = toRaw(from == Axis::kTrimmed ? real + realTrim_.getStartUs() : real);
    return to == Axis::kTrimmed ? std::max<int64_t>(0, raw - rawTrim_.getStartUs()) : raw;
}

int64_t AVSourceSettingContext::getAbsoluteRawPts(int64_t rawOffset) const {
    return rawTrim_.getStartUs() + std::clamp<int64_t>(rawOffset, 0, rawTrim_.getDuration());
}

int64_t AVSourceSettingContext::toReal(int64_t raw) const {
    if (curve_) return curve_->getRealPtsUs(raw);
    return saturatedInt64(static_cast<double>(raw) / (tone_.tempo() * tone_.rate()));
}

int64_t AVSourceSettingContext::toRaw(int64_t real) const {
    if (curve_) return curve_->getRawPtsUs(real);
    return saturatedInt64(static_cast<double>(real) * (tone_.tempo() * tone_.rate()));
}

void AVSourceSettingContext::updateTrimRealRange() {
    realTrim_.setRange(toReal(rawTrim_.getStartUs()), toReal(rawTrim_.getEndUs()));
}

AVSourceSeekContext::AVSourceSeekContext(const AVSourceSettingContext& settings,
                                         const PlayPeriod& parent, const PlayPeriod& source)
    : parentPeriod(parent), sourcePeriod(source), realOffset(source.start) {
    using Axis = AVSourceSettingContext::Axis;
    if (settings.getLoop()) {
        constexpr int64_t kShortestPass = 100;
        const int64_t pass = std::max(settings.getRealTrimRange().getDuration(), kShortestPass);
        loopIndex = static_cast<int>(realOffset / pass);
        realOffset %= pass;
    }
    rawOffset = settings.getRawPtsFromRealPts(realOffset, Axis::kTrimmed, Axis::kTrimmed);
}

int64_t AVPacketPtsInfo::getAvailStartRawPts(int64_t wraps) const {
    return settings.getRawTrimRange().getStartUs() + (wraps == 0 ? seek.rawOffset : 0);
}

int64_t AVPacketPtsInfo::getStreamPtsFromRawPts(int64_t wraps, int64_t raw) const {
    using Axis = AVSourceSettingContext::Axis;
    const int64_t inPass = settings.getRealPtsFromRawPts(raw, Axis::kAbsolute, Axis::kTrimmed);
    const int64_t passes = seek.loopIndex + wraps;
    return passes == 0 ? inPass : inPass + passes * settings.getRealTrimRange().getDuration();
}

}  // namespace duzevuzuve
