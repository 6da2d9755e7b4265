#pragma once

#include <optional>

#include "kestrom/playback/AudioOutputDevice.h"
#include "kestrom/playback/AudioRenderDevice.h"

namespace duzevuzuve {

// Plays the preview's sound. What it writes drives the clock that pictures follow.
class AudioPlayDevice : public AudioRenderDevice {
public:
    AudioPlayDevice(std::weak_ptr<AudioRenderDriver> driver,
                    std::shared_ptr<EventReporter> reporter, std::shared_ptr<ClockWrapper> clock,
                    std::shared_ptr<StreamingStates> states);
    ~AudioPlayDevice() override { releaseHandleThread(); }

    // Control thread.
    void seek(const PlayPeriod& period) { post({AVMessage::kSeek, period}); }
    void flushDevice() { post({AVMessage::kFlush}); }

private:
    Check checkPhyDevice() override;
    bool onOperatePhyDevice(AudioDeviceOperator op) override;
    void onOutputPhyDevice(const PlayPoint& point, MixerStatus status) override;
    void onSeek(const PlayPeriod& period) override;

    void followEdits();
    void write(const AVFrame* block, const PlayPoint& end);
    void reportEnd(const PlayPoint& end);

    const std::shared_ptr<StreamingStates> states_;
    uint32_t editsHeard_ = 0;
    PlayPoint written_;                          // where the newest block ends
    std::optional<PlayPoint> earlyEnd_;          // of a film that ends before that
    std::unique_ptr<AudioOutputDevice> device_;  // while the thread runs
    bool endReported_ = false;                   // in this play period
};

}  // namespace duzevuzuve
