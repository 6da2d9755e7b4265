#pragma once

#include "kestrom/playback/VideoEncodeConsumer.h"
#include "kestrom/playback/VideoRenderDevice.h"

namespace duzevuzuve {

// Renders an export: every frame of the output rate, each as soon as the encoder has room. The
// thread ends with the export.
class VideoEncodeDevice : public VideoRenderDevice {
public:
    VideoEncodeDevice(std::weak_ptr<VideoRenderDriver> driver,
                      std::shared_ptr<EventReporter> reporter, std::shared_ptr<ClockWrapper> clock,
                      std::shared_ptr<ExportOutcome> outcome,
                      std::shared_ptr<ExportSetting> setting, const PlayPeriod& period);
    ~VideoEncodeDevice() override;

    const std::shared_ptr<MuxerStream>& videoStream() const { return videoStream_; }

private:
    CheckStatus onCheckDevice(VideoRenderDriver& driver) override;
    int64_t onUpdateRenderPoint(PlayPoint& point) override { return point.getPtsUs(); }
    void onOutputDevice(VideoRenderDriver& driver, const MediaRenderState& state) override;
    void onEndDevice(VideoRenderDriver& driver) override;

    bool startConsumer();

    std::shared_ptr<ExportOutcome> outcome_;
    std::shared_ptr<ExportSetting> setting_;
    PlayPeriod period_;
    std::shared_ptr<MuxerStream> videoStream_ = std::make_shared<MuxerStream>();
    std::unique_ptr<VideoEncodeConsumer> consumer_;
    CheckStatus checkResult_ = CheckStatus::render;
    int64_t frameCount_ = 0;
    int64_t renderFailCount_ = 0;
    int failuresInARow_ = 0;  // without those that only had to wait for a decoder
};

}  // namespace duzevuzuve
