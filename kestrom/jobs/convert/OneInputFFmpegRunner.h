#pragma once

#include <functional>

#include "kestrom/jobs/CmdTable.h"
#include "kestrom/jobs/FFmpegCommandLineRunner.h"

namespace duzevuzuve {

// Converts one file with one command line. The kinds of conversion (ConvertFFmpegRunners.h) differ
// in that line only.
class OneInputFFmpegRunner : public FFmpegCommandLineRunner {
public:
    ~OneInputFFmpegRunner() override { releaseHandleThread(); }

protected:
    // Writes the command line for the description, whose input is probed. False when something
    // keeps the job from its work, which is reported.
    using MakeCmd = std::function<bool(JobDesc& desc, CmdTable& table, JobReporter& reporter)>;

    // The output is as many times shorter than the input as it is faster.
    OneInputFFmpegRunner(std::shared_ptr<EventReporter> reporter, std::shared_ptr<JobDesc> desc,
                         MakeCmd makeCmd, double speed = 1, bool copies = false)
        : FFmpegCommandLineRunner(std::move(reporter)),
          desc_(std::move(desc)),
          makeCmd_(std::move(makeCmd)),
          speed_(speed),
          copies_(copies) {}

private:
    void threadLoopInternal() override;
    bool convert();

    const std::shared_ptr<JobDesc> desc_;
    const MakeCmd makeCmd_;
    const double speed_;
    const bool copies_;  // and decodes nothing
};

}  // namespace duzevuzuve
