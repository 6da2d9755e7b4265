/*
 * Runs one preview or one export at a time on a shared timeline. The control thread starts and
 * stops the devices and leaves capture requests behind as numbers. The render thread draws through
 * renderMainTexture(), which then reports progress and serves the open requests. Requests and the
 * captured color cross the threads in an atomic or a Snapshot, while the served numbers belong to
 * the render thread alone.
 */
#include "kestrom/playback/VideoRenderDriver.h"

#include "kestrom/timeline/Timeline.h"

namespace duzevuzuve {

std::shared_ptr<VideoRenderDriver> VideoRenderDriver::createVideoRenderDriver(
    std::shared_ptr<Timeline> timeline, std::shared_ptr<ClockWrapper> clock,
    std::shared_ptr<EventReporter> reporter, std::shared_ptr<StreamingStates> states) {
    std::shared_ptr<VideoRenderDriver> driver(
        new VideoRenderDriver(std::move(timeline), clock, reporter, std::move(states)));
    // Made after the driver and not in its constructor, because the device needs a pointer that
    // shares in the driver's ownership.
    driver->previewDevice_ = std::make_shared<PreviewVideoDevice>(driver, reporter, clock);
    return driver;
}

VideoRenderDriver::VideoRenderDriver(std::shared_ptr<Timeline> timeline,
                                     std::shared_ptr<ClockWrapper> clock,
                                     std::shared_ptr<EventReporter> reporter,
                                     std::shared_ptr<StreamingStates> states)
    : timeline_(std::move(timeline)),
      clock_(std::move(clock)),
      reporter_(std::move(reporter)),
      states_(std::move(states)) {}

VideoRenderDriver::~VideoRenderDriver() {
    connectWindow(nullptr);
}

void VideoRenderDriver::connectWindow(const std::shared_ptr<LiveWindow>& window) {
    if (window)
        window->bindSurface(previewDevice_->surface());
    else
        previewDevice_->surface()->changeBindId(0);
}

void VideoRenderDriver::startPreview() {
    stop();
    previewDevice_->startThread();
}

std::shared_ptr<MuxerStream> VideoRenderDriver::startCompile(
    const std::shared_ptr<ExportOutcome>& outcome, const std::shared_ptr<ExportSetting>& setting,
    const PlayPeriod& period) {
    stop();
    encodeDevice_ = std::make_shared<VideoEncodeDevice>(sharedFrom(this), reporter_, clock_,
                                                        outcome, setting, period);
    encodeDevice_->startThread();
    return encodeDevice_->videoStream();
}

void VideoRenderDriver::stop() {
    // The export's device is given up altogether, while the preview's stays and only its thread
    // ends: its surface is still needed by connectWindow() and by the next startPreview().
    encodeDevice_ = nullptr;
    previewDevice_->releaseHandleThread();
}

int VideoRenderDriver::captureFrame() {
    const int id = timeline_->nextCaptureId();
    // Only the newest number is served: if 5 and 6 are asked for before the next frame, 6 gets its
    // event and 5 gets none.
    captureFrameRequested_ = id;
    return id;
}

int VideoRenderDriver::captureColor(float x, float y) {
    int id = 0;
    captureColorRequested_.update([&](ColorRequest& request) {
        id = request.id + 1;
        request = {id, x, y};
    });
    return id;
}

VideoCommRenderEnv VideoRenderDriver::renderEnv(Graphic* graphic, const PlayPoint& point) const {
    return {point, states_.get(), reporter_.get(), graphic, timeline_};
}

MediaRenderState VideoRenderDriver::renderMainTexture(Graphic* graphic, const PlayPoint& point,
                                                      int64_t pts) {
    VideoCommRenderEnv env = renderEnv(graphic, point);
    const MediaRenderState state = timeline_->renderImage(env);
    reportProgress(pts);
    // A frame that isn't available leaves the requests open for a later one.
    if (availMediaRenderStatus(state.status)) serveCaptures(graphic);
    return state;
}

bool VideoRenderDriver::needRenderWhenPause(Graphic* graphic, const PlayPoint& point, int64_t pts) {
    reportProgress(pts);
    // An open capture forces a render even if the picture stands still, since captures are served
    // only after one.
    if (captureFrameRequested_ != captureFrameDone_ ||
        captureColorRequested_.get().id != captureColorDone_)
        return true;
    VideoCommRenderEnv env = renderEnv(graphic, point);
    return timeline_->needRenderWhenPause(env);
}

void VideoRenderDriver::serveCaptures(Graphic* graphic) {
    KGLRenderTarget* target = graphic->getCurrentTarget();
    // Read once, so that a request arriving meanwhile differs from the number marked as done here
    // and stays open.
    if (const int id = captureFrameRequested_; id != captureFrameDone_) {
        captureFrameDone_ = id;
        graphic->getKGLGraphic()->captureFrame(target, reporter_.get(), id);
    }
    if (const ColorRequest request = captureColorRequested_.get();
        request.id != captureColorDone_) {
        captureColorDone_ = request.id;
        // Stored before the event goes out, so that whoever hears the event finds this answer.
        capturedColor_.set(graphic->getKGLGraphic()->captureColor(target, request.x, request.y));
        reporter_->reportEvent("captureColor", std::to_string(request.id));
    }
}

void VideoRenderDriver::reportProgress(int64_t pts) {
    const int64_t duration = timeline_->getDuration();
    // The last frame may lie exactly at the end: with a duration of 5000000, a pts of 5000000 is
    // reported and 5000001 is not.
    if (pts == lastReportedPts_ || pts > duration) return;
    lastReportedPts_ = pts;
    if (states_->compiling())
        reporter_->reportExportPosition(pts, duration);
    else if (states_->playing())
        reporter_->reportPlayPosition(pts, duration);
}

}  // namespace duzevuzuve
