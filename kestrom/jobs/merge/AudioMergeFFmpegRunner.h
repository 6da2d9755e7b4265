#pragma once

#include "kestrom/jobs/merge/AVClipItem.h"

namespace duzevuzuve {

// Tracks of clips that become one sound.
struct AudioMergeTaskDescriptor {
    // Both return false when the job is to end.
    bool verifyInputs(FFmpegCommandLineRunner& runner);
    bool prepareInputs(FFmpegCommandLineRunner& runner);
    // Null when the format isn't supported. The clips are prepared.
    std::shared_ptr<CmdTable> getMergeCmd();

    std::string outFile;
    int64_t duration = 0;  // us; silence fills what is missing
    std::string tmpDir;
    std::vector<std::vector<AVClipItem>> tracks;
    AudioEncSetting audioSetting;

private:
    std::string addTracks(CmdTable& table, AudioOutputPropCtrl& format);
};

class AudioMergeFFmpegRunner : public FFmpegCommandLineRunner {
public:
    AudioMergeFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                           std::shared_ptr<AudioMergeTaskDescriptor> desc)
        : FFmpegCommandLineRunner(std::move(reporter)), desc_(std::move(desc)) {}
    ~AudioMergeFFmpegRunner() override { releaseHandleThread(); }

private:
    void threadLoopInternal() override;
    bool merge();

    const std::shared_ptr<AudioMergeTaskDescriptor> desc_;
};

}  // namespace duzevuzuve
