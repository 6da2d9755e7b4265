#pragma once

#include <atomic>

#include "kestrom/app/UxEventReporterCallback.h"
#include "kestrom/app/UxJobDesc.h"

class AudioRecordDevice;
class UxAudioRecordDevice;

// Hears of a recording.
struct AVRecordDevListener {
    virtual ~AVRecordDevListener() = default;
    // An error, which ended the recording; what was recorded until then is kept. Main queue.
    virtual void onRecDevEvent(const std::shared_ptr<UxAudioRecordDevice>& device, bool error,
                               const std::string& value) {}
    // Something else, such as a call, takes the device's sound (resume: false) or gives it back.
    // The recording goes on unless the listener pauses it. On the thread that tells of it.
    virtual void onRecDevInterruption(const std::shared_ptr<UxAudioRecordDevice>& device,
                                      bool resume) {}
};

// Records a voice from the microphone into a movie that survives a crash. Main thread.
class KESTROM_API UxAudioRecordDevice : public UxEventReporterCallback,
                                        public std::enable_shared_from_this<UxAudioRecordDevice> {
public:
    static std::shared_ptr<UxAudioRecordDevice> create();
    ~UxAudioRecordDevice() override;

    std::weak_ptr<AVRecordDevListener> listener;

    // Finishes a running recording first. False only without a setting: what fails later, as where
    // there is no microphone, reaches the listener.
    bool start(const UxAVRecordSetting* setting);
    void pause();
    void resume();
    void close();  // the movie is complete when this returns, or the listener hears why not
    bool isStarted() const;
    bool isPaused() const;

    // One of the two streams of a recording: the microphone, or the app's own sound.
    void setVolume(bool microphone, float volume);
    float getLatestAudioSample(bool microphone) const;  // how loud it is now, from 0 to 1
    // Always 0: no history is kept.
    int getLatestAudioSamples(bool microphone, float* buffer, int size) const { return 0; }

    // After a crash: whether a movie is complete, and its repair with the file beside it.
    static bool validMovFile(const std::string& movie);
    static bool recoveryMovFileFromMeta(const std::string& movie, const std::string& meta);

    void onUxEvent(const std::string& event, const std::string& value) override;
    void onUxTwoArgEvent(int, int64_t, int64_t) override {}

private:
    UxAudioRecordDevice() = default;

    void registerEventNotify(bool on);

    std::unique_ptr<AudioRecordDevice> device_;
    int observer_ = 0;             // of interruptions; 0 while nothing is recorded
    std::atomic<int> starts_ = 0;  // an earlier recording's error doesn't end the present one
};
