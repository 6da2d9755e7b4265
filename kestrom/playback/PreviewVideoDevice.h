#pragma once

#include <atomic>

#include "kestrom/core/Snapshot.h"
#include "kestrom/core/StreamingStates.h"
#include "kestrom/playback/RateCalculator.h"
#include "kestrom/playback/SurfaceViewportCalculator.h"
#include "kestrom/playback/VideoRenderDevice.h"

namespace duzevuzuve {

class RoundRectBorderPainter;

// How the preview looks around the picture, and whether it draws at all.
struct PreviewSettings {
    KGL::Color<float, 4> backgroundColor{0, 0, 0, 1};
    KGL::Color<float, 4> borderColor{0, 0, 0, 1};
    float borderCornerRadius = 0.25F;
    bool drawBorder = false;
    bool pauseDraw = false;      // render nothing
    bool offScreenDraw = false;  // render, but leave the window alone
};

// Shows the timeline in a live window at the time that the clock says. While paused it draws only
// when something changed.
class PreviewVideoDevice : public VideoRenderDevice {
public:
    PreviewVideoDevice(std::weak_ptr<VideoRenderDriver> driver,
                       std::shared_ptr<EventReporter> reporter,
                       std::shared_ptr<ClockWrapper> clock);
    ~PreviewVideoDevice() override;

    // Any thread; taken over at the next cycle.
    template <class Change>
    void changeSettings(Change change) {
        settings_.update(change);
        settingsChanged_ = true;
    }
    // Reports once when a frame of this seek has been shown.
    void addReportPeriod(const PlayPeriod& period) { reportPeriod_.set(period); }

private:
    CheckStatus onCheckDevice(VideoRenderDriver& driver) override;
    int64_t onUpdateRenderPoint(PlayPoint& point) override;
    void onOutputDevice(VideoRenderDriver& driver, const MediaRenderState& state) override;
    void onEndDevice(VideoRenderDriver& driver) override;
    void destroyCustomGraphicRes() override { borderPainter_ = nullptr; }

    void applySurfaceChanges(VideoRenderDriver& driver);
    bool shouldRender(VideoRenderDriver& driver, bool paused);
    bool seekIsOpen() const;
    bool updateHurry(StreamingStates& states);
    void showPicture(bool isNew);
    bool showsPlayPoint(MediaRenderStatus status) const;
    void reportSeek();
    void drawToSurface(KGLRenderTarget& source, const PreviewSettings& settings);

    Snapshot<PreviewSettings> settings_;
    std::atomic<bool> settingsChanged_ = false;  // since something was drawn with them
    Snapshot<PlayPeriod> reportPeriod_;
    PlayPeriod lastReportedPeriod_;

    SurfaceViewportCalculator viewportCalc_;
    std::shared_ptr<RoundRectBorderPainter> borderPainter_;
    RateCalculator rateCalc_;
    MediaRenderState lastRenderState_{MediaRenderStatus::kFailed, false};
    CheckStatus lastCheckStatus_ = CheckStatus::exit;
    bool forceRender_ = false;
    bool windowChanged_ = false;  // since something was drawn into it
    int64_t lastOpenSeek_ = 0;    // monotonic, us: when a seek still waited for its picture
    bool wasPaused_ = false;
};

}  // namespace duzevuzuve
