/*
 * Turns decoded sound into faded, filtered frames for the queue that playback reads. A frame is
 * cut to its place, passes the filters, comes back in onAVStreamFilterReceived(), gets its fades
 * from the ramper and is pushed. A run is a stretch of sound without a break; a gap, a new format
 * or new filters end it and the next frame begins another. Where two clips join, passOn() leaves
 * filters and surplus sound in the seam, and the next clip's render continues from there in
 * takeOver().
 */
#include "kestrom/source/AVSourceAudioRender.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/media/filter/VolumeAdjuster.h"

namespace duzevuzuve {
namespace {

// Times in a file are this inexact without a gap or an overlap in its sound.
constexpr int64_t kJitterUs = 20000;

// How much sound is taken along from beyond a join, whose place in the film isn't that of a sample.
constexpr int64_t kJoinRoomUs = 100;

// How much more a stretcher takes in than it gives out, at most.
constexpr int64_t kStretchRoomUs = 1000000;

}  // namespace

AVSourceAudioRender::AVSourceAudioRender(AVSourceContext context, SourceAudioRender& parent,
                                         Threading threading)
    : AVSourceCommonRender(std::move(context), AVMEDIA_TYPE_AUDIO, threading), parent_(parent) {
    ramper_.setRamSamples(4410);
}

AVSourceAudioRender::~AVSourceAudioRender() {
    // Done here and not left to the base class, because the thread uses members that are gone by
    // then.
    releaseHandleThread();
}

void AVSourceAudioRender::updateAudioTarget(const PlayPoint& point, const PlayPoint& sourcePoint,
                                            SourceAudioRenderTarget& target) {
    if (waitsForVideo(point)) {
        target.status = MediaRenderStatus::kWaitOtherStream;
        // Without a thread of its own nothing else would decode during the wait, so the time is
        // used to get ahead.
        if (!ownThread_) decodeRenderLoop();  // ahead
        return;
    }
    // Checked only at the clip's start, where its sound has to match the clip before it.
    if (sourcePoint.getPtsUs() <= 0 && !fitsBefore()) {
        parent_.restart();
        startsAnew_ = true;
        target.status = MediaRenderStatus::kNotReady;
        return;
    }
    updateTarget(target, [&] { return queue_.updateAudioTarget(sourcePoint, target); });
    // From now on waitsForVideo() lets this period's sound through, even if the picture falls
    // behind.
    if (target.availRenderStatus()) soundingPeriod_ = point.period.serial;
}

// After a seek the sound starts with the picture, if anybody draws one. Once it sounds, it goes on.
bool AVSourceAudioRender::waitsForVideo(const PlayPoint& point) const {
    const int32_t serial = point.period.serial;
    return context_.videoPeriod && *context_.videoPeriod < serial && soundingPeriod_ != serial &&
           context_.states && context_.states->drawsPictures();
}

void AVSourceAudioRender::doRenderEvent(RenderEvent event) {
    switch (event) {
        case RenderEvent::kUpdate:
            updateFilters();
            break;
        case RenderEvent::kDelete:
            dropAll();
            break;
        case RenderEvent::kFlush:
            // dropAll() empties the filters, so they have to be set up again for the sound that
            // follows.
            dropAll();
            updateFilters();
            break;
        case RenderEvent::kEndOfStream:
            // The next clip makes the remaining sound, and passOn() has already completed the
            // queue.
            if (passOnRest()) break;
            endRun(parent_.getJoins().end ? joinFade() : longFade());
            pushAudioQueue(true);
            break;
        case RenderEvent::kLoopSwitch: {
            if (passOnRest()) break;
            if (goesRound()) {
                // Moves the run back so that its next due time is the start of the range. With a
                // range from 0 and sound due at 3002000, start falls by 3002000 and the first
                // frame of the next pass is due at 0, without a break or a fade.
                run_->start -= dueTime(*run_) - ptsInfo_.settings.get().trimRange.getStartUs();
                break;
            }
            const bool isJoined = parent_.getJoins().end != nullptr;  // the next clip goes on
            endRun(isJoined ? joinFade() : shortFade());
            // A pass of less than half a second ends the looping.
            const bool tooShort = samplesRendered_ * 2 < targetFormat_.sampleRate;
            // At 44100 a pass is too short below 22050 samples. While wrapsTaken_ is 0 such a pass
            // doesn't end the looping.
            if (isJoined || (wrapsTaken_ >= 1 && tooShort)) pushAudioQueue(true);
            samplesRendered_ = 0;
            break;
        }
    }
}

// Many songs are made to be repeated as they are, and so they are, to the sample. A part of one
// fades for a moment where it ends, and so does one that is shorter than its file says.
bool AVSourceAudioRender::goesRound() const {
    // The sound has to end where the file says: for a duration of 3000000, a due time of 3004000
    // still goes round, while 2990000 gets a fade.
    constexpr int64_t kShortest = AV_TIME_BASE, kInexactUs = 5000;
    const SourceSettingAttribute& settings = ptsInfo_.settings.get();
    const AVTimeRange whole(0, context_.reader->getSourceRawAttribute().duration);
    return run_ && !parent_.getJoins().end && settings.variableSpeed.empty() &&
           settings.trimRange == whole && whole.getDuration() >= kShortest &&
           std::abs(dueTime(*run_) - whole.getEndUs()) <= kInexactUs;
}

bool AVSourceAudioRender::checkRenderAttribute() {
    const int generation = parent_.getAttributeGeneration();
    if (std::exchange(attributeTaken_, generation) == generation) return false;
    const AVSampleAttributes format = parent_.getAudioSampleAttribute();
    if (format.equal(targetFormat_)) return false;
    targetFormat_ = format;
    ramper_.setRamSamples(longFade());
    return true;
}

void AVSourceAudioRender::updateFilters() {
    SoundFilters next = filters_;
    next.update(decodedFormat_, targetFormat_, ptsInfo_.settings.get());
    if (next == filters_) return;
    // Has to come before the exchange, as the sound still held can only be drained from the old
    // filters.
    endRun(shortFade());  // the old ones still hold some of it
    filters_ = std::move(next);
}

bool AVSourceAudioRender::readPacket() {
    // Tells how far to read past the clip's end: a full second if filters are passed on, since a
    // stretcher may need that much input to reach the end, 100 us for a plain join, otherwise
    // nothing.
    ptsInfo_.beyondEnd = seamToPass() ? kStretchRoomUs : parent_.getJoins().end ? kJoinRoomUs : 0;
    return AVSourceCommonRender::readPacket();
}

bool AVSourceAudioRender::doFilterPacket(const AVPacketWithMetadata& packet) {
    const AVPacket& p = *packet.packet;
    // A packet without a time can't be judged here and is kept. One that ends shortly before the
    // start is decoded too; cutToPlace() removes its samples later.
    return p.pts == AV_NOPTS_VALUE ||
           p.pts + p.duration >= ptsInfo_.getAvailStartRawPts(packet.wraps) - kSoundLeadUs;
}

void AVSourceAudioRender::onDecodedDataRecvCB(AVFrame* frame) {
    AVSourceCommonRender::onDecodedDataRecvCB(frame);
    // After passOn() the next clip makes the sound, so further frames are ignored until dropAll().
    if (frame->nb_samples <= 0 || passedOn_) return;
    // Comes before the format check, because it may bring along the decoded format and filters of
    // the clip before.
    if (!run_) takeOver();
    if (!decodedFormat_.equal(frame)) {
        // The run is drained while the filters still match its format; updateFilters() then finds
        // no run left to end.
        endRun(shortFade());
        decodedFormat_.updateFromAVFrame(frame);
        updateFilters();
    }
    if (!cutToPlace(frame)) return;
    if (!run_) beginRun(frame->pts);
    run_->samples += frame->nb_samples;
    run_->isOthers = false;
    filters_.filter(frame, *this);
    pushAudioQueue(false);
    // Checked after each frame, so that the seam is filled as soon as enough sound exists and not
    // only at the end of the input.
    if (const auto seam = seamToPass(); seam && isMadeToEnd()) passOn(*seam);
}

bool AVSourceAudioRender::cutToPlace(AVFrame* frame) {
    const bool isJoined = parent_.getJoins().start != nullptr;
    int64_t start = ptsInfo_.getAvailStartRawPts(wrapsTaken_) - (isJoined ? kJoinRoomUs : 0);
    const int64_t end = ptsInfo_.getAvailEndRawPts();
    const int64_t due = run_ ? dueTime(*run_) : start;
    if (frame->pts == AV_NOPTS_VALUE) frame->pts = due;
    // What the clip before this one took in already comes again.
    const bool isKnown = run_ && run_->isOthers && frame->pts < due;
    // With sound due at 1000000, a frame at 1010000 is appended as if it were on time. One at
    // 1050000 leaves a real gap and begins a new run.
    const bool goesOn = isKnown || std::abs(frame->pts - due) <= kJitterUs;
    constexpr int64_t kRoundingErrorUs = 3;  // less than a sample
    // With 1000000 due at 48000, a known frame at 990000 loses 480 samples and then starts exactly
    // there. The small allowance matters because counts round up: a pts of 989999 would otherwise
    // cost 481.
    if (isKnown)
        start = due - kRoundingErrorUs;
    else if (run_ && !goesOn)
        start = due;

    const int rate = decodedFormat_.sampleRate;
    // Counts the samples that begin before a time, from none to the whole frame. One that begins
    // exactly at the time isn't counted, so the head cut keeps it and the tail cut removes it.
    const auto samplesBefore = [&](int64_t time) {
        const int64_t us = std::max<int64_t>(time - frame->pts, 0);
        return std::min<int64_t>(av_rescale_rnd(us, rate, AV_TIME_BASE, AV_ROUND_UP),
                                 frame->nb_samples);
    };
    const int head = static_cast<int>(samplesBefore(start));
    const int tail = frame->nb_samples - static_cast<int>(samplesBefore(end));
    // Leaves before endRun(), so a frame with nothing to keep doesn't interrupt the run.
    if (head + tail >= frame->nb_samples) return false;
    if (!goesOn) endRun(shortFade());
    if (head + tail > 0) {
        av_log(nullptr, AV_LOG_INFO, "trim audio samples total=%d, sdiscard=%d, ediscard=%d\n",
               frame->nb_samples, head, tail);
        avframe_cut_samples(frame, head, tail);
        frame->pts += av_rescale(head, AV_TIME_BASE, rate);
    }
    return true;
}

int64_t AVSourceAudioRender::dueTime(const Run& run) const {
    // Derived from the total of samples, so rounding doesn't add up: three frames of 1024 at 48000
    // give 64000 us, while three rounded durations would give 63999.
    return run.start + av_rescale(run.samples, AV_TIME_BASE, decodedFormat_.sampleRate);
}

void AVSourceAudioRender::beginRun(int64_t start) {
    const int64_t beforeClip = ptsInfo_.settings.get().trimRange.getStartUs() - start;
    const int64_t inClip = ptsInfo_.getStreamPtsFromRawPts(wrapsTaken_, start);
    // At a join a run may begin a little before the range. With a range from 5000000 and a start
    // of 4999900, clipStart is moved back by 100.
    run_ = Run{start, inClip - std::max<int64_t>(beforeClip, 0)};
    filters_.beginAt(start);
    ramper_.reBeginRamper(fadeIn());
}

int AVSourceAudioRender::fadeIn() {
    // An edit makes sound begin anew that is heard already.
    const bool sounds = seekTaken_.parentPeriod.serial == soundingPeriod_;
    // Only the first run after a fresh start gets past this line; later ones follow a gap or a
    // change and fade in briefly. begunJoined_ notes how the clip began, for fitsBefore() to
    // compare.
    if (!std::exchange(startsAnew_, false)) return shortFade();
    begunJoined_ = parent_.getJoins().start != nullptr;
    if (cameFromBefore() && begunJoined_) return joinFade();
    return sounds ? shortFade() : longFade();
}

bool AVSourceAudioRender::cameFromBefore() const {
    // True if playback began before this clip and enters it at its start. A clip that begins 2 s
    // into the period has a parent start of -2000000.
    return seekTaken_.parentPeriod.start < 0 && seekTaken_.sourcePeriod.start == 0;
}

int AVSourceAudioRender::joinFade() const {
    // Unstretched samples meet exactly at the cut and need no fade; stretched ones may not line
    // up.
    return filters_.stretch() ? shortFade() : 0;
}

void AVSourceAudioRender::endRun(int fadeOutSamples) {
    if (!run_) return;
    // Draining calls back into onAVStreamFilterReceived(), which needs run_, so the run is reset
    // last. The fade out follows the drain because it belongs on the very last samples.
    filters_.filter(nullptr, *this);
    ramper_.endRamper(fadeOutSamples);
    pushAudioQueue(false);
    filters_.flush();
    run_.reset();
}

// The filters, too: stretchers adapt to the level, and a flush doesn't bring them back.
void AVSourceAudioRender::dropAll() {
    filters_.clear();
    passedOn_ = false;
    ramper_.reBeginRamper(false);
    run_.reset();
    startsAnew_ = true;
    samplesRendered_ = 0;
    std::lock_guard lock(waitMutex_);
    queue_.flushQueue();
}

std::shared_ptr<SoundSeam> AVSourceAudioRender::seamToPass() const {
    // Without filters nothing is held back, and the next clip can simply start at the cut.
    return filters_.empty() ? nullptr : parent_.getJoins().end;
}

bool AVSourceAudioRender::passOnRest() {
    const auto seam = seamToPass();
    // Without a run there is nothing to pass on, and the caller finishes the queue itself.
    if (!seam || !run_) return false;
    filters_.filter(nullptr, *this);
    filters_.flush();
    passOn(*seam);
    return true;
}

bool AVSourceAudioRender::isMadeToEnd() const {
    // Counts what came out of the filters, not what went in. For a clip of 2000000 us at 44100
    // from 0, 88205 samples suffice, as they reach past 2000100; 88204 don't.
    const int64_t made = av_rescale(run_->made, AV_TIME_BASE, targetFormat_.sampleRate);
    const int64_t end = ptsInfo_.settings.getRealTrimRange().getDuration();
    return run_->clipStart + made > end + kJoinRoomUs;
}

void AVSourceAudioRender::passOn(SoundSeam& seam) {
    ramper_.endRamper(0);
    // Pushed first, because the part for the next clip is taken from the queue. It starts 100 us
    // before the end, and its positions are then changed from this clip's to the period's, which
    // both clips share.
    pushAudioQueue(true);
    const int64_t end = ptsInfo_.settings.getRealTrimRange().getDuration();
    seam.passage = {seekTaken_.parentPeriod.serial, decodedFormat_, filters_, dueTime(*run_),
                    queue_.getFrom(end - kJoinRoomUs)};
    for (const AVFramePtr& frame : seam.passage->made) frame->pts += startInPeriod();
    filters_.clear();
    run_.reset();
    passedOn_ = true;
}

int64_t AVSourceAudioRender::startInPeriod() const {
    return av_rescale(-seekTaken_.parentPeriod.start, targetFormat_.sampleRate, AV_TIME_BASE);
}

void AVSourceAudioRender::takeOver() {
    const auto seam = parent_.getJoins().start;
    if (!startsAnew_ || !cameFromBefore() || !seam || !seam->passage) return;
    // Taken out before it is checked, so a passage that doesn't fit is gone as well, and the clip
    // begins with a run of its own.
    const SoundSeam::Passage passage = *std::exchange(seam->passage, std::nullopt);
    if (passage.serial != seekTaken_.parentPeriod.serial || passage.made.empty() ||
        !targetFormat_.equal(passage.made[0].get()))
        return;
    startsAnew_ = false;
    begunJoined_ = true;
    decodedFormat_ = passage.decodedFormat;
    filters_ = passage.filters;
    // Back from the period's positions to this clip's: a frame at 88190 in a clip that starts at
    // 88200 lies at -10, just before the cut.
    const int64_t first = passage.made[0]->pts - startInPeriod();
    const int64_t clipStart = av_rescale(first, AV_TIME_BASE, targetFormat_.sampleRate);
    run_ = Run{.start = passage.rawEnd, .clipStart = clipStart, .isOthers = true};
    ramper_.reBeginRamper(0);
    // They enter as if this render's filters had made them, so they count as made and are placed
    // from clipStart.
    for (const AVFramePtr& frame : passage.made) onAVStreamFilterReceived(nullptr, frame.get());
}

// An edit just before a cut makes the first half's sound anew, with another phase, or puts another
// clip there, when the second half's is made already.
bool AVSourceAudioRender::fitsBefore() const {
    if (startsAnew_ || !cameFromBefore()) return true;
    const auto seam = parent_.getJoins().start;
    // takeOver() empties the seam, so a passage for this period that is still there was made after
    // this clip's sound began.
    const bool isNew =
        seam && seam->passage && seam->passage->serial == seekTaken_.parentPeriod.serial;
    return begunJoined_ == (seam != nullptr) && !isNew;
}

void AVSourceAudioRender::onAVStreamFilterReceived(AVStreamFilter* /*from*/, AVFrame* frame) {
    samplesRendered_ += frame->nb_samples;
    // Only the first frame of a run carries a time. The others follow in the queue sample by
    // sample, so rounded times can't open gaps between them.
    frame->pts = run_->made == 0 ? run_->clipStart : AV_NOPTS_VALUE;
    run_->made += frame->nb_samples;
    ramper_.ramp(frame);
}

void AVSourceAudioRender::pushAudioQueue(bool complete) {
    std::lock_guard lock(waitMutex_);
    // Worth doing even without frames: the queue learns of the current seek, and complete lets it
    // play a last partial chunk.
    queue_.pushQueue(seekTaken_, ramper_.getRampedFrames(), complete);
    notify();
}

}  // namespace duzevuzuve
