/*
 * Runs the render loop that devices share, from the first check to the release of the graphics.
 * Each round asks onCheckDevice() whether to draw, wait or exit, lets the driver draw the frame
 * for the time from onUpdateRenderPoint(), and hands the result to onOutputDevice(). Derived
 * classes supply these hooks and call installGraphics() themselves, on this thread.
 */
#include "kestrom/playback/VideoRenderDevice.h"

#include "kestrom/playback/VideoRenderDriver.h"
#include "kestrom/timeline/Timeline.h"

namespace duzevuzuve {

VideoRenderDevice::VideoRenderDevice(const char* threadName,
                                     std::weak_ptr<VideoRenderDriver> driver,
                                     std::shared_ptr<EventReporter> reporter,
                                     std::shared_ptr<ClockWrapper> clock)
    : reporter_(std::move(reporter)),
      clock_(std::move(clock)),
      surface_(std::make_shared<CustomSurface>()),
      driver_(std::move(driver)) {
    threadName_ = threadName;
    // A plain pointer to this object, which stopRendering() takes back before the object goes.
    surface_->setRenderThread(this);
}

// Derived destructors call this while their hooks still exist. The surface lets go of the thread
// first, so that it no longer refers to one that is ending.
void VideoRenderDevice::stopRendering() {
    surface_->setRenderThread(nullptr);
    releaseHandleThread();
}

void VideoRenderDevice::threadLoopInternal() {
    setThreadPriority(kThreadPriorityMax);
    videoRenderRunnerAdded();
    // Locked once for the whole loop, so the driver outlives every use below, cleanup included. If
    // it is already gone, nothing is drawn and there is nothing to clean up.
    if (const std::shared_ptr<VideoRenderDriver> driver = driver_.lock()) {
        while (!isQuit()) {
            ++loopCount_;
            fpsController_.updateRenderTime();
            const CheckStatus status = onCheckDevice(*driver);
            if (status == CheckStatus::exit) break;
            if (status == CheckStatus::render) {
                const int64_t pts = onUpdateRenderPoint(renderPoint_);
                const MediaRenderState state =
                    driver->renderMainTexture(graphic_.get(), renderPoint_, pts);
                onOutputDevice(*driver, state);
            }
            // Paces every round, including those that only wait; without it, a device with nothing
            // to draw would spin.
            const int64_t untilNext = fpsController_.checkNextRenderTime();
            if (untilNext > 0) waitUs(untilNext);
        }
        // Reached after a quit and after an exit status alike. It runs on this thread because the
        // OpenGL resources were created here, and before onEndDevice(), which therefore finds no
        // graphics.
        destroyGraphics(*driver);
        onEndDevice(*driver);
    }
    videoRenderRunnerRemoved();
}

bool VideoRenderDevice::installGraphics() {
    graphic_ = std::make_shared<Graphic>();
    if (graphic_->attachSurface(surface_)) {
        // The surface takes over the size that the graphics really got, which may differ from the
        // one asked for.
        surface_->setContentSize(graphic_->getSurfaceSize());
        return true;
    }
    // A half-built graphic is taken down at once, and the null pointer tells destroyGraphics()
    // later that only custom resources are left to free.
    graphic_->destroyGraphicResource();
    graphic_ = nullptr;
    av_log(nullptr, AV_LOG_ERROR, "installGraphics failed\n");
    reportGlobalEvent("installGraphics", std::to_string(videoRenderRunnderGet()));
    return false;
}

void VideoRenderDevice::destroyGraphics(VideoRenderDriver& driver) {
    destroyCustomGraphicRes();
    if (!graphic_) return;
    // The timeline gives up its GPU resources while the graphic they belong to still exists.
    driver.timeline().delGpuResource(graphic_.get());
    graphic_->destroyGraphicResource();
    driver.timeline().stopVideoRender();
    graphic_ = nullptr;
}

void VideoRenderDevice::changeGraphicSurfaceSize() {
    if (!graphic_) return;
    // The wanted size goes in and the size that results is written back, as in installGraphics().
    graphic_->setSurfaceSize(surface_->GetContentSize());
    surface_->setContentSize(graphic_->getSurfaceSize());
}

}  // namespace duzevuzuve
