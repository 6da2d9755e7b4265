/*
 * Places a piece of media on a track and renders its sound. Track time is turned into clip time,
 * which begins at the in point, and then into source time, which begins after the lead-in that the
 * playing range sets. Setters change the source's settings or the track range and, where asked,
 * have the track lay out its clips again. seek() and renderAudio() then hand the source positions
 * in its own time. The mutex guards ranges and custom flags, and is let go before the track is
 * called, since layouts lock the track first.
 */
#include "kestrom/timeline/Clip.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/timeline/MediaSound.h"
#include "kestrom/timeline/Timeline.h"
#include "kestrom/timeline/Track.h"

namespace duzevuzuve {

namespace {

constexpr int64_t kMinSplitPart = 100000;

std::weak_ptr<SourceManager> sourceManagerOf(const std::weak_ptr<Timeline>& timeline) {
    // A timeline that is already gone gives an empty pointer.
    auto alive = timeline.lock();
    return alive ? alive->getSourceManager() : nullptr;
}

double seconds(int64_t us) {
    return us / 1e6;
}

}  // namespace

Clip::Clip(std::weak_ptr<Timeline> timeline, std::weak_ptr<Track> track, ClipType type)
    : type_(type),
      timeline_(std::move(timeline)),
      track_(std::move(track)),
      source_(sourceManagerOf(timeline_)) {
    av_log(nullptr, AV_LOG_INFO, "%s: uuid=%d\n", "Clip", GetID());
    // A new clip takes over its track's volume and fades, or plain defaults without a track.
    disableCustomVolume();
    disableCustomFadeDuration();
}

// The constructor called first sets the track's values, so the copied flags must come after it.
// The place on the track, the minimum duration and the effects aren't copied; split() sets what
// the second half needs.
Clip::Clip(const Clip& other) : Clip(other.timeline_, other.track_, other.type_) {
    std::shared_lock lock(other.mutex_);
    other.source_.dupSetting(source_);
    customVolume_ = other.customVolume_;
    customFade_ = other.customFade_;
    playingRange_ = other.playingRange_;
}

Clip::~Clip() {
    auto path = source_.getSrcPath();
    av_log(nullptr, AV_LOG_INFO, "%s: uuid=%d, %s\n", "~Clip", GetID(),
           path.empty() ? "null" : path.c_str());
}

void Clip::createEffectMgr() {
    audioEffects_ = std::make_shared<AudioEffectManager>(timeline_);
}

void Clip::removeFromParent() {
    if (auto track = getTrack()) track->removeClipByClipUUID(GetID());
}

void Clip::reportDurationChanged() {
    if (auto track = getTrack()) track->reArrangeClipInoutPoint(index_);
}

// --- Media

template <class Change>
void Clip::changeMedia(bool report, Change change) {
    // A clip without media ignores the change. The report comes last, since the new layout depends
    // on the new settings. With report off, several changes can be made before a single layout.
    if (!hasMedia()) return;
    source_.changeSettings(change);
    if (report) reportDurationChanged();
}

bool Clip::openMedia(const std::string& path) {
    // True only if the path is another one, which decides whether the track is laid out again. An
    // audio clip asks for the sound alone.
    bool changed = source_.setSrcPath(path, type_ == kClipTypeAudio ? kSourceAudio : kSourceNone);
    onSetFilePath();
    if (auto timeline = getTimeline(); changed && timeline) {
        MediaErrors& errors = timeline->getStreamingStates()->mediaErrors();
        // An older error of this path is dropped first, so that what remains describes this
        // attempt.
        errors.forget(path);
        const std::string error = source_.getRawAttribute().error;
        if (!error.empty()) errors.report(path, error);
    }
    return changed;
}

void Clip::setFilePath(const std::string& path, bool report) {
    if (hasMedia() && openMedia(path) && report) reportDurationChanged();
}

void Clip::setTrimPoint(int64_t in, int64_t out, bool report) {
    changeMedia(report, [=](auto& settings) { settings.setTrimPoint(in, out); });
}

void Clip::setTrimInPoint(int64_t in, bool report) {
    // The other end is taken from the settings being changed, so it stays as it is.
    changeMedia(report,
                [=](auto& settings) { settings.setTrimPoint(in, settings.trimRange.getEndUs()); });
}

void Clip::setTrimOutPoint(int64_t out, bool report) {
    changeMedia(report, [=](auto& settings) {
        settings.setTrimPoint(settings.trimRange.getStartUs(), out);
    });
}

void Clip::setSpeed(double speed, bool report) {
    changeMedia(report, [=](auto& settings) { settings.tone.setSpeed(speed); });
}

void Clip::setVariableSpeed(const std::string& curve, bool report) {
    av_log(nullptr, AV_LOG_INFO, "%p setVariableSpeed: %s\n", static_cast<void*>(this),
           curve.c_str());
    changeMedia(report, [&](auto& settings) { settings.variableSpeed = curve; });
}

void Clip::setTone(const VoiceChangerParameter& tone, bool report) {
    // The speed is stored in the tone, so this also replaces what setSpeed() has set.
    changeMedia(report, [&](auto& settings) { settings.tone = tone; });
}

void Clip::setChangePitch(bool change) {
    changeMedia(false, [=](auto& settings) { settings.changePitch = change; });
}

void Clip::setLoop(bool loop, bool report) {
    if (type_ != kClipTypeAudio) return;
    changeMedia(report, [=](auto& settings) { settings.loop = loop; });
}

void Clip::setVolume(float volume, bool custom) {
    if (!hasMedia()) return;
    std::unique_lock lock(mutex_);
    // A volume set for this clip wins over one handed down with custom off, until
    // disableCustomVolume() clears the flag. The fades below follow the same rule.
    if (customVolume_ && !custom) return;
    customVolume_ = custom;
    source_.setVolume(volume);
}

void Clip::setFadeDuration(const AudioFadeAttribute& fade, bool custom) {
    if (!hasMedia()) return;
    std::unique_lock lock(mutex_);
    if (customFade_ && !custom) return;
    customFade_ = custom;
    source_.setFadeDur(fade);
}

// The track is asked before the clip is locked: layouts lock them in that order.
void Clip::disableCustomVolume() {
    auto track = getTrack();
    float volume = track ? track->getVolume() : 1;
    {
        // The flag must be cleared first, or setVolume() would ignore the track's value. The lock
        // ends with this block because setVolume() takes the same mutex.
        std::unique_lock lock(mutex_);
        customVolume_ = false;
    }
    setVolume(volume, false);
}

void Clip::disableCustomFadeDuration() {
    auto track = getTrack();
    auto fade = track ? track->getFadeDuration() : AudioFadeAttribute();
    {
        std::unique_lock lock(mutex_);
        customFade_ = false;
    }
    setFadeDuration(fade, false);
}

// --- Place on the track

template <class Change>
void Clip::changeTrackRange(bool custom, Change change) {
    {
        std::unique_lock lock(mutex_);
        // A change that reports no effect stops here, with neither a source update nor a new
        // layout.
        if (!change(trackRange_)) return;
        updateSourceParentRangeLocked();
    }
    // Only a custom change asks for a layout, so placing a clip with custom off doesn't start
    // another one.
    if (custom) reportDurationChanged();
}

void Clip::setTrackInPoint(int64_t in, bool custom) {
    changeTrackRange(custom, [=](auto& range) { return range.setIn(in, custom); });
}

void Clip::setTrackOutPoint(int64_t out, bool custom) {
    changeTrackRange(custom, [=](auto& range) { return range.setOut(out, custom); });
}

void Clip::setTrackDuration(int64_t duration, bool custom) {
    changeTrackRange(custom, [=](auto& range) { return range.setDur(duration, custom); });
}

void Clip::setTrackRange(int64_t in, int64_t out, bool custom) {
    changeTrackRange(custom, [=](auto& range) { return range.setRange(in, out, custom); });
}

void Clip::shiftTrackRange(int64_t offset, bool custom) {
    changeTrackRange(custom, [=](auto& range) { return range.shiftRange(offset, custom); });
}

void Clip::moveToTrackRange(int64_t in, bool custom) {
    changeTrackRange(custom, [=](auto& range) { return range.moveRange(in, custom); });
}

void Clip::disableCustomTrackRange() {
    changeTrackRange(true, [](auto& range) {
        // This is read before the points are released, so that a clip without forced points causes
        // no layout.
        bool custom = range.isInForced() || range.isOutForced();
        range.releasePoints();
        return custom;
    });
}

void Clip::setMinDuration(int64_t duration) {
    {
        std::unique_lock lock(mutex_);
        minDuration_ = duration;
    }
    reportDurationChanged();
}

void Clip::setPlayingPoint(int64_t start, int64_t end) {
    std::unique_lock lock(mutex_);
    // The start is the clip's lead-in: the time in the clip before its media begins.
    playingRange_.setRange(start, end);
    updateSourceParentRangeLocked();
}

void Clip::setTrackClipRange(int64_t start, int64_t end) {
    AVTimeRange inClipTime;
    {
        std::unique_lock lock(mutex_);
        trackClipRange_.setRange(start, end);
        inClipTime = trackClipRange_;
        // From track time to clip time: for a clip that starts at 3 s, a range of 4 to 6 s becomes
        // 1 to 3 s. The copy lets the hook run after the lock is released.
        inClipTime.shiftRange(-trackRange_.getRange().getRange().getStartUs());
    }
    onUpdateTrackClipRange(inClipTime);
}

// The caller holds the mutex. This has to follow each change of the track range or the playing
// range, as the source's length depends on both.
void Clip::updateSourceParentRangeLocked() {
    if (!hasMedia()) return;
    int64_t length = trackRange_.getRange().getRange().getDuration();
    // A clip of 5 s with a lead-in of 1 s leaves the source 4 s. A lead-in longer than the clip
    // leaves it 0, not a negative length.
    source_.setParentRange(0, std::max<int64_t>(length - playingRange_.getStartUs(), 0));
}

AVTimeRange Clip::getTrackRange(bool limitInTrackDur) const {
    AVTimeRange range;
    {
        std::shared_lock lock(mutex_);
        range = trackRange_.getRange().getRange();
    }
    if (!limitInTrackDur) return range;
    auto track = getTrack();
    int64_t limit = track ? track->getDuration() : 0;
    // On a track of 8 s, a clip from 6 to 10 s gives 6 to 8 s, and one from 9 to 12 s gives an
    // empty range at 8 s. Without a track the limit is 0.
    return {std::min(range.getStartUs(), limit), std::min(range.getEndUs(), limit)};
}

AVTimeRange Clip::getPlayingRange(bool limitInTrackDur) const {
    AVTimeRange range = getTrackRange(limitInTrackDur);
    AVTimeRange playing;
    {
        std::shared_lock lock(mutex_);
        playing = playingRange_;
    }
    // The playing range is kept in clip time. For a clip from 10 to 15 s, playing from 1 to 8 s
    // gives 11 to 15 s, as the end can't pass the clip's.
    playing.shiftRange(range.getStartUs());
    return {playing.getStartUs(), std::min(playing.getEndUs(), range.getEndUs())};
}

AVTimeRange Clip::getTrackClipRange() const {
    std::shared_lock lock(mutex_);
    return trackClipRange_;
}

bool Clip::hasCustomInPoint() const {
    std::shared_lock lock(mutex_);
    return trackRange_.isInForced();
}

bool Clip::hasCustomOutPoint() const {
    std::shared_lock lock(mutex_);
    return trackRange_.isOutForced();
}

int64_t Clip::getMinDuration() const {
    std::shared_lock lock(mutex_);
    return minDuration_;
}

int64_t Clip::getWorkDuration() const {
    {
        std::shared_lock lock(mutex_);
        // A forced out point fixes the length, whatever the media holds.
        if (trackRange_.isOutForced()) return trackRange_.getRange().getRange().getDuration();
    }
    return hasMedia() ? source_.getRealDuration() : kCameraDuration;
}

bool Clip::couldLoopToEndOfTimeline() const {
    // A forced out point overrides the loop, since the clip then ends where it was told to.
    return type_ == kClipTypeAudio && source_.getSettingAttr().loop && !hasCustomOutPoint();
}

// True if this clip carries on the media of the one before without a gap, as two halves of a split
// do while their settings stay alike.
bool Clip::goesOnFrom(const Clip& before) const {
    if (!hasMedia() || source_.getSrcPath() != before.source_.getSrcPath()) return false;
    SourceSettingAttribute settings = source_.getSettingAttr();
    const SourceSettingAttribute others = before.source_.getSettingAttr();
    const AVTimeRange played = before.getTrackRange();
    // If the clip before is cut short or outlasts its media, its sound doesn't run right up to the
    // seam.
    const bool playedOut = played.getDuration() == before.source_.getRealDuration();
    // The trims of two joined parts always differ, so they are made equal for the comparison and
    // checked by their ends below.
    settings.trimRange = others.trimRange;
    // With trims of 0 to 4 s and 4 to 9 s, the parts join if the second also starts on the track
    // where the first ends.
    return settings == others && playedOut && played.getEndUs() == getTrackRange().getStartUs() &&
           before.getTrimRange().getEndUs() == getTrimRange().getStartUs();
}

void Clip::setSoundJoins(const Clip* before, bool atEnd) {
    if (auto render = source_.getAudioRender())
        render->setJoins({before ? before->seamAtEnd_ : nullptr, atEnd ? seamAtEnd_ : nullptr});
}

int64_t Clip::clipTimeToSourceTime(int64_t t) const {
    if (t < 0) return t;
    std::shared_lock lock(mutex_);
    // With a lead-in of 1 s, 3 s in the clip is 2 s in the source, and the whole lead-in maps to
    // 0. So the way back isn't exact there: 0 becomes 1 s. Negative times pass unchanged in both
    // directions.
    return std::max<int64_t>(t - playingRange_.getStartUs(), 0);
}

int64_t Clip::sourceTimeToClipTime(int64_t t) const {
    if (t < 0) return t;
    std::shared_lock lock(mutex_);
    return t + playingRange_.getStartUs();
}

int64_t Clip::clipTimeToMediaTime(int64_t t) const {
    // The source turns played time into used media. If the trim starts at 10 s and 4 s of media
    // are used up, the result is 14 s.
    return getTrimRange().getStartUs() + source_.getRawPts(clipTimeToSourceTime(t));
}

PlayPoint Clip::toSourcePoint(const PlayPoint& point, int64_t clipTime) const {
    // The period's start is moved into source time just as seek() does it. With a clip time of 5
    // s, a lead-in of 1 s and an offset of 3 s, the period starts at 1 s and the source is at 4 s,
    // so the offset stays 3 s.
    const int64_t periodStart = clipTime - sourceTimeToClipTime(0) - point.offset;
    return {{point.period.serial, periodStart},
            point.samplePos,
            clipTimeToSourceTime(clipTime) - periodStart};
}

// --- Splitting

AVTimeRange Clip::getTrimRange() const {
    return source_.getSettingAttr().getTrimRange(source_.getRawAttribute().duration);
}

// Cuts the clip at a clip time and returns the second part, which isn't on the track yet. Null
// means that nothing was changed: the clip has no media of a kind that can be cut, it loops, or
// the cut is out of bounds.
std::shared_ptr<Clip> Clip::split(int64_t t) {
    if (!hasMedia() || !isAVSourceType(source_.getSrcType()) || source_.getSettingAttr().loop) {
        return nullptr;
    }
    AVTimeRange trim = getTrimRange();
    int64_t played = clipTimeToSourceTime(t);
    int64_t playedMedia = source_.getRawPts(played);
    int64_t middle = trim.getStartUs() + playedMedia;
    AVTimeRange range = getTrackRange(), own = getTrackClipRange();
    int64_t point = range.getStartUs() + t;
    // Both parts need the minimum length on the track and in the media. These are tested
    // separately because speed makes the two differ.
    if (played < kMinSplitPart || range.getEndUs() - point < kMinSplitPart ||
        playedMedia < kMinSplitPart || trim.getEndUs() - middle < kMinSplitPart ||
        point < own.getStartUs() || point > own.getEndUs()) {
        return nullptr;
    }

    // The slow part, opening the media, comes before anything changes.
    auto second = dupClip();
    second->source_.changeSettings(
        [&](auto& settings) { settings.setTrimPoint(middle, trim.getEndUs()); });
    AudioFadeAttribute fade = source_.getFadeDur();
    // Each part keeps only its outer fade, so the sound doesn't dip at the cut.
    second->source_.setFadeDur({0, fade.fadeOut});
    second->openMedia(source_.getSrcPath());

    source_.changeSettings(
        [&](auto& settings) { settings.setTrimPoint(trim.getStartUs(), middle); });
    source_.setFadeDur({fade.fadeIn, 0});
    std::unique_lock lock(mutex_);
    // A minimum of 5 s cut after 2 s becomes 2 s for the first part and 3 s for the second.
    second->minDuration_ = std::max<int64_t>(minDuration_ - played, 0);
    minDuration_ = std::min(minDuration_, played);
    bool forced = trackRange_.isOutForced();
    // A forced end must stay where it was: a clip from 10 to 18 s cut at 13 s gives the second
    // part a forced 5 s. Otherwise its length follows from its media.
    if (forced) second->trackRange_.setDur(range.getEndUs() - point, true);
    trackRange_.setOut(point, forced);
    updateSourceParentRangeLocked();
    return second;
}

// --- Playing

void Clip::seek(const PlayPeriod& period, bool preview) {
    if (!hasMedia()) return;
    // The track time at which the source's own time is 0. If that is 11 s, a period from 15 s
    // starts at 4 s in the source, and one from 5 s at -6 s, before the media begins.
    int64_t mediaStart = getTrackRange().getStartUs() + sourceTimeToClipTime(0);
    source_.seek({period.serial, period.start - mediaStart}, preview);
    onSeek(period, preview);
}

void Clip::stopDec() {
    if (hasMedia()) source_.deactive();
    // The hook runs even for a clip without media, unlike the one in seek().
    onStopDec();
}

void Clip::renderAudio(AudioCommRenderEnv& env, const AudioCustomRenderInfo& info) {
    if (!hasMedia()) return;
    AVTimeRange range = getTrackRange();
    int64_t clipTime = info.pts - range.getStartUs();
    // The film may end before the clip does, and so may the media: its last picture stays.
    const int64_t mediaStart = sourceTimeToClipTime(0);
    const int64_t mediaEnd = source_.getSettingAttr().loop
                                 ? kUnboundedEnd
                                 : av_sat_add64(mediaStart, source_.getRealDuration());
    // The nearer end counts. For a clip from 10 to 20 s in a film of 18 s, this is 8 s of clip
    // time. With a lead-in of 1 s and 5 s of media, the sound plays from 1 to 6 s.
    const int64_t end = std::min(range.getEndUs(), info.duration) - range.getStartUs();
    AVTimeRange playing(mediaStart, std::min(end, mediaEnd));
    renderMediaSound(env, source_, *audioEffects_, toSourcePoint(env.playPoint, clipTime), playing,
                     {clipTime, range.getDuration()});
}

void Clip::dumpInfo() const {
    auto log = [](const char* format, auto... values) {
        av_log(nullptr, AV_LOG_INFO, format, values...);
    };
    auto logRange = [&](const char* format, const AVTimeRange& range) {
        log(format, seconds(range.getStartUs()), seconds(range.getEndUs()));
    };
    log("clipInfo::path(%s)\n", source_.getSrcPath().c_str());
    logRange("clipInfo::TrackInOut(%f, %f)\n", getTrackRange());
    logRange("clipInfo::TrackInOutLimitDur(%f, %f)\n", getTrackRange(true));
    // Without media there is no trim to ask for, so zeros are logged, and the fixed camera
    // duration below.
    logRange("clipInfo::TrimInOut(%f, %f)\n", hasMedia() ? getTrimRange() : AVTimeRange(0, 0));
    log("clipInfo:realDur(%f)\n",
        seconds(hasMedia() ? source_.getRealDuration() : kCameraDuration));
    logRange("clipInfo::PlayingPoint(%f, %f)\n", getPlayingRange());
    log("clipInfo::Volume(%f)\n", double(source_.getVolume()));
    log("clipInfo::minDur(%f)\n", seconds(getMinDuration()));
}

}  // namespace duzevuzuve
