/*
 * Holds captured sound, piece by piece, between two threads: the queue's adds to filled_ and the
 * recorder's empties it, both under mutex_.
 */
#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "kestrom/jobs/AVRecordSetting.h"
#include "kestrom/jobs/record/AVRecordStates.h"
#include "kestrom/jobs/record/ScreenCapture.h"
#include "platform/AudioInputQueue.h"

// The microphone. The app's own sound isn't captured.
class IOSAudioCapture : public ScreenCapture {
public:
    explicit IOSAudioCapture(std::shared_ptr<AVRecordSetting> setting)
        : setting_(std::move(setting)) {}

    bool startAudio() override;
    void stopAudio() override;
    int32_t readAudio(AudioRecorder* recorder, bool isApp) override;

private:
    struct Filled {
        std::vector<int16_t> samples;
        int64_t time;
    };

    const std::shared_ptr<AVRecordSetting> setting_;
    // Both are set before the queue starts, since its callback copies frames times channels_
    // samples: 480 stereo frames are 960.
    int sampleRate_ = 44100;
    int channels_ = 2;

    std::mutex mutex_;
    std::vector<Filled> filled_;                        // by the queue's thread
    std::unique_ptr<platform::AudioInputQueue> queue_;  // last: it uses the others
};
