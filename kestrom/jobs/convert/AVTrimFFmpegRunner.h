#pragma once

#include "kestrom/jobs/CmdTable.h"
#include "kestrom/jobs/FFmpegCommandLineRunner.h"
#include "kestrom/jobs/MediaFormats.h"

namespace duzevuzuve {

// Cuts one or several files and joins the pieces. Streams are copied where the output can hold them
// and the cut allows it.
class AVTrimFFmpegRunner : public FFmpegCommandLineRunner {
public:
    // The setting may be null; its size counts when it differs clearly from the source's.
    AVTrimFFmpegRunner(std::shared_ptr<EventReporter> reporter, std::shared_ptr<JobDesc> desc,
                       std::shared_ptr<VideoEncSetting> setting, bool keepAudio, bool keepVideo)
        : FFmpegCommandLineRunner(std::move(reporter)),
          desc_(std::move(desc)),
          setting_(std::move(setting)),
          keepAudio_(keepAudio),
          keepVideo_(keepVideo) {}
    ~AVTrimFFmpegRunner() override { releaseHandleThread(); }

private:
    void threadLoopInternal() override;
    bool trimAndJoin(std::vector<JobInput>& inputs, int64_t total);
    bool trim(JobInput& input, const std::string& target);
    std::string makeAudioTrimCmdTable(JobInput& input, const std::string& target, CmdTable& table);
    bool addMp3Cut(const JobInput& input, CmdTable& table);
    std::string makeAVTrimCmdTable(JobInput& input, const std::string& target, CmdTable& table);
    bool mustEncodeAudio(const MediaInfo& info, AudioFmtID format) const;
    bool mustEncodeVideo(JobInput& input, VideoFormatID format) const;
    void addVideo(CmdTable& table, const MediaInfo& info, VideoFormatID format, bool encodes);

    const std::shared_ptr<JobDesc> desc_;
    const std::shared_ptr<VideoEncSetting> setting_;
    const bool keepAudio_;
    const bool keepVideo_;
    // Of one run: whether there are several pieces, and whether any is cut.
    bool joins_ = false;
    bool cuts_ = false;
    bool follows_ = false;  // the input at hand stands behind another
};

}  // namespace duzevuzuve
