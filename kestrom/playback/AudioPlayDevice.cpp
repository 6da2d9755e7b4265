#include "kestrom/playback/AudioPlayDevice.h"

#include <string>
#include <utility>

#include "kestrom/playback/AudioQueueOutputDevice.h"

namespace duzevuzuve {

AudioPlayDevice::AudioPlayDevice(std::weak_ptr<AudioRenderDriver> driver,
                                 std::shared_ptr<EventReporter> reporter,
                                 std::shared_ptr<ClockWrapper> clock,
                                 std::shared_ptr<StreamingStates> states)
    : AudioRenderDevice(std::move(driver), std::move(reporter), std::move(clock)),
      states_(std::move(states)) {
    threadName_ = "aplaydev";
    mixFormat_ = {AV_SAMPLE_FMT_FLT, 44100, 2};
    outputFormat_ = {AV_SAMPLE_FMT_S16, 44100, 2};
}

AudioRenderDevice::Check AudioPlayDevice::checkPhyDevice() {
    if (clock_->getStatus() != kAudioPlaying) return Check::kIdle;
    followEdits();
    return Check::kMix;
}

// What waits to be heard is 0.2 s long: it is made anew. The clock doesn't notice.
void AudioPlayDevice::followEdits() {
    const uint32_t edits = states_->getSoundEdits();
    if (std::exchange(editsHeard_, edits) == edits || endReported_) return;
    if (const int blocks = device_->takeBack()) mixer_->rewind(written_, blocks);
}

bool AudioPlayDevice::onOperatePhyDevice(AudioDeviceOperator op) {
    switch (op) {
        case AudioDeviceOperator::kOpen:
            device_ = std::make_unique<AudioQueueOutputDevice>(outputFormat_);
            break;
        case AudioDeviceOperator::kClose:
            device_.reset();
            break;
        case AudioDeviceOperator::kPlay:
            if (!device_->open()) {
                av_log(nullptr, AV_LOG_ERROR, "AudioOutputDevice open failed\n");
                reporter_->reportEvent("error", "AudioOutputDevice open failed");
            }
            break;
        case AudioDeviceOperator::kPause:
            device_->pause();
            break;
        case AudioDeviceOperator::kFlush:
            device_->flush();
            break;
    }
    return true;
}

void AudioPlayDevice::onOutputPhyDevice(const PlayPoint& point, MixerStatus status) {
    switch (status) {
        case MixerStatus::kMixed:
            earlyEnd_.reset();
            // The film has become longer. The clock has passed what the device still held back.
            if (std::exchange(endReported_, false)) device_->flush();
            write(mixer_->getMixedFrame(), point);
            break;
        case MixerStatus::kOutOfStep:
            // The device falls silent by itself. Silence in its queue would still be heard while
            // the clock is already with the sound behind it.
            wait(5);
            break;
        case MixerStatus::kEnd:
            if (device_->isBehind()) {  // the film has become shorter than what is written
                device_->fallSilent();
                mixer_->rewind(written_, 0);
                earlyEnd_ = point;
            }
            reportEnd(earlyEnd_.value_or(point));
            wait(20);
            break;
        default:
            wait(20);
    }
}

void AudioPlayDevice::write(const AVFrame* block, const PlayPoint& end) {
    const bool isNewest = !device_->isBehind();
    if (!device_->write(block->data[0], block->nb_samples * outputFormat_.frameBytes)) ++lateCount_;
    if (!isNewest) return;
    clock_->setLatency(device_->getLatencyUs());
    clock_->setOutPoint(end);
    written_ = end;
}

// Once the last sound was heard, not when it was written.
void AudioPlayDevice::reportEnd(const PlayPoint& end) {
    if (endReported_ || clock_->getPtsUs() <= end.getPtsUs() - 30000) return;
    endReported_ = true;
    onOperatePhyDevice(AudioDeviceOperator::kPause);
    reporter_->reportEvent("endTlPlay", std::to_string(end.period.serial));
    av_log(nullptr, AV_LOG_INFO, "endTlPlay\n");
}

void AudioPlayDevice::onSeek(const PlayPeriod& period) {
    AudioRenderDevice::onSeek(period);
    written_ = PlayPeriod2PlayPoint(period);
    earlyEnd_.reset();
    endReported_ = false;
}

}  // namespace duzevuzuve
