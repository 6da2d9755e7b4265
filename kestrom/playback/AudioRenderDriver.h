#pragma once

#include <memory>

#include "kestrom/core/ClockWrapper.h"
#include "kestrom/core/EventReporter.h"
#include "kestrom/core/ExportSetting.h"
#include "kestrom/core/StreamingStates.h"
#include "kestrom/core/multi_inherit_enable_shared_from_this.h"
#include "kestrom/playback/AudioEncodeDevice.h"
#include "kestrom/playback/AudioPlayDevice.h"

namespace duzevuzuve {

class Timeline;

// The audio half of a timeline context: it runs either the play device, which drives the clock, or
// the encode device of an export, and is their thread's way into the timeline.
class AudioRenderDriver : public virtual multi_inherit_enable_shared_from_this {
public:
    AudioRenderDriver(std::shared_ptr<Timeline> timeline, std::shared_ptr<ClockWrapper> clock,
                      std::shared_ptr<EventReporter> reporter,
                      std::shared_ptr<StreamingStates> states);

    // Control thread, one call at a time. Every start first waits for what runs to end.
    void startPreview();
    // The returned stream carries the encoded sound; null for exports without any.
    std::shared_ptr<MuxerStream> startCompile(const std::shared_ptr<ExportOutcome>& outcome,
                                              const std::shared_ptr<ExportSetting>& setting,
                                              const PlayPeriod& period);
    void stop();

    // These reach a running preview and do nothing otherwise.
    void play();
    void pause();
    void seek(const PlayPeriod& period);
    void flushPlayDevice();

    // Audio thread.
    void renderAudio(const PlayPoint& point, AudioSourceMixer* mixer);
    void stopAudioRender();

private:
    const std::shared_ptr<Timeline> timeline_;
    const std::shared_ptr<ClockWrapper> clock_;
    const std::shared_ptr<EventReporter> reporter_;
    const std::shared_ptr<StreamingStates> states_;

    // The control thread's; at most one of them. Releasing a device waits for its thread.
    std::unique_ptr<AudioPlayDevice> playDevice_;
    std::unique_ptr<AudioEncodeDevice> encodeDevice_;
};

}  // namespace duzevuzuve
