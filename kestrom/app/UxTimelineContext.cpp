/*
 * Runs an editing session on the main thread over an engine that reports from its own threads.
 * Calls go down to holder_; reports come up through the onUx... methods and are posted to the main
 * queue, where they are sorted between the editor's and the exporter's listener. Playing positions
 * and seeks are merged, so that a slow queue gets the newest one and no backlog. An export runs
 * from compile to abortExport or stop, and its number, fixed when an event arises, keeps late
 * events away from the next export.
 */
#include "kestrom/app/UxTimelineContext.h"

#include <cstdlib>

#include "kestrom/app/EngineRecords.h"
#include "kestrom/app/IOSEventReporter.h"
#include "kestrom/app/Numbers.h"
#include "kestrom/app/Registrations.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/graphics/ImageIO.h"
#include "kestrom/playback/TimelineContextHolder.h"
#include "kestrom/source/ImageCache.h"
#include "kestrom/source/VoiceChangeManager.h"

using duzevuzuve::GetImageCache;
using duzevuzuve::TimelineContext;
using duzevuzuve::TimelineContextHolder;

namespace {

// How long a shown seek is waited for before the holder is told that its time is up.
constexpr std::chrono::milliseconds kSeekTimeOut{300};

// compile sets the cache's limit to 0, and abortExport and stop put this value back. It is 0 until
// setImageCacheSize is called.
int64_t imageCacheSize = 0;  // between exports

bool contains(const std::string& text, const char* part) {
    return text.find(part) != std::string::npos;
}

}  // namespace

// The order matters: the reporter needs a context that already has a shared owner, and the engine
// needs the reporter. So the context comes first and gets its states_ and holder_ afterwards; its
// methods can't be used before that.
std::shared_ptr<UxTimelineContext> UxTimelineContext::create() {
    registerEngine();
    const auto context = endOnMainThread(new UxTimelineContext);
    const auto engine =
        std::make_shared<TimelineContext>(std::make_shared<IOSEventReporter>(context));
    context->states_ = engine->timeline()->getStreamingStates();
    context->holder_ = std::make_unique<TimelineContextHolder>(engine);
    return context;
}

// Defined here because the header only declares TimelineContextHolder, and a unique_ptr needs the
// whole type to delete it.
UxTimelineContext::~UxTimelineContext() = default;

std::shared_ptr<OrielTimeline> UxTimelineContext::getTimeline() {
    // Made at the first call and then kept, so all callers, getDuration among them, share one
    // object.
    if (!timeline_) timeline_ = std::make_shared<OrielTimeline>(holder_->nGetTimeline());
    return timeline_;
}

void UxTimelineContext::connectWindow(const std::shared_ptr<UxLiveWindow>& window) {
    holder_->nConnectWindow(window ? &window->getNdk() : nullptr);
}

void UxTimelineContext::setBackgroundColor(const UxVec4& color) {
    if (areNumbers(color.x, color.y, color.z, color.w))
        holder_->setBackGroundColor({color.x, color.y, color.z, color.w});
}

void UxTimelineContext::pauseDraw(bool pause) {
    holder_->pauseDraw(pause);
}

void UxTimelineContext::play() {
    holder_->nPlay();
}

void UxTimelineContext::pause() {
    holder_->nPause();
    postPreviewPosition();
}

// Once for all the seeks of a drag that the main queue hasn't come to.
void UxTimelineContext::postPreviewPosition() {
    // A true flag means that a task is already queued, and it reads the position when it runs, not
    // now. Ten seeks before the queue gets there lead to one call of the listener.
    if (std::exchange(positionAsked_, true)) return;
    post([](UxTimelineContext& self) {
        // Cleared before the listener is called, so that a seek made from within the callback
        // posts a new task.
        self.positionAsked_ = false;
        self.deliverPreviewPosition(self.getDuration(), self.holder_->nGetPlayPts(false));
    });
}

bool UxTimelineContext::isPlaying() const {
    return holder_->nPlaying();
}

void UxTimelineContext::seekWithForce(int64_t time, bool force) {
    // A negative answer ends it here, without a word to the listener. Zero only reports the
    // position; more than zero also needs the timer, as something is still waiting.
    const int held = holder_->nSeek(usableTime(time), force);
    if (held < 0) return;
    postPreviewPosition();
    if (held > 0) armSeekTimeOut();
}

// A seek may never complete; the targets behind it mustn't wait for ever.
void UxTimelineContext::armSeekTimeOut() {
    // One timer at a time is enough, as it starts itself again while the holder still has
    // something waiting.
    if (seekTimeOutArmed_) return;
    seekTimeOutArmed_ = true;
    // Taken now and handed back when the timer fires, so the holder is told which seek this wait
    // was for, even if others were issued meanwhile.
    const int64_t lastSeek = holder_->getLastSeekIssueTime();
    platform::MainQueue::postAfter(kSeekTimeOut, [self = shared_from_this(), lastSeek] {
        // Must come before the next line: with the flag still set, armSeekTimeOut would return at
        // once and no further wait would begin.
        self->seekTimeOutArmed_ = false;
        if (self->holder_->nSeekWhenTimeOut(lastSeek) > 0) self->armSeekTimeOut();
    });
}

int64_t UxTimelineContext::getPlayPts() const {
    return holder_->nGetPlayPts(true);
}

void UxTimelineContext::flushADevice() {
    holder_->nFlushAudioDevice();
}

int UxTimelineContext::captureFrame() {
    return holder_->nCaptureFrame();
}

int UxTimelineContext::captureColor(const UxVec2& point) {
    return holder_->nCaptureColor(point.x, point.y);
}

UxVec4 UxTimelineContext::getCaptureColor() const {
    const auto color = holder_->nGetCaptureColor();
    return {color.r, color.g, color.b, color.a};
}

void UxTimelineContext::setSubtileMode(bool on) {
    holder_->nSetSubtileMode(on);
}

bool UxTimelineContext::getSubtitleMode() const {
    return holder_->nGetSubtitleMode();
}

void UxTimelineContext::compile(const std::shared_ptr<ExportSettings>& settings) {
    const auto record = getExportSetting(settings.get());
    if (isCompiling()) {
        // A second call during a running export is ignored in silence. Once the listener knows the
        // outcome, the context still counts as compiling, and the caller is told to close that
        // export first.
        if (exportOutcomeKnown_)
            refuseExport("the last export is still open: call abortExport first");
        return;
    }
    if (record->path.empty()) {
        av_log(nullptr, AV_LOG_ERROR, "export path is empty\n");
        return refuseExport("there is no path to export to");
    }
    GetImageCache().setMaxSize(0);
    // This and the new number must be in place before nExport, because the engine's threads may
    // report as soon as it starts. The first export gets number 1, which leaves 0 to mean "no
    // export" in postEvent.
    exportOutcomeKnown_ = false;
    ++exportNumber_;
    holder_->nExport(record);
    // Can be set after the start: the event that reads it is handled on the main queue, so not
    // before this call has returned.
    exportBeginTime_ = av_gettime_relative();
}

// The listener would take a late word for one about the next export.
void UxTimelineContext::refuseExport(const std::string& reason) {
    const bool compiling = isCompiling();
    // The task compares the state at the refusal with the state when it runs. If an empty path is
    // refused at number 0 and a good compile follows at once, the number is 1 by then and the old
    // error is dropped.
    post([=, number = exportNumber_.load()](UxTimelineContext& self) {
        if (self.exportNumber_ != number || self.isCompiling() != compiling) return;
        // Stored before the listener is called, so that getErrorText() already fits the message
        // inside the callback.
        self.errorText_ = reason;
        if (const auto exporter = self.exporterDelegate.lock()) exporter->onExportError(reason);
    });
}

bool UxTimelineContext::isCompiling() const {
    return holder_->nGetState() == duzevuzuve::kStreamingCompiling;
}

int64_t UxTimelineContext::getExportPts() const {
    return holder_->nGetExportPts();
}

void UxTimelineContext::abortExport() {
    if (isCompiling()) {
        holder_->nStop();
        // An export that has ended or failed was already reported; aborting it then only closes
        // it. The flag is left as it is, since the next compile resets it.
        if (!exportOutcomeKnown_) {
            post([](UxTimelineContext& self) {
                if (const auto exporter = self.exporterDelegate.lock()) exporter->onExportAbort();
            });
        }
    }
    GetImageCache().setMaxSize(imageCacheSize);
}

void UxTimelineContext::stop() {
    holder_->nStop();
    GetImageCache().setMaxSize(imageCacheSize);
}

void UxTimelineContext::manualRelease() {
    holder_->nRelease();
}

void UxTimelineContext::setImageCacheSize(int64_t bytes) {
    imageCacheSize = bytes;
    GetImageCache().setMaxSize(bytes);
    av_log(nullptr, AV_LOG_INFO, "ImageCache size =%llu\n",
           static_cast<unsigned long long>(GetImageCache().getSize()));
}

void UxTimelineContext::clearImageCache() {
    GetImageCache().clear();
}

void UxTimelineContext::enableFFSoundChanger(bool enable) {
    duzevuzuve::enableFFSoundChanger(enable);
}

template <class F>
void UxTimelineContext::post(F f) {
    // The task owns a share of the context, which therefore lives until the task has run, even if
    // the app lets go of it. postPosition relies on this for its reference to a member.
    platform::MainQueue::post([self = shared_from_this(), f] { f(*self); });
}

void UxTimelineContext::onUxEvent(const std::string& event, const std::string& value) {
    if (event == "captureFrame") {
        // This thread's framebuffer shows it, now.
        std::shared_ptr<platform::Image> picture;
        // If nothing could be captured, picture stays null and the listener is still called, so
        // each request gets its answer.
        if (auto captured = duzevuzuve::captureFrameToUIImage()) {
            picture = std::make_shared<platform::Image>(std::move(*captured));
            // Some looks leave less alpha than a film has, which lies on black.
            for (size_t i = 3; i < picture->rgba.size(); i += 4) picture->rgba[i] = 255;
        }
        post([=](UxTimelineContext& self) {
            if (const auto editor = self.editorDelegate.lock())
                editor->onCapturedFrame(std::atoi(value.c_str()), picture);
        });
        return;
    }
    postEvent(event, value, value);
}

void UxTimelineContext::onUxError(const std::string& error, const std::string& text) {
    postEvent("error", error, text);
}

void UxTimelineContext::postEvent(const std::string& event, const std::string& value,
                                  const std::string& text) {
    // Read on the reporting thread and not in the task: by the time the queue runs, this export
    // may be over and another one begun.
    const int exportNumber = states_->compiling() ? exportNumber_.load() : 0;
    post([=](UxTimelineContext& self) {
        if (exportNumber != 0) self.onExportEvent(exportNumber, event, value, text);
        // Outside an export everything goes to the editor. During one the editor hears all but the
        // errors, which belong to the exporter.
        if (exportNumber == 0 || event != "error") self.onEditorEvent(event, value, text);
    });
}

void UxTimelineContext::onExportEvent(int exportNumber, const std::string& event,
                                      const std::string& value, const std::string& text) {
    // Drops what comes too late: an event of export 1 when 2 is running, or one that was still
    // queued when abortExport or stop ended the compiling.
    if (exportNumber != exportNumber_ || !isCompiling()) return;
    const auto exporter = exporterDelegate.lock();
    if (event == "error" && !exportOutcomeKnown_) {
        // Set even when no exporter listens, since abortExport and compile go by it. Further
        // errors of the same export are passed over.
        exportOutcomeKnown_ = true;
        errorText_ = text;
        if (!exporter) return;
        if (contains(value, "hwVencodeError")) {
            exporter->onHwVideoEncodeError();
        } else {
            exporter->onExportError(value);
        }
    } else if (event == "notify" && contains(value, "AVMuxerEnd")) {
        av_log(nullptr, AV_LOG_WARNING, "export cost sec : %f\n",
               double(av_gettime_relative() - exportBeginTime_) / 1e6);
        av_log(nullptr, AV_LOG_WARNING, "Timeline ExportTask End\n");
        exportOutcomeKnown_ = true;
        if (exporter) exporter->onExportEnd();
    }
}

void UxTimelineContext::onEditorEvent(const std::string& event, const std::string& value,
                                      const std::string& text) {
    const auto editor = editorDelegate.lock();
    // Without a listener nothing is kept, not even errorText_, unlike in onExportEvent.
    if (!editor) return;
    if (event == "captureColor") {
        editor->onCapturedColor(std::atoi(value.c_str()), getCaptureColor());
    } else if (event == "endTlPlay") {
        // Not when a later seek has replaced what ended.
        if (holder_->endOfPeriod(std::atoi(value.c_str()))) editor->onEndTlPlay();
    } else if (event == "chgTlDur") {
        // Microseconds need 64 bits: an int would overflow after about 2147 seconds, not quite 36
        // minutes.
        editor->onChangeTlDur(std::atoll(value.c_str()));
    } else if (event == "error") {
        errorText_ = text;
        editor->onEditorError(value);
    }
}

void UxTimelineContext::onUxTwoArgEvent(int type, int64_t first, int64_t second) {
    switch (type) {
        case duzevuzuve::kPlayPosition:
            return postPosition(previewPosition_, first, second);
        case duzevuzuve::kExportPosition:
            return postPosition(exportPosition_, first, second);
        case duzevuzuve::kSeekComplete:
            return post([=](UxTimelineContext& self) { self.onSeekComplete(int(first), second); });
    }
}

// Positions come with every frame: one task at a time takes the newest along.
void UxTimelineContext::postPosition(PositionUpdate& update, int64_t position, int64_t duration) {
    std::lock_guard lock(positionMutex_);
    update.position = position;
    update.duration = duration;
    // If a task is still queued, it will find the values just written. Five frames before it runs
    // make one call, with the fifth position.
    if (std::exchange(update.posted, true)) return;
    post([&update](UxTimelineContext& self) {
        PositionUpdate newest;
        {
            // Copying and clearing the flag under one lock loses no position: a later one finds
            // the flag cleared and posts again. The listener is called after the lock is released,
            // so the engine's threads don't wait for it.
            std::lock_guard lock(self.positionMutex_);
            newest = update;
            update.posted = false;
        }
        // Both updates share this code; the address tells which of the two members it is.
        if (&update == &self.previewPosition_) {
            self.deliverPreviewPosition(newest.duration, newest.position);
        } else if (const auto exporter = self.exporterDelegate.lock()) {
            exporter->onUpdateCurExportPosition(newest.duration, newest.position);
        }
    });
}

// Shows the target of a drag at once, though the picture follows later.
void UxTimelineContext::deliverPreviewPosition(int64_t duration, int64_t position) {
    if (const auto editor = editorDelegate.lock())
        editor->onUpdateCurTlPosition(duration, holder_->adjustPlayTime(position));
}

void UxTimelineContext::onSeekComplete(int seekId, int64_t position) {
    av_log(nullptr, AV_LOG_WARNING, "onUxSeekComplete %d, position =%f\n", seekId,
           double(position) / 1e6);
    // The end of one seek may start the wait for another, so the answer is treated as in
    // seekWithForce.
    if (holder_->nSeekWhenLstCompl(seekId) > 0) armSeekTimeOut();
}
