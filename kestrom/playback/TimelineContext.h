#pragma once

#include <mutex>

#include "kestrom/core/ClockWrapper.h"
#include "kestrom/core/EventReporter.h"
#include "kestrom/core/ExportOutcome.h"
#include "kestrom/core/ExportSetting.h"
#include "kestrom/core/StreamingStates.h"
#include "kestrom/playback/AudioRenderDriver.h"
#include "kestrom/playback/MuxerDevice.h"
#include "kestrom/playback/VideoRenderDriver.h"
#include "kestrom/timeline/Timeline.h"

namespace duzevuzuve {

// Controls one timeline: it is stopped, previewed or exported. Events go to the reporter, on
// whichever thread has something to say.
class TimelineContext {
public:
    explicit TimelineContext(std::shared_ptr<EventReporter> reporter);
    ~TimelineContext();

    // Control calls: any thread, one at a time. They wait for render threads to end, so no render
    // thread may make one.
    void connectWindow(const std::shared_ptr<LiveWindow>& window);  // null disconnects
    void play();
    void pause();
    // Returns the id that the reported completion carries; 0 during an export, which goes on.
    int32_t seek(int64_t us);
    void flushAudioDevice();
    // Starts an export, in place of a running one. It ends with ("notify", "AVMuxerEnd") or one
    // ("error", ...), and changes the file at its path only in the first case.
    void compile(const std::shared_ptr<ExportSetting>& setting);
    void stop();

    bool isPlaying() const { return states_->playing(); }
    int64_t getPlayPts() const { return clock_->getPtsUsConsiderLastPeriod(); }
    int64_t getMuxingPts() const;  // us of the running export

    const std::shared_ptr<Timeline>& timeline() const { return timeline_; }
    StreamingStates& states() const { return *states_; }
    VideoRenderDriver& videoRenderDriver() const { return *videoRenderDriver_; }

private:
    void switch2PreviewModeLocked(bool seekToStart);
    void stopLocked();
    int32_t seekLocked(int64_t us, bool report);

    std::shared_ptr<EventReporter> reporter_;
    std::shared_ptr<ClockWrapper> clock_ = std::make_shared<ClockWrapper>();
    std::shared_ptr<Timeline> timeline_;
    std::shared_ptr<StreamingStates> states_;
    std::shared_ptr<VideoRenderDriver> videoRenderDriver_;
    std::shared_ptr<AudioRenderDriver> audioRenderDriver_;
    // From an export's start to the next stop.
    std::shared_ptr<ExportOutcome> outcome_;
    Snapshot<std::shared_ptr<MuxerDevice>> muxerDevice_;
    std::mutex controlMutex_;
};

}  // namespace duzevuzuve
