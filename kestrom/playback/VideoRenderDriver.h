#pragma once

#include <atomic>

#include "kestrom/core/ExportSetting.h"
#include "kestrom/core/Snapshot.h"
#include "kestrom/core/StreamingStates.h"
#include "kestrom/core/multi_inherit_enable_shared_from_this.h"
#include "kestrom/effects/VideoRenderInfo.h"
#include "kestrom/graphics/LiveWindow.h"
#include "kestrom/playback/PreviewVideoDevice.h"
#include "kestrom/playback/VideoEncodeDevice.h"

namespace duzevuzuve {

class Timeline;

// The video half of a timeline context: it runs either the preview or an export, and is the way of
// their render threads into the timeline.
class VideoRenderDriver : public virtual multi_inherit_enable_shared_from_this {
public:
    static std::shared_ptr<VideoRenderDriver> createVideoRenderDriver(
        std::shared_ptr<Timeline> timeline, std::shared_ptr<ClockWrapper> clock,
        std::shared_ptr<EventReporter> reporter, std::shared_ptr<StreamingStates> states);
    ~VideoRenderDriver() override;

    // Control thread, one call at a time. Every start first waits for what runs to end.
    void connectWindow(const std::shared_ptr<LiveWindow>& window);  // null disconnects
    void startPreview();
    // The returned stream carries the encoded frames.
    std::shared_ptr<MuxerStream> startCompile(const std::shared_ptr<ExportOutcome>& outcome,
                                              const std::shared_ptr<ExportSetting>& setting,
                                              const PlayPeriod& period);
    void stop();
    // Announces when a frame of this seek has been shown.
    void addReportPeriod(const PlayPeriod& period) { previewDevice_->addReportPeriod(period); }
    PreviewVideoDevice& previewDevice() const { return *previewDevice_; }

    // Each returns the number that its event will carry: ("captureFrame", n) while the frame's
    // target is bound, ("captureColor", n) when getCapturedColor() has the answer.
    int captureFrame();
    int captureColor(float x, float y);  // 0 to 1
    KGL::Color<float, 4> getCapturedColor() const { return capturedColor_.get(); }

    // Render thread.
    MediaRenderState renderMainTexture(Graphic* graphic, const PlayPoint& point, int64_t pts);
    bool needRenderWhenPause(Graphic* graphic, const PlayPoint& point, int64_t pts);
    Timeline& timeline() const { return *timeline_; }

private:
    struct ColorRequest {
        int id = 0;
        float x = 0;
        float y = 0;
    };

    VideoRenderDriver(std::shared_ptr<Timeline> timeline, std::shared_ptr<ClockWrapper> clock,
                      std::shared_ptr<EventReporter> reporter,
                      std::shared_ptr<StreamingStates> states);

    VideoCommRenderEnv renderEnv(Graphic* graphic, const PlayPoint& point) const;
    void reportProgress(int64_t pts);
    void serveCaptures(Graphic* graphic);

    std::shared_ptr<Timeline> timeline_;
    std::shared_ptr<ClockWrapper> clock_;
    std::shared_ptr<EventReporter> reporter_;
    std::shared_ptr<StreamingStates> states_;
    std::shared_ptr<PreviewVideoDevice> previewDevice_;
    std::shared_ptr<VideoEncodeDevice> encodeDevice_;  // of the running export

    // A request is open while the number that was asked for differs from the one served.
    std::atomic<int> captureFrameRequested_{0};
    Snapshot<ColorRequest> captureColorRequested_;
    Snapshot<KGL::Color<float, 4>> capturedColor_;
    // Render thread only.
    int captureFrameDone_ = 0;
    int captureColorDone_ = 0;
    int64_t lastReportedPts_ = INT64_MIN;
};

}  // namespace duzevuzuve
