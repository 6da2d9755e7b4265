#include "kestrom/source/SourceAudioRender.h"

#include <algorithm>
#include <mutex>

#include "kestrom/core/GainRamp.h"

namespace duzevuzuve {
namespace {

enum class Fade { kIn, kOut };

constexpr int64_t kSoftEnd = 5000;  // against clicks

// How much of the block that begins at start lies before the end.
int playedSamples(const SourceAudioRenderTarget& target, int64_t start, int64_t end) {
    if (end >= start + target.getDurationUs()) return target.getSampleCount();
    return int(std::max<int64_t>(end - start, 0) * target.getFormat().sampleRate / AV_TIME_BASE);
}

void silence(SourceAudioRenderTarget& target, int from, int to) {
    const AVSampleAttributes& format = target.getFormat();
    av_samples_set_silence(target.getFrameExtentData(), from, to - from, format.channels,
                           static_cast<AVSampleFormat>(format.format));
}

// Gains are linear in time: from 0 where a fade-in starts to 1 at its end, and the other way round.
void fadeTarget(Fade fade, const AVTimeRange& range, int64_t start,
                SourceAudioRenderTarget& target) {
    const bool in = fade == Fade::kIn;
    const int64_t blockEnd = start + target.getDurationUs();
    const int64_t end = in ? blockEnd : std::min(blockEnd, range.getEndUs());
    const RampFunction ramp = getRampFunction(target.getFormat().format);
    if (!ramp || !range.isIntersect(start, end)) return;

    const int64_t rate = target.getFormat().sampleRate;
    const auto samplesIn = [rate](int64_t us) { return us * rate / AV_TIME_BASE; };
    const int64_t silentSide = in ? start - range.getStartUs() : range.getEndUs() - end;
    const int64_t loudSide = in ? range.getEndUs() - start : end - range.getStartUs();

    const double length = static_cast<double>(range.getDuration());
    double gain = static_cast<double>(std::max<int64_t>(silentSide, 0)) / length;
    const double step = 1.0 / std::max<int64_t>(samplesIn(range.getDuration()), 1);
    const int total = playedSamples(target, start, end);
    const int count = static_cast<int>(std::min<int64_t>(samplesIn(loudSide), total));
    ramp(target.getFrameExtentData(), in ? 0 : total - count, count, target.getFormat().channels,
         in, step, &gain);
}

float gainAfter(int64_t us, const AVTimeRange& fadeIn) {
    return us < fadeIn.getDuration() ? float(us) / float(fadeIn.getDuration()) : 1;
}

AVFramePtr copyOf(const SourceAudioRenderTarget& target) {
    AVFramePtr copy(av_frame_clone(target.getFrame()));
    if (copy && av_frame_make_writable(copy.get()) < 0) copy.reset();
    return copy;
}

// In the first moments of a clip the volume runs from that of the clip before to its own.
void blendVolumes(double before, double own, int64_t sinceStart, const AVFrame& plain,
                  SourceAudioRenderTarget& target) {
    if (before == own) return;
    const AVSampleAttributes& format = target.getFormat();
    const int length = int(kSoftEnd * format.sampleRate / AV_TIME_BASE);
    const int position = int(sinceStart * format.sampleRate / AV_TIME_BASE);
    const int first = std::max(-position, 0);
    const int count = std::min(length - position, target.getSampleCount()) - first;
    const RampFunction ramp = getRampFunction(format.format);
    if (!ramp || count <= 0) return;
    const double step = (own - before) / length;
    double gain = before + step * (position + first);
    ramp(plain.extended_data, first, count, format.channels, true, step, &gain);
    av_samples_copy(target.getFrameExtentData(), plain.extended_data, first, first, count,
                    format.channels, static_cast<AVSampleFormat>(format.format));
}

}  // namespace

void SourceAudioRender::updateAudioTargetWithFadeAndVolume(const PlayPoint& point,
                                                           SourceAudioRenderTarget& target,
                                                           int64_t filmEnd) {
    PlayPoint sourcePoint;
    target.status = checkStreamStatusOnRenderThread(point, target.getDurationUs(), &sourcePoint);
    if (target.status != MediaRenderStatus::kRendered) return;
    updateAudioTarget(point, sourcePoint, target);
    if (target.status != MediaRenderStatus::kRendered) return;

    std::shared_lock lock(lock_);
    const float volume = volume_;
    const AVTimeRange fadeIn = fadeInRange_;
    AVTimeRange fadeOut = fadeOutRange_;
    if (filmEnd < fadeOut.getEndUs()) fadeOut = getFadeOutLocked(filmEnd);
    lock.unlock();
    const int64_t start = point.getPtsUs(), end = fadeOut.getEndUs();
    const Joins joins = getJoins();
    if (!joins.end) fadeOut.setRange(std::min(fadeOut.getStartUs(), end - kSoftEnd), end);

    const bool begins = joins.start && start - fadeIn.getStartUs() < kSoftEnd;
    joinedStart_ = begins ? copyOf(target) : nullptr;
    adjustVolume(volume, target);
    fadeTarget(Fade::kIn, fadeIn, start, target);
    fadeTarget(Fade::kOut, fadeOut, start, target);
    // A clip may end before its media, and joined clips bring some samples too many: the last one
    // of the first clip and the first one of the second are neighbours.
    silence(target, playedSamples(target, start, end), target.getSampleCount());
    if (joins.start) silence(target, 0, playedSamples(target, start, fadeIn.getStartUs()));
}

void SourceAudioRender::joinVolumes(const PlayPoint& point, SourceAudioRenderTarget& target,
                                    const std::function<double(int64_t)>& gain) {
    std::shared_lock lock(lock_);
    const float volume = volume_;
    const AVTimeRange fadeIn = fadeInRange_, fadeOut = fadeOutRange_;
    lock.unlock();
    const Joins joins = getJoins();
    const int32_t serial = point.period.serial;
    const int64_t start = fadeIn.getStartUs(), end = fadeOut.getEndUs();
    if (joinedStart_ && joins.start && joins.start->loudness.serial == serial) {
        const double own = volume * gainAfter(kSoftEnd, fadeIn) * gain(start + kSoftEnd);
        blendVolumes(joins.start->loudness.volume, own, point.getPtsUs() - start, *joinedStart_,
                     target);
    }
    if (joins.end)
        joins.end->loudness = {serial, fadeOut.getDuration() > 0 ? 0 : volume * gain(end - 1)};
}

void SourceAudioRender::adjustVolume(float volume, SourceAudioRenderTarget& target) {
    if (volume == 1.0F) {
        volumeAdjuster_.reset();
        return;
    }
    const AVSampleAttributes& format = target.getFormat();
    if (!volumeAdjuster_ || !volumeAdjuster_->outputFormat().equal(format)) {
        volumeAdjuster_ = std::make_shared<VolumeAdjuster>(format, format);
    }
    volumeAdjuster_->setVolume(volume);
    const AVFramePtr adjusted = newAVFrame();
    if (volumeAdjuster_->push(target.getFrame()) < 0) return;
    if (volumeAdjuster_->recv(adjusted.get()) < 0) return;
    av_samples_copy(target.getFrameExtentData(), adjusted->extended_data, 0, 0,
                    std::min(target.getSampleCount(), adjusted->nb_samples), format.channels,
                    static_cast<AVSampleFormat>(format.format));
}

void SourceAudioRender::setVolume(float volume) {
    std::lock_guard lock(lock_);
    volume_ = std::max(volume, 0.0F);
    onUpdateAttributeLocked(AttributeName::kVolume);
}

void SourceAudioRender::setFadeDur(const AudioFadeAttribute& fade) {
    std::lock_guard lock(lock_);
    fade_ = fade;
    updateFadeRangeLocked();
}

void SourceAudioRender::setAudioSampleAttribute(const AVSampleAttributes& format) {
    std::lock_guard lock(lock_);
    if (format.equal(format_)) return;
    format_ = format;
    onUpdateAttributeLocked(AttributeName::kAudioFormat);
    ++attributeGeneration_;
}

AVSampleAttributes SourceAudioRender::getAudioSampleAttribute() const {
    std::shared_lock lock(lock_);
    return format_;
}

void SourceAudioRender::onUpdateAttributeLocked(AttributeName name) {
    if (name == AttributeName::kParentRange) updateFadeRangeLocked();
}

void SourceAudioRender::updateFadeRangeLocked() {
    const int64_t start = controller_.getRange().getClippedRange().getStartUs();
    const int64_t end = controller_.getRange().getClippedRange().getEndUs();
    const int64_t in = std::clamp<int64_t>(fade_.fadeIn, 0, end - start);
    fadeInRange_.setRange(start, start + in);
    fadeOutRange_ = getFadeOutLocked(end);
}

AVTimeRange SourceAudioRender::getFadeOutLocked(int64_t end) const {
    const int64_t length = std::max<int64_t>(end - fadeInRange_.getStartUs(), 0);
    const int64_t out = end == kUnboundedEnd ? 0 : std::clamp<int64_t>(fade_.fadeOut, 0, length);
    return {end - out, end};
}

}  // namespace duzevuzuve
