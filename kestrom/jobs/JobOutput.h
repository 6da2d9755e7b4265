#pragma once

#include <optional>
#include <string>
#include <vector>

#include "kestrom/jobs/InputState.h"
#include "kestrom/jobs/JobDesc.h"
#include "platform/FileReplacement.h"

namespace duzevuzuve {

// The file that a job writes. It comes to its path when it is finished; until then, and for good
// when the job fails or is stopped, whatever was there before stays.
class JobOutput {
public:
    // Both return what is wrong, or an empty text. A job never writes onto one of its inputs,
    // whatever names they go by. It fails when one of them was changed before it is finished.
    std::string open(const std::string& path, const std::vector<JobInput>& inputs);
    std::string finish();

    const std::string& path() const { return path_; }
    // Where to write in between.
    const std::string& partPath() const { return file_->partPath(); }

private:
    std::string path_;
    std::vector<InputState> inputs_;
    std::optional<platform::FileReplacement> file_;
};

}  // namespace duzevuzuve
