#include "kestrom/playback/TimelineContext.h"

#include <algorithm>
#include <set>

#include "kestrom/playback/ExportCheck.h"
#include "platform/MainQueue.h"

namespace duzevuzuve {

namespace {

// All that exist.
struct LivingContexts {
    std::mutex mutex;
    std::set<TimelineContext*> all;
};

LivingContexts& livingContexts() {
    static auto* const living = new LivingContexts;
    return *living;
}

// A process may end while contexts still draw and encode: the app calls exit(), or keeps them in
// globals, or its last handle went while an engine thread held the context, too. Their threads
// would then use what libraries have already taken down. So an object of the main thread stops
// them: exit() destroys those before anything else.
struct StopAtExit {
    ~StopAtExit() {
        if (!platform::MainQueue::isMainThread()) return;
        LivingContexts& living = livingContexts();
        std::lock_guard lock(living.mutex);
        for (TimelineContext* context : living.all) context->stop();
    }
};

}  // namespace

TimelineContext::TimelineContext(std::shared_ptr<EventReporter> reporter)
    : reporter_(std::move(reporter)),
      timeline_(Timeline::CreateTimeline(reporter_)),
      states_(timeline_->getStreamingStates()),
      videoRenderDriver_(
          VideoRenderDriver::createVideoRenderDriver(timeline_, clock_, reporter_, states_)),
      audioRenderDriver_(
          std::make_shared<AudioRenderDriver>(timeline_, clock_, reporter_, states_)) {
    thread_local StopAtExit stopAtExit;
    LivingContexts& living = livingContexts();
    std::lock_guard lock(living.mutex);
    living.all.insert(this);
}

TimelineContext::~TimelineContext() {
    stop();
    LivingContexts& living = livingContexts();
    std::lock_guard lock(living.mutex);
    living.all.erase(this);
}

void TimelineContext::connectWindow(const std::shared_ptr<LiveWindow>& window) {
    std::lock_guard lock(controlMutex_);
    videoRenderDriver_->connectWindow(window);
}

void TimelineContext::play() {
    std::lock_guard lock(controlMutex_);
    if (states_->compiling()) return;
    switch2PreviewModeLocked(true);
    audioRenderDriver_->play();
    states_->setPlaying(true);
}

void TimelineContext::pause() {
    std::lock_guard lock(controlMutex_);
    if (!states_->preview()) return;
    audioRenderDriver_->pause();
    states_->setPlaying(false);
}

int32_t TimelineContext::seek(int64_t us) {
    std::lock_guard lock(controlMutex_);
    return seekLocked(us, true);
}

void TimelineContext::flushAudioDevice() {
    std::lock_guard lock(controlMutex_);
    if (states_->preview()) audioRenderDriver_->flushPlayDevice();
}

void TimelineContext::compile(const std::shared_ptr<ExportSetting>& setting) {
    std::lock_guard lock(controlMutex_);
    stopLocked();
    VideoEncSetting& video = setting->vsetting;
    const KGL::Extent2D size = timeline_->chooseExportSize(
        {uint32_t(std::max(video.width, 0)), uint32_t(std::max(video.height, 0))});
    video.width = int(size.width);
    video.height = int(size.height);
    setting->normalizeSetting();
    states_->setStatus(kStreamingCompiling);  // before anything renders: sources ask for it
    outcome_ = std::make_shared<ExportOutcome>(reporter_);
    if (const auto obstacle = findExportObstacle(*setting, *timeline_)) {
        outcome_->fail(*obstacle);
        return;
    }
    states_->mediaErrors().setExport(outcome_);
    const PlayPeriod period = clock_->updateLastPlayPeriod(0);
    timeline_->changeWindowSize(video.width, video.height);
    timeline_->seek(period, true);  // the first frame prepares what it needs, for that size
    const auto audioStream = audioRenderDriver_->startCompile(outcome_, setting, period);
    const auto videoStream = videoRenderDriver_->startCompile(outcome_, setting, period);
    if (!setting->kind().hasMuxer) return;  // written by its encoder
    auto muxer = std::make_shared<MuxerDevice>(outcome_, audioStream, videoStream, setting);
    muxer->startMuxing(period);
    muxerDevice_.set(muxer);
}

void TimelineContext::stop() {
    std::lock_guard lock(controlMutex_);
    stopLocked();
}

int64_t TimelineContext::getMuxingPts() const {
    const std::shared_ptr<MuxerDevice> muxer = muxerDevice_.get();
    return muxer ? muxer->getMuxingPts() : 0;
}

void TimelineContext::switch2PreviewModeLocked(bool seekToStart) {
    if (states_->preview()) return;
    stopLocked();
    states_->setStatus(kStreamingPreview);
    audioRenderDriver_->startPreview();
    videoRenderDriver_->startPreview();
    if (seekToStart) seekLocked(0, false);
}

void TimelineContext::stopLocked() {
    if (states_->getStatus() != kStreamingStopped) {
        // First, or the muxer would take the encoders' end for the end of the export.
        if (outcome_) outcome_->abort();
        audioRenderDriver_->stop();
        videoRenderDriver_->stop();
        if (const auto muxer = muxerDevice_.get()) muxer->releaseHandleThread();
        muxerDevice_.set(nullptr);
        states_->mediaErrors().setExport(nullptr);
        outcome_ = nullptr;
        timeline_->stopAllDec();
    }
    states_->setStatus(kStreamingStopped);
}

int32_t TimelineContext::seekLocked(int64_t us, bool report) {
    if (states_->compiling()) return 0;
    switch2PreviewModeLocked(false);
    us = std::max<int64_t>(std::min(us, timeline_->getDuration()), 0);
    const PlayPeriod period = clock_->updateLastPlayPeriod(us);
    timeline_->seek(period, true);
    // A seek that nobody waits for takes the place of one that somebody did.
    videoRenderDriver_->addReportPeriod(report ? period : PlayPeriod());
    audioRenderDriver_->seek(period);
    return period.serial;
}

}  // namespace duzevuzuve
