/*
 * Passes the rendering of an audio block, and the order to stop it, on to the timeline. The
 * control calls for preview, compiling, playing and seeking have empty bodies here, so calling
 * them changes no state.
 */
#include "kestrom/timeline/AudioRenderDriver.h"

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

void AudioRenderDriver::startPreview() {}

std::shared_ptr<MuxerStream> AudioRenderDriver::startCompile(const std::shared_ptr<ExportSetting>&,
                                                             const PlayPeriod&) {
    // There is no stream to hand out here, so a caller must be ready for null.
    return nullptr;
}

void AudioRenderDriver::stop() {}
void AudioRenderDriver::play() {}
void AudioRenderDriver::pause() {}
void AudioRenderDriver::seek(const PlayPeriod&) {}
void AudioRenderDriver::flushPlayDevice() {}

void AudioRenderDriver::renderAudio(const PlayPoint& point, AudioSourceMixer* mixer) {
    // The environment borrows raw pointers for the length of this call. Its track mixer stays null
    // until a track sets its own.
    AudioCommRenderEnv env{point, reporter_.get(), states_.get(), mixer};
    timeline_->renderAudio(env);
}

void AudioRenderDriver::stopAudioRender() { timeline_->stopAudioRender(); }

}  // namespace duzevuzuve
