/*
 * Drives an export on the render thread: each round checks the outcome, draws the frame at
 * renderPoint_ and passes it to a consumer, which encodes it. The first round opens the consumer
 * and the graphics. The render point moves on only after a frame was taken, so one that wasn't
 * ready is drawn again. After the last frame the thread idles until the outcome is known, then
 * cleans up.
 */
#include "kestrom/playback/VideoEncodeDevice.h"

#include "kestrom/playback/VideoRenderDriver.h"
#include "kestrom/timeline/Timeline.h"

namespace duzevuzuve {
namespace {

constexpr int kMostFps = 1000;  // an upper bound: the encoder sets the pace

}  // namespace

VideoEncodeDevice::VideoEncodeDevice(std::weak_ptr<VideoRenderDriver> driver,
                                     std::shared_ptr<EventReporter> reporter,
                                     std::shared_ptr<ClockWrapper> clock,
                                     std::shared_ptr<ExportOutcome> outcome,
                                     std::shared_ptr<ExportSetting> setting,
                                     const PlayPeriod& period)
    : VideoRenderDevice("vEncDev", std::move(driver), std::move(reporter), std::move(clock)),
      outcome_(std::move(outcome)),
      setting_(std::move(setting)),
      period_(period) {
    fpsController_.setOutputFPS(kMostFps);
}

VideoEncodeDevice::~VideoEncodeDevice() {
    // Has to happen here and not in the base class: the thread calls hooks of this class and uses
    // its members, which are gone once this destructor is done.
    stopRendering();
}

CheckStatus VideoEncodeDevice::onCheckDevice(VideoRenderDriver& driver) {
    // Comes first, so that a failure from any side, an abort or the finished export ends the loop
    // in the next round.
    if (outcome_->isKnown()) return CheckStatus::exit;
    // An existing consumer also marks the setup as done, so what follows runs once.
    if (consumer_) return checkResult_;
    if (!startConsumer()) {
        outcome_->fail({"startEncoding", "there is no encoder for these settings"});
        return CheckStatus::exit;
    }
    const VideoEncSetting& video = setting_->vsetting;
    // Set before the graphics are installed, because they attach to this surface.
    surface_->setContentSize({uint32_t(video.width), uint32_t(video.height)});
    if (!installGraphics()) {
        outcome_->fail({"installGraphicsError", "nothing can be drawn: OpenGL doesn't start"});
        return CheckStatus::exit;
    }
    renderPoint_.startNewPlayPoint(period_);
    return checkResult_;
}

bool VideoEncodeDevice::startConsumer() {
    if (setting_->vsetting.hwencoder) {
        consumer_ = createEncodeComsumer(outcome_, setting_, videoStream_, true);
        // A hardware encoder that can't be created or started isn't an error yet: the assignment
        // below replaces it, and only a failure of the second consumer fails the export.
        if (consumer_ && consumer_->startEncoding()) return true;
        av_log(nullptr, AV_LOG_ERROR, "hw video encoder %s failed,fallback to sw video encoder\n",
               "startEncoding");
    }
    consumer_ = createEncodeComsumer(outcome_, setting_, videoStream_, false);
    return consumer_ && consumer_->startEncoding();
}

void VideoEncodeDevice::onOutputDevice(VideoRenderDriver& driver, const MediaRenderState& state) {
    if (!availMediaRenderStatus(state.status)) {  // the same frame again, a little later
        ++renderFailCount_;
        // Any other reason for a missing frame sets the count back to 0, so a slow decoder never
        // fails the export, however long it takes.
        failuresInARow_ = state.status == MediaRenderStatus::kFailed ? failuresInARow_ + 1 : 0;
        if (failuresInARow_ > kMostFps)  // for about a second
            outcome_->fail({"renderImageFailed", "a frame of the film can't be drawn"});
        wait(1);
        return;
    }
    failuresInARow_ = 0;
    // The frame at the end of the timeline only says that it is over.
    const bool eof = state.status == MediaRenderStatus::kEndOfStream;
    const bool goOn = consumer_->encodeGpuTexture(*this, *graphic_, renderPoint_, eof);
    if (eof || !goOn) {
        // Stops the drawing but not the thread, which keeps checking until the outcome is known.
        checkResult_ = CheckStatus::wait;
    } else {
        ++frameCount_;
        // Computed from the count, so rounding errors don't add up: at 30 frames per second, frame
        // 3 lies at 3 * 1000000 / 30 = 100000 us, while three steps of 33333 would give 99999.
        renderPoint_.offset = frameCount_ * 1000000 / setting_->vsetting.framerate;
    }
    graphic_->switchTarget();
}

void VideoEncodeDevice::onEndDevice(VideoRenderDriver& driver) {
    // Destroyed on the render thread, which also made all calls to it. The destructor of
    // VTBEncodeConsumer, for one, ends the encoding.
    consumer_ = nullptr;
    av_log(nullptr, AV_LOG_INFO, "VideoEncodeDevice %s, renderFailCount_=%lld, frameCount=%lld\n",
           isQuit() ? "abort" : "end", (long long)renderFailCount_, (long long)frameCount_);
}

}  // namespace duzevuzuve
