/*
 * Starts and ends the one audio device that runs, for preview or export, and passes its requests
 * on to the timeline. Both starts follow the same order: stop the old device, make the new one,
 * tell the timeline its mix format, start the thread. The control calls only post to the play
 * device, while renderAudio() and stopAudioRender() are called back from the device's thread.
 */
#include "kestrom/playback/AudioRenderDriver.h"

#include "kestrom/timeline/Timeline.h"

namespace duzevuzuve {

AudioRenderDriver::AudioRenderDriver(std::shared_ptr<Timeline> timeline,
                                     std::shared_ptr<ClockWrapper> clock,
                                     std::shared_ptr<EventReporter> reporter,
                                     std::shared_ptr<StreamingStates> states)
    : timeline_(std::move(timeline)),
      clock_(std::move(clock)),
      reporter_(std::move(reporter)),
      states_(std::move(states)) {}

void AudioRenderDriver::startPreview() {
    stop();
    playDevice_ = std::make_unique<AudioPlayDevice>(sharedFrom(this), reporter_, clock_, states_);
    // Must precede startThread(), since the new thread may ask for its first block at once.
    timeline_->setAudioFormat(playDevice_->getMixFormat());
    playDevice_->startThread();
}

std::shared_ptr<MuxerStream> AudioRenderDriver::startCompile(
    const std::shared_ptr<ExportOutcome>& outcome, const std::shared_ptr<ExportSetting>& setting,
    const PlayPeriod& period) {
    stop();
    if (!setting->kind().hasSound) return nullptr;
    encodeDevice_ = std::make_unique<AudioEncodeDevice>(sharedFrom(this), reporter_, clock_,
                                                        outcome, setting, period);
    timeline_->setAudioFormat(encodeDevice_->getMixFormat());
    encodeDevice_->startThread();
    return encodeDevice_->muxerStream();
}

void AudioRenderDriver::stop() {
    // Destroying the play device joins its thread, so no call from it into the timeline is left
    // afterwards.
    encodeDevice_.reset();
    playDevice_.reset();
}

void AudioRenderDriver::play() {
    if (playDevice_) playDevice_->pauseDevice(false);
}

void AudioRenderDriver::pause() {
    if (playDevice_) playDevice_->pauseDevice(true);
}

void AudioRenderDriver::seek(const PlayPeriod& period) {
    if (playDevice_) playDevice_->seek(period);
}

void AudioRenderDriver::flushPlayDevice() {
    if (playDevice_) playDevice_->flushDevice();
}

void AudioRenderDriver::renderAudio(const PlayPoint& point, AudioSourceMixer* mixer) {
    // The block to fill belongs to the mixer. The bare pointers stay valid because the audio
    // thread holds the driver, which owns both objects, while it runs.
    AudioCommRenderEnv env = mixer->getBlock(reporter_.get(), states_.get());
    timeline_->renderAudio(env);
}

void AudioRenderDriver::stopAudioRender() {
    timeline_->stopAudioRender();
}

}  // namespace duzevuzuve
