/*
 * Forwards the app's calls to a timeline context that may already be gone, and paces seeking on
 * the way. Most calls run through withContext(), which locks the weak pointer for as long as the
 * call lasts. Seeks take a longer path: nSeek() issues a target or leaves it with seekMgr_, and
 * the reports of a completed seek or of a timeout fetch the next held one. The ids of the last
 * issued and last completed seek tell whether one is still under way.
 */
#include "kestrom/playback/TimelineContextHolder.h"

#include <algorithm>

extern "C" {
#include <libavutil/time.h>
}

namespace duzevuzuve {

TimelineContextHolder::TimelineContextHolder(std::shared_ptr<TimelineContext> context)
    : context_(std::move(context)), weakContext_(context_) {}

void TimelineContextHolder::nRelease() {
    av_log(nullptr, AV_LOG_WARNING, "TimelineContextHolder::nRelease\n");
    // Only the owning pointer goes. While something else holds the context, later calls still
    // reach it through weakContext_.
    context_ = nullptr;
}

// The locked pointer keeps the context alive until the call returns, even if its other owners let
// go meanwhile. Without a context, Result{} stands in for the answer: a null timeline, false, or
// 0. Void calls need a branch of their own because they have no value to build.
template <class Call>
auto TimelineContextHolder::withContext(Call call) const {
    const auto context = weakContext_.lock();
    using Result = decltype(call(*context));
    if constexpr (std::is_void_v<Result>) {
        if (context) call(*context);
    } else {
        return context ? call(*context) : Result{};
    }
}

std::shared_ptr<Timeline> TimelineContextHolder::nGetTimeline() const {
    return withContext([](TimelineContext& context) { return context.timeline(); });
}

void TimelineContextHolder::nConnectWindow(LiveWindowHolder* window) {
    withContext([&](TimelineContext& context) {
        context.connectWindow(window ? window->getLiveWindow() : nullptr);
    });
}

void TimelineContextHolder::nPlay() {
    withContext([](TimelineContext& context) { context.play(); });
}

void TimelineContextHolder::nPause() {
    withContext([](TimelineContext& context) { context.pause(); });
}

bool TimelineContextHolder::nPlaying() const {
    return withContext([](TimelineContext& context) { return context.isPlaying(); });
}

void TimelineContextHolder::nFlushAudioDevice() {
    withContext([](TimelineContext& context) { context.flushAudioDevice(); });
}

void TimelineContextHolder::nExport(const std::shared_ptr<ExportSetting>& setting) {
    withContext([&](TimelineContext& context) { context.compile(setting); });
    // Targets held for the preview have no use in an export, and adjustPlayTime() would go on
    // showing them as the play position.
    seekMgr_.clearEvent();
}

void TimelineContextHolder::nStop() {
    withContext([](TimelineContext& context) { context.stop(); });
    seekMgr_.clearEvent();
}

StreamingStatus TimelineContextHolder::nGetState() const {
    return withContext([](TimelineContext& context) { return context.states().getStatus(); });
}

int64_t TimelineContextHolder::nGetExportPts() const {
    return withContext([](TimelineContext& context) { return context.getMuxingPts(); });
}

int64_t TimelineContextHolder::nGetPlayPts(bool adjust) const {
    return withContext([&](TimelineContext& context) {
        const int64_t pts = context.getPlayPts();
        // The clock still stands at the seek that was issued last, so during a drag the raw time
        // lags behind what the user asked for.
        return adjust ? seekMgr_.adjustPlayTime(pts) : pts;
    });
}

bool TimelineContextHolder::nGetSubtitleMode() const {
    return withContext(
        [](TimelineContext& context) { return context.states().inSubtitleEditMode(); });
}

void TimelineContextHolder::nSetSubtileMode(bool on) {
    withContext([=](TimelineContext& context) {
        context.states().setSubtitleEditMode(on);
        context.timeline()->redraw();
    });
}

int TimelineContextHolder::nCaptureFrame() {
    return withContext(
        [](TimelineContext& context) { return context.videoRenderDriver().captureFrame(); });
}

int TimelineContextHolder::nCaptureColor(float x, float y) {
    return withContext(
        [=](TimelineContext& context) { return context.videoRenderDriver().captureColor(x, y); });
}

KGL::Color<float, 4> TimelineContextHolder::nGetCaptureColor() const {
    return withContext(
        [](TimelineContext& context) { return context.videoRenderDriver().getCapturedColor(); });
}

// Each setter below hands over a function that writes one field, so the other preview settings
// keep their values.
template <class Change>
void TimelineContextHolder::changePreview(Change change) {
    withContext([&](TimelineContext& context) {
        context.videoRenderDriver().previewDevice().changeSettings(change);
    });
}

void TimelineContextHolder::setBackGroundColor(KGL::Color<float, 4> color) {
    changePreview([=](PreviewSettings& preview) { preview.backgroundColor = color; });
}

void TimelineContextHolder::setBorderColor(KGL::Color<float, 4> color) {
    changePreview([=](PreviewSettings& preview) { preview.borderColor = color; });
}

void TimelineContextHolder::setBorderCornerRadius(float radius) {
    changePreview([=](PreviewSettings& preview) { preview.borderCornerRadius = radius; });
}

void TimelineContextHolder::setDrawBorder(bool on) {
    changePreview([=](PreviewSettings& preview) { preview.drawBorder = on; });
}

void TimelineContextHolder::pauseDraw(bool on) {
    changePreview([=](PreviewSettings& preview) { preview.pauseDraw = on; });
}

void TimelineContextHolder::offScreenDraw(bool on) {
    changePreview([=](PreviewSettings& preview) { preview.offScreenDraw = on; });
}

// An empty target leaves the id and the issue time untouched, so a timer that is already armed
// stays valid. The maximum keeps the id from falling back, since seek() returns 0 when an export
// is running.
void TimelineContextHolder::seekInternal(TimelineContext& context, std::optional<int64_t> target) {
    if (!target) return;
    lastIssuedSeekId_ = std::max(lastIssuedSeekId_, context.seek(*target));
    lastSeekIssueTime_ = av_gettime_relative();
    av_log(nullptr, AV_LOG_WARNING, "seekInternal seek %d, %f\n", lastIssuedSeekId_,
           double(*target) / 1e6);
}

int TimelineContextHolder::nSeek(int64_t target, bool force) {
    const auto context = weakContext_.lock();
    if (!context || context->states().compiling()) return -1;
    // A forced seek, or the first one after a stop, goes out at once and drops what was held, as
    // older targets would otherwise be issued after it. The context switches itself to preview
    // mode.
    if (force || !context->states().preview()) {
        seekMgr_.clearEvent();
        seekInternal(*context, target);
        return 0;
    }
    // An issued id above the completed one means that a seek is still being shown: with 7 issued
    // and 6 completed, the target is only stored. Otherwise the manager takes it in and decides
    // what to issue now, if anything.
    if (lastIssuedSeekId_ > lastCompletedSeekId_)
        seekMgr_.pushSeekEvent(target);
    else
        seekInternal(*context, seekMgr_.pushAndGetSeekEvent(target));
    return seekMgr_.hasSeekEvent();
}

int TimelineContextHolder::nSeekWhenLstCompl(int completedId) {
    // Recorded before the checks, so that a completion counts even if the preview has stopped by
    // then. Reports that arrive out of order can't lower the id.
    lastCompletedSeekId_ = std::max(lastCompletedSeekId_, completedId);
    const auto context = weakContext_.lock();
    if (!context || !context->states().preview()) return -1;
    // The report of an older seek releases nothing: if 9 was issued and 8 completes, the held
    // targets wait for 9.
    if (lastIssuedSeekId_ <= lastCompletedSeekId_) seekInternal(*context, seekMgr_.getSeekEvent());
    return seekMgr_.hasSeekEvent();
}

int TimelineContextHolder::nSeekWhenTimeOut(int64_t armedAtUs) {
    const auto context = weakContext_.lock();
    if (!context || !context->states().preview()) return -1;
    // A seek issued after the timer was armed makes the timer stale: armed at 5000000 with the
    // last issue at 5040000, it does nothing. If none was issued since, the next target goes out
    // without regard to the completed id, so that a seek that never completes can't block the
    // queue.
    if (armedAtUs >= lastSeekIssueTime_) seekInternal(*context, seekMgr_.getSeekEvent());
    return seekMgr_.hasSeekEvent();
}

bool TimelineContextHolder::endOfPeriod(int serial) const {
    // With 12 issued, the end of period 11 is outdated. A held seek rules out the end as well,
    // because it will move the position once it is issued.
    return serial >= lastIssuedSeekId_ && !seekMgr_.hasSeekEvent();
}

}  // namespace duzevuzuve
