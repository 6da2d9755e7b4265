/*
 * Keeps a track's clips in order and works out where each one lies in time. The editing methods
 * change the list through edit, which under the exclusive lock applies the change, renumbers the
 * clips and lays them out from just before the first changed position, then tells the timeline
 * once the lock is gone. Layout walks along the clips with a LayoutState, and layout_ keeps the
 * state before each clip so that a later pass can begin in the middle. The audio thread plays from
 * its own snapshot, which renderAudio refreshes before it renders.
 */
#include "kestrom/timeline/Track.h"

#include <algorithm>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/timeline/AudioTrackRenderEnvGuard.h"
#include "kestrom/timeline/Timeline.h"

namespace duzevuzuve {

namespace {

// Sums of durations stop at the end of time, which stands for "no end".
int64_t addDuration(int64_t a, int64_t b) {
    int64_t sum;
    // Signed overflow is undefined in C++, so the builtin does the sum and reports whether it
    // fitted.
    return __builtin_add_overflow(a, b, &sum) ? kUnboundedEnd : sum;
}

int64_t lengthOf(const TransitionInfo& transition) {
    return std::max<int64_t>(transition.duration, 0);
}

}  // namespace

Track::Track(std::weak_ptr<Timeline> timeline) : timeline_(std::move(timeline)) {
    GetID();  // several threads ask for it later
    effectiveRange_.setRange(0, 0);
}

Track::~Track() {
    av_log(nullptr, AV_LOG_INFO, "%s: uuid=%d\n", "~Track", GetID());
}

void Track::createEffectMgr() {
    // Has to run before renderAudio and stopAudioRender, which both use audioEffects_.
    audioEffects_ = std::make_shared<AudioEffectManager>(timeline_);
}

// --- Editing

template <class Change>
bool Track::edit(Change change) {
    {
        std::unique_lock lock(mutex_);
        int first = change(clips_.items);
        // Leaving here skips renumbering, layout and report, so the timeline hears nothing of a
        // refused edit.
        if (first == kUnchanged) return false;
        clips_.renumber(first);
        updateTrackDurationLocked(updateClipTrackRangeLocked(first));
    }
    // The timeline's lock comes before the track's, so calling it with mutex_ still held could
    // deadlock.
    reportDurationChanged();
    return true;
}

void Track::insertClip(std::shared_ptr<Clip> clip, int index) {
    edit([&](auto& clips) {
        int count = clips.size();
        // edit needs the final position, so it is settled before the insert: with 3 clips, -1 and
        // 7 both become 3.
        if (index < 0 || index > count) index = count;
        clips.insert(clips.begin() + index, std::move(clip));
        return index;
    });
}

std::shared_ptr<Clip> Track::insertClip(const std::string& path, int index, int64_t trimIn,
                                        int64_t trimOut) {
    // The clip gets its trim points and file before it joins the list, so the layout that the
    // insert runs already sees them.
    auto clip = createClip();
    clip->setTrimPoint(std::max<int64_t>(trimIn, 0), trimOut < 0 ? kUnboundedEnd : trimOut, false);
    clip->setFilePath(path, false);
    insertClip(clip, index);
    return clip;
}

bool Track::splitClip(int index, int64_t t) {
    auto first = getClipByIndex(index);
    auto second = first ? first->split(t) : nullptr;
    if (!second) return false;
    return edit([&](auto& clips) {
        // Another thread may have moved the clip meanwhile.
        auto it = std::ranges::find(clips, first);
        if (it == clips.end()) return kUnchanged;
        int position = it - clips.begin();
        clips.insert(it + 1, second);
        // Runs before edit lays out the clips, so a transition that the hook hands to the second
        // half counts in that layout.
        onSplitClipLocked(*first, second);
        // The first half has a new length too, so the changed range begins with it and not with
        // the inserted clip.
        return position;
    });
}

bool Track::removeClip(int index) {
    std::shared_ptr<Clip> removed;  // let go of after the lock
    return edit([&](auto& clips) {
        // edit already holds mutex_, and a shared_mutex can't be locked twice by one thread, so
        // getClipByIndex is no option here.
        if (!hasClipLocked(index)) return kUnchanged;
        removed = std::move(clips[index]);
        clips.erase(clips.begin() + index);
        onRemovedClipLocked(*removed);
        return index;
    });
}

bool Track::removeClipByClipUUID(uint32_t id) {
    std::shared_ptr<Clip> removed;
    return edit([&](auto& clips) {
        auto it = std::ranges::find(clips, id, [](auto& clip) { return clip->GetID(); });
        if (it == clips.end()) return kUnchanged;
        int index = it - clips.begin();
        removed = std::move(*it);
        clips.erase(it);
        onRemovedClipLocked(*removed);
        return index;
    });
}

void Track::removeAllClips() {
    std::vector<std::shared_ptr<Clip>> removed;
    edit([&](auto& clips) {
        removed.swap(clips);
        for (auto& clip : removed) onRemovedClipLocked(*clip);
        // Returned for an empty list too, so the layout goes back to its initial state and the
        // timeline is told in any case.
        return 0;
    });
    for (auto& clip : removed) {
        // A count of 1 means that only this vector still holds the clip. One that the audio
        // thread's snapshot holds goes on, and renderAudio or stopAudioRender makes the same check
        // when letting go of it.
        if (clip.use_count() == 1) clip->stopDec();
    }
    av_log(nullptr, AV_LOG_INFO, "removeAllClips\n");
}

bool Track::moveClip(int from, int to) {
    return edit([&](auto& clips) {
        int count = clips.size();
        if (to < 0 || to >= count) to = std::max(count, 1) - 1;
        if (from == to || !hasClipLocked(from)) return kUnchanged;
        auto clip = std::move(clips[from]);
        clips.erase(clips.begin() + from);
        // The target is the position after the move and needs no correction for the gap: moving 0
        // to 2 in [a][b][c] first leaves [b][c], and inserting at 2 gives [b][c][a].
        clips.insert(clips.begin() + to, std::move(clip));
        return std::min(from, to);
    });
}

bool Track::switchTwoClips(int a, int b) {
    return edit([&](auto& clips) {
        if (a == b || !hasClipLocked(a) || !hasClipLocked(b)) return kUnchanged;
        std::swap(clips[a], clips[b]);
        return std::min(a, b);
    });
}

void Track::reArrangeClipInoutPoint(int first) {
    {
        std::unique_lock lock(mutex_);
        // Negative positions mean the whole track. setVideoTransition passes one for the default
        // transition, which may apply to any clip.
        updateTrackDurationLocked(updateClipTrackRangeLocked(std::max(first, 0)));
    }
    reportDurationChanged();
}

// --- Layout

int64_t Track::updateClipTrackRangeLocked(int first) {
    // The clip before the first changed one may have become the last of the track, or no longer be.
    int count = clips_.items.size();
    // States up to start stay valid, the later ones are made again. Removing the last of 3 clips
    // gives first = 2 with 4 saved states, so start is 1 and clip 1 is laid out again, now as the
    // last one.
    int start = std::clamp(first - 1, 0, int(layout_.size()) - 1);
    start = std::min(start, count);
    // At least the state before clip 0 remains, so back() is valid for an empty list too.
    layout_.resize(start + 1);
    for (int i = start; i < count; ++i) {
        // Works on a copy, because the state before this clip has to stay in layout_ for later
        // passes.
        LayoutState state = layout_.back();
        layoutClipLocked(*clips_.items[i], i == count - 1, state);
        layout_.push_back(state);
    }
    // A cut is the border before the clip of that number. 0 and count are the ends of the track,
    // where nothing can join.
    const auto joined = [&](int cut) {
        return cut > 0 && cut < count && clips_.items[cut]->goesOnFrom(*clips_.items[cut - 1]);
    };
    for (int i = start; i < count; ++i)
        clips_.items[i]->setSoundJoins(joined(i) ? clips_.items[i - 1].get() : nullptr,
                                       joined(i + 1));
    return layout_.back().longest;
}

// Lays out one clip from the cursor on:
//
//     cursor                                          next cursor
//     |  head  |          work duration               |  tail  |
//     [~~~~~~~~~~| previous transition   next one |~~~~~~~~~~~~]
//
// Head and tail are what the transitions add to the clip; how much depends on their modes.
void Track::layoutClipLocked(Clip& clip, bool last, LayoutState& state) {
    // An example in seconds: cursor 8, 4 of work, and two transitions of 2 that each append 1. The
    // length is 4 + 2 = 6, so the clip lies at 8 to 14 and its playing points are 1 and 5. Its own
    // part is 10 to 12, the next transition gets 12 to 14, and the next cursor is 12.
    TransitionInfo previous = state.previous;
    TransitionInfo next = getTransitionInfo(clip.GetID());
    if (last) next.duration = 0;
    // The clips that follow are placed from this clip's own in point on, not from the old cursor.
    if (clip.hasCustomInPoint()) state.cursor = clip.getTrackRange().getStartUs();
    int64_t start = state.cursor;

    int64_t end, head = 0, tail = 0;
    if (last && clip.couldLoopToEndOfTimeline()) {
        // The clip fills the track up to its out point, or without end if there is none. max keeps
        // a clip that begins later from ending before its start.
        end = std::max(start, timelineRange_.getDuration());
    } else {
        bool image = clip.isStillImage();
        head = previous.getAppendDur(false, image);
        tail = next.getAppendDur(true, image);
        int64_t length = std::max(clip.getMinDuration(), clip.getWorkDuration());
        length = addDuration(length, head + tail);
        // Both transitions have to fit one after the other: a length of 1 second between
        // transitions of 2 and 1 is stretched to 3.
        length = std::max(length, lengthOf(previous) + lengthOf(next));
        end = addDuration(start, length);
    }
    clip.setTrackRange(start, end, false);
    // A length that the user gave the clip has the last word on where it ends.
    if (int64_t out = clip.getTrackRange().getEndUs(); out != end) {
        end = out;
        tail = 0;
    }
    // Both points count from the clip's start. An unbounded end is passed on as it is, since a
    // subtraction would turn it into an ordinary time.
    clip.setPlayingPoint(head, end == kUnboundedEnd ? end : end - start - tail);

    // A length set by the user can be shorter than the next transition. The cursor then stays at
    // start instead of moving back.
    int64_t ownEnd = std::max(end == kUnboundedEnd ? end : end - lengthOf(next), start);
    clip.setTrackClipRange(std::min(end, start + lengthOf(previous)), ownEnd);
    setTransitionRange(clip.GetID(), ownEnd, end);

    state.cursor = ownEnd;
    state.previous = next;
    // A clip can end before an earlier one does, for instance after a custom in point, so the last
    // end alone doesn't give the track's length.
    state.longest = std::max(state.longest, end);
}

void Track::updateTrackDurationLocked(int64_t clipsEnd) {
    bool fixed = timelineRange_.getEndUs() != kUnboundedEnd;
    duration_ = fixed ? timelineRange_.getDuration() : clipsEnd;
    // duration_ is a length while the effective range is in timeline time, hence the shift by the
    // in point.
    effectiveRange_.setRange(0, duration_);
    effectiveRange_.shiftRange(timelineRange_.getStartUs());
}

void Track::reportDurationChanged() {
    if (auto timeline = getTimeline()) timeline->onTrackDurationChanged();
}

void Track::setTimelineInPoint(int64_t in) {
    setTimelineRange([&] { timelineRange_.setRange(in, timelineRange_.getEndUs()); });
}

void Track::setTimelineOutPoint(int64_t out) {
    setTimelineRange([&] { timelineRange_.setRange(timelineRange_.getStartUs(), out); });
}

// Only a last clip that loops depends on the track's length.
template <class Change>
void Track::setTimelineRange(Change change) {
    {
        std::unique_lock lock(mutex_);
        change();
        // The clip count as first position restarts the layout at the last clip: 3 clips give
        // start = 2.
        updateTrackDurationLocked(updateClipTrackRangeLocked(clips_.items.size()));
    }
    reportDurationChanged();
}

// --- Questions

int Track::getClipCount() const {
    std::shared_lock lock(mutex_);
    return clips_.items.size();
}

std::shared_ptr<Clip> Track::getClipByIndex(int index) const {
    std::shared_lock lock(mutex_);
    return hasClipLocked(index) ? clips_.items[index] : nullptr;
}

uint32_t Track::getClipUUidByIndex(int index) const {
    auto clip = getClipByIndex(index);
    return clip ? clip->GetID() : 0;
}

std::shared_ptr<Clip> Track::getClipByTimelinePosition(int64_t pos) const {
    std::shared_lock lock(mutex_);
    // Capped just below the track's length: with the in point at 2 s and a length of 10 s,
    // position 15 s becomes 9999999 instead of 13000000. An empty track yields at most 0.
    int64_t t = std::min(pos - timelineRange_.getStartUs(), std::max<int64_t>(duration_, 1) - 1);
    for (auto& clip : clips_.items) {
        if (clip->getTrackRange().isInRange(t)) return clip;
    }
    return nullptr;
}

std::string Track::findMediaError(int64_t timelineDuration) const {
    std::shared_lock lock(mutex_);
    for (auto& clip : clips_.items) {
        const int64_t start = timelineRange_.getStartUs() + clip->getTrackRange().getStartUs();
        const std::string error = clip->getMediaSource().getRawAttribute().error;
        if (start <= timelineDuration && !error.empty())
            return clip->getMediaSource().getSrcPath() + ": " + error;
    }
    return {};
}

AVTimeRange Track::getTimelineRange() const {
    std::shared_lock lock(mutex_);
    return timelineRange_;
}

int64_t Track::getTimelineEnd() const {
    std::shared_lock lock(mutex_);
    const int64_t end = effectiveRange_.getRange().getEndUs();
    if (end != kUnboundedEnd || clips_.items.empty()) return end;
    const Clip& loop = *clips_.items.back();
    const int64_t round = av_sat_add64(loop.getTrackRange().getStartUs(), loop.getWorkDuration());
    // The state before the last clip tells how far the others reach, which may be beyond the
    // loop's first round. With clips in the list there are at least two states; for 3 clips this
    // is the third of 4.
    return av_sat_add64(timelineRange_.getStartUs(), std::max(round, layout_.end()[-2].longest));
}

int64_t Track::getDuration() const {
    auto timeline = getTimeline();
    std::shared_lock lock(mutex_);
    if (!timeline) return duration_;
    int64_t end = std::min(effectiveRange_.getRange().getEndUs(), timeline->getDuration());
    // With the in point at 2 s, the track's end at 12 s and a timeline of 9 s, 7 s remain. A track
    // that begins after the timeline's end gets 0.
    return std::max<int64_t>(end - timelineRange_.getStartUs(), 0);
}

AVTimeRange Track::getEffectiveRange() const {
    std::shared_lock lock(mutex_);
    return effectiveRange_.getClippedRange();
}

void Track::checkMaxEnd(int64_t timelineDuration) {
    {
        std::shared_lock lock(mutex_);
        // Each audio render comes through here, and while the length is unchanged the shared lock
        // is enough. It can't be upgraded, so a change takes the exclusive lock separately.
        if (effectiveRange_.getMaxEndUs() == timelineDuration) return;
    }
    std::unique_lock lock(mutex_);
    effectiveRange_.setMaxEndUs(timelineDuration);
}

// --- Sound of the clips

void Track::setVolume(double volume) {
    std::unique_lock lock(mutex_);
    volume_ = volume;
    for (auto& clip : clips_.items) clip->setVolume(volume, false);
}

void Track::setFadeDuration(const AudioFadeAttribute& fade) {
    std::unique_lock lock(mutex_);
    fade_ = fade;
    for (auto& clip : clips_.items) clip->setFadeDuration(fade, false);
}

double Track::getVolume() const {
    std::shared_lock lock(mutex_);
    return volume_;
}

AudioFadeAttribute Track::getFadeDuration() const {
    std::shared_lock lock(mutex_);
    return fade_;
}

// --- Playing

void Track::seek(const PlayPeriod& period, bool preview) {
    std::shared_lock lock(mutex_);
    // The in point at 2 s turns a seek to 5 s into 3 s for the clips.
    PlayPeriod local{period.serial, period.start - timelineRange_.getStartUs()};
    for (auto& clip : clips_.items) clip->seek(local, preview);
    onSeek(local, preview);
}

void Track::stopAllDec() {
    std::shared_lock lock(mutex_);
    for (auto& clip : clips_.items) clip->stopDec();
    onStopAllDec();
}

void Track::renderAudio(AudioCommRenderEnv& env, const AudioCustomRenderInfo& info) {
    checkMaxEnd(info.duration);
    // Done before the range check, so removed clips are let go of even while the track is out of
    // range. refresh is handed the mutex, so it must not be held here.
    for (auto& clip : audioClips_.refresh(clips_, mutex_)) {
        if (clip.use_count() == 1) clip->stopDec();
    }
    AVTimeRange range = getEffectiveRange();
    if (!range.isInRange(info.pts)) return;

    AudioTrackRenderEnvGuard guard(env, GetID());
    if (!guard.wantsInput()) return;
    AudioCustomRenderInfo local{info.pts - range.getStartUs(), range.getDuration()};
    for (auto& clip : audioClips_) clip->renderAudio(env, local);
    guard.processAudio(local, *audioEffects_);
}

void Track::stopAudioRender() {
    for (auto& clip : audioClips_.release()) {
        // Only the audio rendering ends for certain. Decoding goes on while another holder, such
        // as the track's list, has the clip.
        clip->stopAudioRender();
        if (clip.use_count() == 1) clip->stopDec();
    }
    audioEffects_->releaseRenderEffects();
}

void Track::dumpInfo() const {
    // Clips ask the track for its length: no lock here.
    for (int i = 0; auto clip = getClipByIndex(i); ++i) {
        av_log(nullptr, AV_LOG_INFO, "------dump Clip%d info-----\n", i);
        clip->dumpInfo();
        TransitionInfo transition = getTransitionInfo(clip->GetID());
        av_log(nullptr, AV_LOG_INFO, "transitionInfo(dur=%f, m=%d)\n", lengthOf(transition) / 1e6,
               transition.mode);
        av_log(nullptr, AV_LOG_INFO, "------endDump Clip%d info-----\n", i);
    }
}

}  // namespace duzevuzuve
