#pragma once

#include "kestrom/core/EncSetting.h"
#include "kestrom/jobs/merge/AVClipItem.h"

class AudioOutputPropCtrl;

namespace duzevuzuve {

// Tracks of clips that become one sound.
struct AudioMergeTaskDescriptor {
    std::string outFile;   // its ending says in which format
    int64_t duration = 0;  // us; silence fills what is missing
    std::string tmpDir;    // for looped clips; empty: the system's
    std::vector<std::vector<AVClipItem>> tracks;
    AudioEncSetting audioSetting;

private:
    friend class AudioMergeFFmpegRunner;

    // The job's steps. The first two return false when it is to end.
    bool verifyInputs(FFmpegCommandLineRunner& runner);
    bool prepareInputs(FFmpegCommandLineRunner& runner);
    // Null when the format isn't supported. The clips are prepared.
    std::shared_ptr<CmdTable> getMergeCmd();

    std::string addTracks(CmdTable& table, AudioOutputPropCtrl& format);
};

// startThread() begins the merge, stopThread() gives it up. On the job's thread, the reporter hears
// of its progress and then ("notify", "complete") or ("error", text). The description is the job's
// until then, and serves one run.
class KESTROM_API AudioMergeFFmpegRunner : public FFmpegCommandLineRunner {
public:
    AudioMergeFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                           std::shared_ptr<AudioMergeTaskDescriptor> desc);
    ~AudioMergeFFmpegRunner() override;

private:
    void threadLoopInternal() override;
    bool merge();

    const std::shared_ptr<AudioMergeTaskDescriptor> desc_;
};

}  // namespace duzevuzuve
