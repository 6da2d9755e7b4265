/*
 * Turns file times into clip times and back, at constant speed or along a curve. The setting
 * context keeps the curve and the trim in real time ready for this, so set() must run before the
 * conversions mean anything. A seek context splits a clip time into a pass and a place within it,
 * and getStreamPtsFromRawPts joins the two again for a packet.
 */
#include "kestrom/media/clip/AVPacketPtsInfo.h"

#include <algorithm>

#include "kestrom/core/SaturatingCast.h"

namespace duzevuzuve {

void AVSourceSettingContext::set(const SourceSettingAttribute& settings) {
    // Compared before settings_ is overwritten: the curve is built anew only when its text
    // differs, and copies of the context share it.
    if (settings.variableSpeed != settings_.variableSpeed) {
        curve_ = settings.variableSpeed.empty()
                     ? nullptr
                     : std::make_shared<VariantSpeedCalculator>(settings.variableSpeed);
    }
    settings_ = settings;
    const AVTimeRange& trim = settings.trimRange;
    // Needs the new curve_ and settings_, since toReal uses both.
    realTrim_.setRange(toReal(trim.getStartUs()), toReal(trim.getEndUs()));
}

int64_t AVSourceSettingContext::getRealPtsFromRawPts(int64_t raw, Axis from, Axis to) const {
    // The trim is added in raw time before the speed applies and taken off in real time after it,
    // as a curve's speed differs from place to place. At double speed with a trim from 4 s,
    // absolute raw 10 s becomes 5 s, less 2 s: 3 s in the clip.
    const int64_t real =
        toReal(from == Axis::kTrimmed ? raw + settings_.trimRange.getStartUs() : raw);
    return to == Axis::kTrimmed ? std::max<int64_t>(0, real - realTrim_.getStartUs()) : real;
}

int64_t AVSourceSettingContext::getRawPtsFromRealPts(int64_t real, Axis from, Axis to) const {
    const int64_t raw = toRaw(from == Axis::kTrimmed ? real + realTrim_.getStartUs() : real);
    return to == Axis::kTrimmed ? std::max<int64_t>(0, raw - settings_.trimRange.getStartUs())
                                : raw;
}

int64_t AVSourceSettingContext::getAbsoluteRawPts(int64_t rawOffset) const {
    // A key frame right at its end is no part of it, even where the file's times are rounded. The
    // picture of a part that is shorter than that lies before it.
    constexpr int64_t kBeforeEnd = 2000;
    const AVTimeRange& trim = settings_.trimRange;
    const int64_t wanted = trim.getStartUs() + std::max<int64_t>(rawOffset, 0);
    // With a trim from 1000000 to 3000000, an offset of 2500000 gives 2998000.
    return std::max<int64_t>(std::min(wanted, trim.getEndUs() - kBeforeEnd), 0);
}

int64_t AVSourceSettingContext::toReal(int64_t raw) const {
    if (curve_) return curve_->getRealPtsUs(raw);
    return saturatedInt64(static_cast<double>(raw) /
                          (settings_.tone.tempo() * settings_.tone.rate()));
}

int64_t AVSourceSettingContext::toRaw(int64_t real) const {
    if (curve_) return curve_->getRawPtsUs(real);
    return saturatedInt64(static_cast<double>(real) *
                          (settings_.tone.tempo() * settings_.tone.rate()));
}

AVSourceSeekContext::AVSourceSeekContext(const AVSourceSettingContext& settings,
                                         const PlayPeriod& parent, const PlayPeriod& source)
    : parentPeriod(parent), sourcePeriod(source), realOffset(source.start) {
    using Axis = AVSourceSettingContext::Axis;
    if (settings.get().loop) {
        constexpr int64_t kShortestPass = 100;
        // The lower bound keeps an empty trim from dividing by zero. With passes of 2 s, a start
        // at 5 s gives loopIndex 2 and realOffset 1 s.
        const int64_t pass = std::max(settings.getRealTrimRange().getDuration(), kShortestPass);
        loopIndex = static_cast<int>(realOffset / pass);
        realOffset %= pass;
    }
    rawOffset = settings.getRawPtsFromRealPts(realOffset, Axis::kTrimmed, Axis::kTrimmed);
}

int64_t AVPacketPtsInfo::getAvailStartRawPts(int64_t wraps) const {
    // Only the first pass begins at the seek's target; later ones begin at the trim's start.
    return settings.get().trimRange.getStartUs() + (wraps == 0 ? seek.rawOffset : 0);
}

int64_t AVPacketPtsInfo::getStreamPtsFromRawPts(int64_t wraps, int64_t raw) const {
    using Axis = AVSourceSettingContext::Axis;
    const int64_t inPass = settings.getRealPtsFromRawPts(raw, Axis::kAbsolute, Axis::kTrimmed);
    // Passes before the target and passes since the seek add up: with loopIndex 2, one wrap and
    // passes of 2 s, a packet 0.5 s into its pass lies at 6.5 s.
    const int64_t passes = seek.loopIndex + wraps;
    return passes == 0 ? inPass : inPass + passes * settings.getRealTrimRange().getDuration();
}

}  // namespace duzevuzuve
