#include "kestrom/playback/AudioPlayDevice.h"

#include <cstdlib>
#include <string>

#include "kestrom/playback/AudioQueueOutputDevice.h"

namespace duzevuzuve {

AudioPlayDevice::AudioPlayDevice(std::weak_ptr<AudioRenderDriver> driver,
                                 std::shared_ptr<EventReporter> reporter,
                                 std::shared_ptr<ClockWrapper> clock)
    : AudioRenderDevice(std::move(driver), std::move(reporter), std::move(clock)) {
    threadName_ = "aplaydev";
    mixFormat_ = {AV_SAMPLE_FMT_FLT, 44100, 2};
    outputFormat_ = {AV_SAMPLE_FMT_S16, 44100, 2};
}

AudioRenderDevice::Check AudioPlayDevice::checkPhyDevice() {
    return clock_->getStatus() == kAudioPlaying ? Check::kMix : Check::kIdle;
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
            write(mixer_->getMixedFrame());
            endReported_ = false;  // the film has become longer
            break;
        case MixerStatus::kOutOfStep:
            // The device falls silent by itself. Silence in its queue would still be heard while
            // the clock is already with the sound behind it.
            wait(5);
            break;
        case MixerStatus::kEnd:
            reportEnd(point);
            wait(20);
            break;
        default:
            wait(20);
    }
}

void AudioPlayDevice::write(const AVFrame* block) {
    device_->write(block->data[0], block->nb_samples * outputFormat_.frameBytes);
    clock_->setLatency(device_->getLatencyUs());
}

// Once the last sound was heard, not when it was written.
void AudioPlayDevice::reportEnd(const PlayPoint& end) {
    if (endReported_ || std::abs(clock_->getPtsUs() - end.getPtsUs()) >= 30000) return;
    endReported_ = true;
    onOperatePhyDevice(AudioDeviceOperator::kPause);
    reporter_->reportEvent("endTlPlay", std::to_string(end.period.serial));
    av_log(nullptr, AV_LOG_INFO, "endTlPlay\n");
}

void AudioPlayDevice::onSeek(const PlayPeriod& period) {
    AudioRenderDevice::onSeek(period);
    endReported_ = false;
}

}  // namespace duzevuzuve
