#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "kestrom/app/UxAudioRecordDevice.h"
#include "lumbrey/records/Export.h"

struct JqAudioRecordSetting {
    std::string filePath;  // where the finished recording goes
    int samplerate = 0;    // these three are the recorder's choice where they are 0
    int channels = 0;
    int64_t bitrate = 0;
    // Kept for the host.
    int bitdepth = 0;
    bool hasAudioMic = false, hasAudioApp = false;
};

// Hears of a recording: of one of the first two, once, after it was stopped.
struct JqAudioRecordManagerDelegate {
    virtual ~JqAudioRecordManagerDelegate() = default;
    virtual void onRecDevEventComplete() {}  // it lies where it was wanted
    virtual void onRecDevEventError(bool error, const std::string& message) {}
    // A call, for example: the recording waits until it is resumed. On the thread that tells of it.
    virtual void onRecDevEventInterrupted() {}
    virtual void onRecDevEventStartRepair() {}
    virtual void onRecDevEventRecord(const std::string& event) {}  // a repair that failed
};

// Records voice-overs. A recording lies in a temporary file until it is stopped. One that was never
// stopped, as the app crashed or ended, can be repaired until the next recording starts. Each
// running process has files of its own. Main thread.
class LUMBREY_API JqAudioRecordManager : public AVRecordDevListener,
                                         public std::enable_shared_from_this<JqAudioRecordManager> {
public:
    static const std::shared_ptr<JqAudioRecordManager>& shared();

    std::shared_ptr<JqAudioRecordSetting> setting;  // before each start
    std::weak_ptr<JqAudioRecordManagerDelegate> delegate;

    bool startRecorder();  // false while one runs, and without a setting
    void pauseRecorder();
    void resumeRecorder();
    void stopRecorder();
    bool isRecording() const;
    float getAudioAmplitude(bool microphone) const;  // how loud it is now, from 0 to 1

    // At the app's start: brings a recording that was never stopped to the path. The completion
    // hears whether there was one, and it is there now.
    void repareRecorder(const std::string& path, const std::function<void(bool)>& complete);

    std::string defaultFilePath, defaultFileMetaPath;

    void onRecDevEvent(const std::shared_ptr<UxAudioRecordDevice>& device, bool error,
                       const std::string& value) override;
    void onRecDevInterruption(const std::shared_ptr<UxAudioRecordDevice>& device,
                              bool resume) override;

private:
    void convertOrComplete();

    std::shared_ptr<UxAudioRecordDevice> audioRecDev_;
    int recordings_ = 0;
    int awaited_ = 0;  // the one whose end nobody has heard of yet; 0: none
};
