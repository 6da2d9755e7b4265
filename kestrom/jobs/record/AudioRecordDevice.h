#pragma once

#include <memory>

#include "kestrom/core/EventReporter.h"
#include "kestrom/jobs/AVRecordSetting.h"

// Records sound into a movie: one recording at a time, controlled from one thread. Of the two
// streams, `app` selects the app's own sound, else the microphone.
class AudioRecordDevice {
public:
    explicit AudioRecordDevice(std::shared_ptr<duzevuzuve::EventReporter> reporter)
        : reporter_(std::move(reporter)) {}

    // Finishes a running recording first. Errors come through the reporter.
    bool startRecording(const std::shared_ptr<AVRecordSetting>& setting);
    void pauseRecording() {}
    void resumeRecording() {}
    void stopRecording() { setting_ = nullptr; }

    bool isStarted() const { return setting_ != nullptr; }
    bool isPaused() const { return false; }
    void setVolume(bool app, float volume) {}
    float getLatestAudioSample(bool app) const { return 0; }

private:
    const std::shared_ptr<duzevuzuve::EventReporter> reporter_;
    std::shared_ptr<AVRecordSetting> setting_;
};
