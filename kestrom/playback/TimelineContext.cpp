#include "kestrom/playback/TimelineContext.h"

#include <algorithm>

namespace duzevuzuve {

TimelineContext::TimelineContext(std::shared_ptr<EventReporter> reporter)
    : reporter_(std::move(reporter)),
      timeline_(Timeline::CreateTimeline(reporter_)),
      states_(timeline_->getStreamingStates()),
      videoRenderDriver_(
          VideoRenderDriver::createVideoRenderDriver(timeline_, clock_, reporter_, states_)),
      audioRenderDriver_(
          std::make_shared<AudioRenderDriver>(timeline_, clock_, reporter_, states_)) {}

TimelineContext::~TimelineContext() {
    stop();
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
    setting->normalizeSetting();
    const VideoEncSetting& video = setting->vsetting;
    const PlayPeriod period = clock_->updateLastPlayPeriod(0);
    states_->setStatus(kStreamingCompiling);  // before anything renders: sources ask for it
    timeline_->seek(period, false);
    timeline_->changeWindowSize(video.width, video.height);
    timeline_->changeRenderRate(video.framerate);
    const auto audioStream = audioRenderDriver_->startCompile(setting, period);
    const auto videoStream = videoRenderDriver_->startCompile(setting, period);
    if (setting->exportType == kExportImage) return;  // written by its encoder
    auto muxer = std::make_shared<MuxerDevice>(reporter_, audioStream, videoStream, setting);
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
        const std::shared_ptr<MuxerDevice> muxer = muxerDevice_.get();
        // Asked first, so that it doesn't take the encoders' end for the end of the export.
        if (muxer) muxer->abortMuxing(false);
        audioRenderDriver_->stop();
        videoRenderDriver_->stop();
        if (muxer) muxer->abortMuxing(true);
        muxerDevice_.set(nullptr);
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
    if (report) videoRenderDriver_->addReportPeriod(period);
    audioRenderDriver_->seek(period);
    return period.serial;
}

}  // namespace duzevuzuve
