#pragma once

#include <memory>

#include "kestrom/jobs/record/AudioRecorder.h"

// Records the microphone into a movie: one recording at a time, controlled from one thread. Where a
// stream is to be named, true is the app's own sound.
class AudioRecordDevice {
public:
    explicit AudioRecordDevice(std::shared_ptr<duzevuzuve::EventReporter> reporter)
        : reporter_(std::move(reporter)) {}
    ~AudioRecordDevice() { stopRecording(); }

    // Finishes a running recording first. Errors come through the reporter.
    bool startRecording(const std::shared_ptr<AVRecordSetting>& setting);
    void pauseRecording();
    void resumeRecording();
    void stopRecording();  // the movie is complete when this returns

    bool isStarted() const { return recorder_ != nullptr; }
    bool isPaused() const { return states_ && states_->paused; }
    void setVolume(bool app, float volume);
    float getLatestAudioSample(bool app) const { return recorder_ ? recorder_->level(app) : 0; }

private:
    const std::shared_ptr<duzevuzuve::EventReporter> reporter_;

    // Of the running recording.
    std::shared_ptr<AVRecordStates> states_;
    std::shared_ptr<AVRecordMuxer> muxer_;
    std::unique_ptr<AudioRecorder> recorder_;
    int64_t pauseStart_ = 0;
};
