/*
 * Keeps a job's output apart from its inputs: open refuses a path that is one of them and records
 * what each was like, and finish, which needs an open that succeeded, has the file replaced if
 * they stayed unchanged.
 */
#include "kestrom/jobs/JobOutput.h"

#include <filesystem>

#include "kestrom/core/EngineError.h"
#include "kestrom/core/PathUtils.h"

namespace duzevuzuve {

std::string JobOutput::open(const std::string& path, const std::vector<JobInput>& inputs) {
    path_ = path;
    const std::string file = translateFilePath(path);
    for (const JobInput& input : inputs) {
        std::error_code error;  // of a file that isn't there
        if (std::filesystem::equivalent(translateFilePath(input.path), file, error))
            return path + ": this is the input";
        inputs_.emplace_back(input.path);
    }
    file_.emplace(file);
    const int error = file_->create();
    return error ? path + ": " + describeError(error) : "";
}

std::string JobOutput::finish() {
    // Comes before the file is put in place, so a changed input leaves the old output.
    for (const InputState& input : inputs_)
        if (input.hasChanged()) return input.path() + " was changed meanwhile";
    const int error = file_->finish();
    return error ? path_ + ": " + describeError(error) : "";
}

}  // namespace duzevuzuve
