/*
 * Drives one AudioRecordDevice through repeated recordings and reports errors and interruptions to
 * a weakly held listener. While a recording is open, an observer of the audio session is
 * registered; start adds it, and close or the destructor removes it. Errors arrive through
 * onUxEvent and are moved to the main queue, where starts_ tells whether they still concern the
 * present recording.
 */
#include "kestrom/app/UxAudioRecordDevice.h"

#include <utility>

#include "kestrom/app/EngineRecords.h"
#include "kestrom/app/IOSEventReporter.h"
#include "kestrom/app/Numbers.h"
#include "kestrom/jobs/MediaWriter.h"
#include "kestrom/jobs/record/AudioRecordDevice.h"
#include "platform/AudioSession.h"

std::shared_ptr<UxAudioRecordDevice> UxAudioRecordDevice::create() {
    const auto device = endOnMainThread(new UxAudioRecordDevice);
    device->device_ =
        std::make_unique<AudioRecordDevice>(std::make_shared<IOSEventReporter>(device));
    return device;
}

UxAudioRecordDevice::~UxAudioRecordDevice() {
    device_ = nullptr;
    // Needed where close was not called, since the session would otherwise keep the observer; does
    // nothing if it is already removed.
    registerEventNotify(false);
}

bool UxAudioRecordDevice::start(const UxAVRecordSetting* setting) {
    if (!setting) return false;
    const auto record = std::make_shared<AVRecordSetting>();
    parseAVRecordSetting(setting, *record);
    device_->stopRecording();
    // Counted between the old recording's end and the new one's start, so that an error raised
    // while stopping carries the old number and one raised while starting carries the new.
    ++starts_;
    const bool started = device_->startRecording(record);
    registerEventNotify(true);
    return started;
}

void UxAudioRecordDevice::pause() {
    device_->pauseRecording();
}

void UxAudioRecordDevice::resume() {
    device_->resumeRecording();
}

void UxAudioRecordDevice::close() {
    registerEventNotify(false);
    device_->stopRecording();
}

bool UxAudioRecordDevice::isStarted() const {
    return device_->isStarted();
}

bool UxAudioRecordDevice::isPaused() const {
    return device_->isPaused();
}

// The engine's streams are told apart the other way round: true is the app's own sound.
void UxAudioRecordDevice::setVolume(bool microphone, float volume) {
    device_->setVolume(!microphone, usableVolume(volume));
}

float UxAudioRecordDevice::getLatestAudioSample(bool microphone) const {
    return device_->getLatestAudioSample(!microphone);
}

bool UxAudioRecordDevice::validMovFile(const std::string& movie) {
    return MediaWriter::isValidMovFile(movie);
}

bool UxAudioRecordDevice::recoveryMovFileFromMeta(const std::string& movie,
                                                  const std::string& meta) {
    return MediaWriter::recoveryMovFromMeta(movie, meta);
}

void UxAudioRecordDevice::registerEventNotify(bool on) {
    // Nothing to do if the state is already as asked, so a restart without close keeps its one
    // observer. This relies on observer ids not being 0.
    if (on == (observer_ != 0)) return;
    if (!on) return platform::AudioSession::removeObserver(std::exchange(observer_, 0));
    // Captures a weak pointer, so the session's hold on the observer doesn't keep the device
    // alive.
    observer_ = platform::AudioSession::addObserver(
        [weak = weak_from_this()](const platform::AudioSession::Interruption& interruption) {
            const auto device = weak.lock();
            const auto listener = device ? device->listener.lock() : nullptr;
            // An interruption that ends without shouldResume is not passed on: the listener then
            // hears of the beginning only.
            if (listener && (interruption.began || interruption.shouldResume))
                listener->onRecDevInterruption(device, !interruption.began);
        });
}

void UxAudioRecordDevice::onUxEvent(const std::string& event, const std::string& value) {
    if (event != "error") return;
    // The shared pointer keeps the device alive until the queue gets here. The number is read now,
    // not when the function runs, to mark the recording that was current at the error.
    platform::MainQueue::post([device = shared_from_this(), value, start = starts_.load()] {
        // If the error was noted with 1 and starts_ is now 2, the new recording goes on, but the
        // listener still hears of the error. Closing comes first, so a listener may start again
        // from its callback.
        if (device->starts_ == start) device->close();
        if (const auto listener = device->listener.lock())
            listener->onRecDevEvent(device, true, value);
    });
}
