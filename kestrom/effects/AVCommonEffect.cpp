/*
 * Keeps an effect's time range in two stages. Setters change the custom range under the lock and
 * mark it dirty; checkRange() later copies it to the range that the time questions use. Those
 * questions work on a copy from selectedRange(), so they hold the lock only briefly.
 */
#include "kestrom/effects/AVCommonEffect.h"

#include <algorithm>

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

template <class F>
void AVCommonEffect::changeCustomRange(F f) {
    {
        std::unique_lock lock(mutex_);
        f(customRange_);
        rangeDirty_ = true;
    }
    // Called after the lock is released: a handler that reads the range would otherwise block on
    // it.
    onSettingChanged(kRangeChanged);
}

void AVCommonEffect::setInPoint(int64_t t, bool force) {
    changeCustomRange([=](AVTimeRangeMgr& range) { range.setIn(t, force); });
}

void AVCommonEffect::setOutPoint(int64_t t, bool force) {
    changeCustomRange([=](AVTimeRangeMgr& range) { range.setOut(t, force); });
}

void AVCommonEffect::setInOutPoint(int64_t in, int64_t out, bool force) {
    changeCustomRange([=](AVTimeRangeMgr& range) { range.setRange(in, out, force); });
}

void AVCommonEffect::disableCustomRange() {
    setInOutPoint(0, INT64_MAX, false);
}

AVTimeRange AVCommonEffect::getCustomRange() const {
    std::shared_lock lock(mutex_);
    return customRange_.getRange().getRange();
}

void AVCommonEffect::setClipRangeMode(bool on) {
    // Leaves the points alone and borrows only the lock, the dirty flag and the notice.
    changeCustomRange([=, this](AVTimeRangeMgr&) { clipRangeMode_ = on; });
}

void AVCommonEffect::setClipRange(int64_t start, int64_t end) {
    // Unlike the custom range this skips the dirty flag, so an effect that follows its clip sees
    // it at once.
    std::unique_lock lock(mutex_);
    clipRange_.setRange(start, end);
}

void AVCommonEffect::checkRange(int64_t parentDur) {
    std::unique_lock lock(mutex_);
    if (rangeDirty_.exchange(false)) {
        effectRange_.setRange(customRange_.getRange().getRange());
        // Points and mode are taken over together, so no frame sees one without the other.
        followsClip_ = clipRangeMode_;
    }
    if (parentDur != effectRange_.getMaxEndUs()) {
        av_log(nullptr, AV_LOG_INFO, "effect parent duration changed %f\n", parentDur / 1e6);
        effectRange_.setMaxEndUs(parentDur);
        clipRange_.setMaxEndUs(parentDur);
    }
}

AVLossyTimeRange AVCommonEffect::selectedRange() const {
    std::shared_lock lock(mutex_);
    return followsClip_ ? clipRange_ : effectRange_;
}

std::pair<int64_t, int64_t> AVCommonEffect::getEffectTimePoint(int64_t t) const {
    constexpr int64_t kMinDuration = 100000;
    // For a range from 2 s to 4 s, t = 3 s gives 1 s of 2 s, or 0.5 normalized. The minimum length
    // also keeps getNormEffectTime() from dividing by zero.
    AVTimeRange range = selectedRange().getClippedRange();
    return {t - range.getStartUs(), std::max(range.getDuration(), kMinDuration)};
}

double AVCommonEffect::getNormEffectTime(int64_t t) const {
    auto [time, duration] = getEffectTimePoint(t);
    return double(time) / double(duration);
}

void* AVCommonEffect::QueryInterface(std::string_view id) {
    // The result is untyped, so for this id it must be cast back to exactly AVCommonEffect*.
    return id == "avceffect" ? this : Effect::QueryInterface(id);
}

}  // namespace duzevuzuve
