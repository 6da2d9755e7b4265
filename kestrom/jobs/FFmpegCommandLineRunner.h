#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/CustomThread.h"
#include "kestrom/fftools/FFmpegTool.h"
#include "kestrom/jobs/JobReporter.h"

namespace duzevuzuve {

class CmdTable;
struct JobInput;

// Base of the jobs that run ffmpeg command lines, one after another on the job's thread. The
// subclass's threadLoopInternal() goes
//     resetTaskDur(); addTaskDur(...) for each line; runCmdTable(...) for each line;
//     clearFileCache(); reporter.complete();
// and its destructor begins with releaseHandleThread().
class FFmpegCommandLineRunner : public CustomThread {
public:
    explicit FFmpegCommandLineRunner(std::shared_ptr<EventReporter> reporter);
    ~FFmpegCommandLineRunner() override;

    // Begins a run of the job: no progress, no error.
    void resetTaskDur();
    // No command line writes onto that file, as little as onto its own inputs: the job was given
    // it, though it may have no use for it.
    void spareFile(const std::string& path);
    // Each command line's length is announced before the first one runs; progress goes from 0 to
    // their sum.
    void addTaskDur(int64_t us) { totalDur_ += us; }

    // False when the command line failed, which is reported, or the job was stopped. Its output is
    // there when it is complete. After an error, none of the job's other lines runs.
    bool runCmdTable(const std::shared_ptr<CmdTable>& table, int64_t expectedUs);

    // The path for a file that the job makes for itself, in the given folder or, without one, the
    // system's. It is deleted by clearFileCache() or with the job.
    std::string newTemporaryFile(const std::string& folder, const std::string& prefix, int number,
                                 const std::string& suffix);
    void clearFileCache();

    JobReporter reporter;

protected:
    // How far the running command line has come.
    virtual void onFFmpegProgress(int64_t us);

private:
    bool runTool(const CmdTable& table);
    bool failTool(const CmdTable& table);
    void enterTask(int64_t expectedUs) { curTaskDur_ = expectedUs; }
    void leaveTask();

    video_edit_callbacks callbacks_;
    // The sum of all lines, of those that are over, and the running one. The job's thread only.
    int64_t totalDur_ = 0;
    int64_t doneDur_ = 0;
    int64_t curTaskDur_ = 0;
    bool hasOutput_ = false;        // the running line
    std::string toolError_;         // its first error, as the tool says it
    std::vector<JobInput> spared_;  // also the inputs of all lines so far
    std::vector<std::string> fileCache_;
};

}  // namespace duzevuzuve
