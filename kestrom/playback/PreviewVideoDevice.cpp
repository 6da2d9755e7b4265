/*
 * Shows the timeline's picture for the clock's time in the window. onCheckDevice takes over window
 * changes and decides whether to draw, onUpdateRenderPoint supplies the time, and onOutputDevice
 * puts the new or the previous picture in the window and reports a seek that has been reached. The
 * result is kept in lastRenderState_ and steers the next check: a picture that wasn't available is
 * tried again even while paused. Settings and seeks come in through snapshots.
 */
#include "kestrom/playback/PreviewVideoDevice.h"

#include "kestrom/core/EngineSettings.h"
#include "kestrom/core/SizeUtils.h"
#include "kestrom/playback/RoundRectBorderPainter.h"
#include "kestrom/playback/VideoRenderDriver.h"
#include "kestrom/timeline/Timeline.h"

extern "C" {
#include <libavutil/time.h>
}

namespace duzevuzuve {
namespace {

const char* checkStatusToString(CheckStatus status) {
    switch (status) {
        case CheckStatus::render:
            return "render";
        case CheckStatus::wait:
            return "wait";
        case CheckStatus::exit:
            return "exit";
    }
    return "unkown";
}

}  // namespace

PreviewVideoDevice::PreviewVideoDevice(std::weak_ptr<VideoRenderDriver> driver,
                                       std::shared_ptr<EventReporter> reporter,
                                       std::shared_ptr<ClockWrapper> clock)
    : VideoRenderDevice("previewer", std::move(driver), std::move(reporter), std::move(clock)) {}

PreviewVideoDevice::~PreviewVideoDevice() {
    // Rendering calls the hooks of this class, so it has to stop before this part of the object is
    // gone.
    stopRendering();
}

CheckStatus PreviewVideoDevice::onCheckDevice(VideoRenderDriver& driver) {
    // Comes first because it can replace the graphics and set forceRender_, both of which
    // shouldRender looks at.
    applySurfaceChanges(driver);
    // At the end of the film the clock stands still, though it isn't paused.
    const bool paused = clock_->getStatus() != kAudioPlaying ||
                        lastRenderState_.status == MediaRenderStatus::kEndOfStream;
    const CheckStatus status =
        shouldRender(driver, paused) ? CheckStatus::render : CheckStatus::wait;
    if (status != lastCheckStatus_) {
        av_log(nullptr, AV_LOG_INFO, "switch renderstatus: %s->%s\n",
               checkStatusToString(lastCheckStatus_), checkStatusToString(status));
        lastCheckStatus_ = status;
    }
    // Stored after shouldRender has compared it: the first paused cycle is still drawn, so the
    // window ends on the picture at which the clock stopped.
    wasPaused_ = paused;
    if (const int fps = getPreviewFps(); fps != fpsController_.outputFPS())
        fpsController_.setOutputFPS(fps);
    return status;
}

void PreviewVideoDevice::applySurfaceChanges(VideoRenderDriver& driver) {
    const CustomSurface::Change change = surface_->applyChangeEvent([&] {
        destroyGraphics(driver);
        av_log(nullptr, AV_LOG_INFO, "PreviewVideoDevice::destroyOldSurface\n");
    });
    if (change.window && surface_->hasWindow() && installGraphics())
        av_log(nullptr, AV_LOG_INFO, "PreviewVideoDevice::installNewSurface\n");
    if (change.any) changeGraphicSurfaceSize();

    // The limit can change while the window stays the same, so it is compared on its own.
    const KGL::Extent2D maxSize = getMaxPreviewSize();
    if (!change.any && maxSize == viewportCalc_.maxSize()) return;
    const KGL::Extent2D size = surface_->GetContentSize();
    if (size.width > 0 && size.height > 0) {
        viewportCalc_.setMaxSize(maxSize);
        viewportCalc_.setRealSurfaceSize(size);
        // The timeline works at the limited size; the viewport fits its picture into the real
        // window when it is shown.
        const KGL::Extent2D canvas = viewportCalc_.limitedSize();
        driver.timeline().changeWindowSize(int(canvas.width), int(canvas.height));
    }
    av_log(nullptr, AV_LOG_INFO, "PreviewVideoDevice previewSize changed\n");
    forceRender_ = windowChanged_ = true;
}

bool PreviewVideoDevice::shouldRender(VideoRenderDriver& driver, bool paused) {
    const KGL::Extent2D size = surface_->GetContentSize();
    const bool draws = size.width > 0 && size.height > 0 && graphic_ && !settings_.get().pauseDraw;
    // Told before the early return, so the timeline also learns that nothing is going to be drawn.
    driver.timeline().getStreamingStates()->setDrawsPictures(draws);
    if (!draws) return false;
    // Reached only when drawing is possible, so a change made meanwhile stays marked until then.
    // The exchange reads and clears in one step: a change that arrives just after it counts for
    // the next cycle.
    forceRender_ |= settingsChanged_.exchange(false);
    // updateHurry stands first because it has to run on each of these checks; behind another
    // condition it would be skipped whenever that one is true.
    if (updateHurry(*driver.timeline().getStreamingStates()) || !paused || !wasPaused_ ||
        seekIsOpen() || forceRender_ || !availMediaRenderStatus(lastRenderState_.status)) {
        forceRender_ = false;
        return true;
    }
    // Paused, and nothing above asks for a picture: the driver decides, from the point the clock
    // gives now.
    const int64_t pts = onUpdateRenderPoint(renderPoint_);
    return driver.needRenderWhenPause(graphic_.get(), renderPoint_, pts);
}

bool PreviewVideoDevice::seekIsOpen() const {
    const PlayPeriod period = reportPeriod_.get();
    // A seek is open until reportSeek has recorded its period. A period that isn't later than the
    // last reported one doesn't count.
    return period.valid() && lastReportedPeriod_.LessThan(period);
}

// The finger may still move when one of its pictures is shown. True when it has come to rest: what
// lies ahead of the play point is prepared from then on.
bool PreviewVideoDevice::updateHurry(StreamingStates& states) {
    constexpr int64_t kFingerRests = 100000;
    const int64_t now = av_gettime_relative();
    // Renewed while a seek is open, so the rest is counted from the last check that saw one: seen
    // at 5000000, the hurry ends with the first check from 5100000 on.
    if (seekIsOpen()) lastOpenSeek_ = now;
    const bool hurries = now - lastOpenSeek_ < kFingerRests;
    // Has to be read before setHurries overwrites the old state; that makes it true only in the
    // check that ends the hurry.
    const bool over = states.hurries() && !hurries;
    states.setHurries(hurries);
    return over;
}

int64_t PreviewVideoDevice::onUpdateRenderPoint(PlayPoint& point) {
    const int64_t pts = clock_->getRealOutPointAndPtsUsConsiderLastPeriod(point);
    // reportSeek compares the point's period with the requested one, so the seek has to be brought
    // into the point here.
    point.startNewPlayPoint(reportPeriod_.get());
    return pts;
}

void PreviewVideoDevice::onOutputDevice(VideoRenderDriver& driver, const MediaRenderState& state) {
    lastRenderState_ = state;
    // What can't be drawn now leaves the last good frame in the window.
    const bool ready = showsPlayPoint(state.status);
    // With a seek open, a picture that isn't ready is held back and the window stays as it is,
    // unless the window changed and has nothing to keep.
    if (ready || !seekIsOpen() || windowChanged_) showPicture(state.rendered);
    if (ready) reportSeek();

    rateCalc_.notifyRender(clock_->getStatus() == kAudioPlaying, av_gettime_relative());
    driver.timeline().setCurFPS(rateCalc_.realFps());
    driver.timeline().changeRenderRate(rateCalc_.validFps());
}

void PreviewVideoDevice::showPicture(bool isNew) {
    windowChanged_ = false;
    // A cycle that rendered nothing draws the previous target again, for instance into a new
    // window. There may be none yet, hence the test below.
    KGLRenderTarget* source = isNew ? graphic_->getCurrentTarget() : graphic_->getPrevTarget();
    const PreviewSettings settings = settings_.get();
    if (source && !settings.offScreenDraw) drawToSurface(*source, settings);
    // Switched even when the window is left alone, so the picture just rendered becomes the
    // previous one.
    if (isNew) graphic_->switchTarget();
}

// Where drawing is slow, a playing film has no picture that isn't late, and shows those.
bool PreviewVideoDevice::showsPlayPoint(MediaRenderStatus status) const {
    return availMediaRenderStatus(status) ||
           (status == MediaRenderStatus::kNotReady && clock_->getStatus() == kAudioPlaying);
}

void PreviewVideoDevice::reportSeek() {
    const PlayPeriod period = reportPeriod_.get();
    // A frame of an older period doesn't answer this seek, and one already reported isn't reported
    // again.
    if (!period.equal(renderPoint_.period) || !lastReportedPeriod_.LessThan(period)) return;
    lastReportedPeriod_ = period;
    reporter_->reportSeekComplete(period.serial, period.start);
}

void PreviewVideoDevice::drawToSurface(KGLRenderTarget& source, const PreviewSettings& settings) {
    KGLTexture* picture = source.colorTexture.get();
    // The null target stands for the window. All of it is cleared, as the viewport may leave
    // margins around the picture.
    graphic_->getKGLGraphic()->clearRenderTargetColor(nullptr, settings.backgroundColor);
    viewportCalc_.setContentSize(picture->size);
    const KGL::Viewport& viewport = viewportCalc_.viewport();

    graphic_->drawUnchanged(picture, nullptr, &viewport);
    if (settings.drawBorder) {
        // Made at first use, and again after destroyCustomGraphicRes has dropped it along with the
        // other graphics.
        if (!borderPainter_) borderPainter_ = std::make_shared<RoundRectBorderPainter>();
        const auto& [r, g, b, a] = settings.borderColor;
        borderPainter_->cornerRadius.value = settings.borderCornerRadius;
        // In units of half the viewport's height, to either side of the edge: at a height of 1000
        // pixels, 2.5 pixels each way.
        borderPainter_->feathering.value = 0.005F;
        borderPainter_->aspect.value = getSizeRatio(picture->size, 0);
        borderPainter_->bgColor.value = {r, g, b, a};
        borderPainter_->draw(graphic_->getStandardVertexBuffer(), picture, nullptr, &viewport, 0);
    }
    graphic_->present();
}

void PreviewVideoDevice::onEndDevice(VideoRenderDriver& driver) {
    surface_->resetUsingSurface();
}

}  // namespace duzevuzuve
