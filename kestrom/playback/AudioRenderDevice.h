#pragma once

#include <cstdint>
#include <memory>

#include "kestrom/core/ClockWrapper.h"
#include "kestrom/core/CustomThread.h"
#include "kestrom/core/EventReporter.h"
#include "kestrom/playback/AVMessageQueue.h"
#include "kestrom/timeline/AudioSourceMixer.h"

namespace duzevuzuve {

class AudioRenderDriver;

enum class AudioDeviceOperator { kOpen, kClose, kPlay, kPause, kFlush };

// The audio thread: asks the timeline for the sound of one block after the other, mixes it and
// hands it to a device.
class AudioRenderDevice : public CustomThread {
public:
    // The format in which the timeline delivers its sound.
    const AVSampleAttributes& getMixFormat() const { return mixFormat_; }

    // Control thread. Nothing happens unless the device runs.
    void pauseDevice(bool pause);

protected:
    enum class Check { kMix, kIdle, kEnd };

    AudioRenderDevice(std::weak_ptr<AudioRenderDriver> driver,
                      std::shared_ptr<EventReporter> reporter, std::shared_ptr<ClockWrapper> clock);

    // What the loop is to do next.
    virtual Check checkPhyDevice() = 0;
    // False ends the thread when the device is opened, and is ignored otherwise.
    virtual bool onOperatePhyDevice(AudioDeviceOperator op) = 0;
    // A cycle's result, unless sound wasn't ready. With kMixed the mixer holds a block, and `point`
    // is the time behind it, to which the clock is to be moved.
    virtual void onOutputPhyDevice(const PlayPoint& point, MixerStatus status) = 0;
    virtual void onSeek(const PlayPeriod& period);

    void post(const AVMessage& message);  // any thread

    const std::shared_ptr<EventReporter> reporter_;
    const std::shared_ptr<ClockWrapper> clock_;
    AVSampleAttributes mixFormat_;  // both are set before the start
    AVSampleAttributes outputFormat_;
    std::unique_ptr<AudioSourceMixer> mixer_;  // while the thread runs
    int64_t lateCount_ = 0;  // blocks that were made anew after an edit, and not in time

private:
    void threadLoopInternal() override;
    void runLoop(AudioRenderDriver& driver);
    void mixBlock(AudioRenderDriver& driver);
    void handleMessages();
    void logCounts();

    const std::weak_ptr<AudioRenderDriver> driver_;
    AVMessageQueue messages_;  // guarded by the thread's waitMutex_

    // Since the last seek, for the log.
    int64_t mixedSamples_ = 0;
    int64_t againCount_ = 0;
    int64_t outOfStepCount_ = 0;
};

}  // namespace duzevuzuve
