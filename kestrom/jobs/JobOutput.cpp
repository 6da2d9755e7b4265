#include "kestrom/jobs/JobOutput.h"

#include <filesystem>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PathUtils.h"

namespace duzevuzuve {

std::string JobOutput::open(const std::string& path, const std::vector<std::string>& inputs) {
    const std::string file = translateFilePath(path);
    for (const std::string& input : inputs) {
        std::error_code error;  // of a file that isn't there
        if (std::filesystem::equivalent(translateFilePath(input), file, error))
            return path + ": this is the input";
    }
    file_.emplace(file);
    const int error = file_->create();
    return error ? path + ": " + avErrorString(AVERROR(error)) : "";
}

std::string JobOutput::finish() {
    const int error = file_->finish();
    return error ? file_->partPath() + ": " + avErrorString(AVERROR(error)) : "";
}

}  // namespace duzevuzuve
