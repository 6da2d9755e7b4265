/*
 * Runs the audio thread's loop: carry out posted messages, ask the subclass what to do, then mix a
 * block, sleep or end. The control thread only adds messages under waitMutex_; the device, the
 * mixer and the counters are touched by the audio thread, so they need no lock. A mixed block goes
 * from the driver's timeline through the mixer to onOutputPhyDevice().
 */
#include "kestrom/playback/AudioRenderDevice.h"

#include "kestrom/playback/AudioRenderDriver.h"

namespace duzevuzuve {

AudioRenderDevice::AudioRenderDevice(std::weak_ptr<AudioRenderDriver> driver,
                                     std::shared_ptr<EventReporter> reporter,
                                     std::shared_ptr<ClockWrapper> clock)
    : reporter_(std::move(reporter)), clock_(std::move(clock)), driver_(std::move(driver)) {}

// Drops a waiting request of the opposite kind first, so that a pause followed quickly by play
// leaves just the play. The inner block ends the lock because post() takes the same mutex.
void AudioRenderDevice::pauseDevice(bool pause) {
    if (isQuit() && !isActive()) return;
    {
        std::lock_guard lock(waitMutex_);
        messages_.removeMessage(pause ? AVMessage::kPlay : AVMessage::kPause);
    }
    post({pause ? AVMessage::kPause : AVMessage::kPlay});
}

void AudioRenderDevice::post(const AVMessage& message) {
    {
        std::lock_guard lock(waitMutex_);
        messages_.push(message);
    }
    notify();
}

void AudioRenderDevice::threadLoopInternal() {
    setThreadPriority(kThreadPriorityMax);
    // Keeps the driver, and with it the timeline, for as long as the thread runs.
    const std::shared_ptr<AudioRenderDriver> driver = driver_.lock();
    if (!driver) return;
    // The mixer exists before kOpen and until after kClose, so a subclass can use it in both.
    // kClose also follows a failed kOpen.
    mixer_ = std::make_unique<AudioSourceMixer>(mixFormat_, outputFormat_);
    if (onOperatePhyDevice(AudioDeviceOperator::kOpen)) runLoop(*driver);
    onOperatePhyDevice(AudioDeviceOperator::kClose);
    mixer_.reset();
    clock_->setStatus(kAudioStopped);
    logCounts();
}

void AudioRenderDevice::runLoop(AudioRenderDriver& driver) {
    bool mixing = false;
    while (!isQuit()) {
        ++loopCount_;
        handleMessages();
        const Check check = checkPhyDevice();
        if (check == Check::kMix) {
            mixBlock(driver);
        } else if (mixing) {
            driver.stopAudioRender();
        }
        // Remembers whether the timeline is in use, so that it is stopped once per run of blocks:
        // for kMix, kMix, kIdle, kIdle the stop comes in the third cycle only. Quitting amid a run
        // is left to the line behind the loop.
        mixing = check == Check::kMix;
        if (check == Check::kEnd) return;
        if (check != Check::kIdle) continue;
        std::unique_lock lock(waitMutex_);
        // The queue is checked under the lock that post() takes, so a message that arrives after
        // handleMessages() isn't slept through.
        sleep(lock, [this] { return !messages_.empty(); });
    }
    if (mixing) driver.stopAudioRender();
}

void AudioRenderDevice::mixBlock(AudioRenderDriver& driver) {
    const int64_t position = mixer_->getInputPoint().samplePos;
    driver.renderAudio(mixer_->getInputPoint(), mixer_.get());
    PlayPoint out;
    const MixerStatus status = mixer_->mixSources(out);
    if (status == MixerStatus::kNotReady) {
        // Nothing is handed out in this cycle. If the mixer's input point moved, the next cycle
        // asks for more at once; the wait keeps the loop from spinning while the sound isn't
        // there.
        ++againCount_;
        // A filter that looks ahead may just want more of what is there.
        if (mixer_->getInputPoint().samplePos == position) wait(10);
        return;
    }
    if (status == MixerStatus::kOutOfStep) ++outOfStepCount_;
    if (status == MixerStatus::kMixed) mixedSamples_ += mixer_->getMixedFrame()->nb_samples;
    onOutputPhyDevice(out, status);
}

void AudioRenderDevice::handleMessages() {
    const auto next = [this] {
        // Locked just for the pop, so that the control thread can post while a slow device call
        // runs.
        std::lock_guard lock(waitMutex_);
        return messages_.pop();
    };
    while (const auto message = next()) {
        switch (message->id) {
            case AVMessage::kPlay:  // the device first: the clock must not run ahead of it
                onOperatePhyDevice(AudioDeviceOperator::kPlay);
                clock_->setStatus(kAudioPlaying);
                break;
            case AVMessage::kPause:
                // The reverse of kPlay for the same reason: the clock stops before the device
                // does.
                clock_->setStatus(kAudioPaused);
                onOperatePhyDevice(AudioDeviceOperator::kPause);
                break;
            case AVMessage::kSeek:
                onSeek(message->period);
                break;
            case AVMessage::kFlush:
                onOperatePhyDevice(AudioDeviceOperator::kFlush);
                break;
        }
    }
}

void AudioRenderDevice::onSeek(const PlayPeriod& period) {
    // Comes between two blocks, so the mixer is never reset amid mixing. The flush drops what the
    // device still holds from before the seek.
    mixer_->reset(period);
    clock_->setOutPoint(PlayPeriod2PlayPoint(period));
    onOperatePhyDevice(AudioDeviceOperator::kFlush);
    logCounts();
}

// Also sets the counts to zero, so each line in the log covers the time since the one before.
void AudioRenderDevice::logCounts() {
    av_log(nullptr, AV_LOG_INFO,
           "AudioRenderDevice mixedSamples=%lld, againCount=%lld, videoSyncCount=%lld\n",
           (long long)mixedSamples_, (long long)againCount_, (long long)outOfStepCount_);
    if (lateCount_ > 0)
        av_log(nullptr, AV_LOG_INFO, "after edits, %lld blocks were heard as they were before\n",
               (long long)lateCount_);
    mixedSamples_ = againCount_ = outOfStepCount_ = lateCount_ = 0;
}

}  // namespace duzevuzuve
