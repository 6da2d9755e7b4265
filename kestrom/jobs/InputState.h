#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace duzevuzuve {

// What an input was like when a job began to read it.
class InputState {
public:
    explicit InputState(const std::string& path);

    // Whether it was shortened or written over since, so that what was read is no film. A recording
    // may grow meanwhile, and what was deleted can be read to its end.
    bool hasChanged() const;
    const std::string& path() const { return path_; }

private:
    std::string readSamples() const;

    std::string path_;
    int64_t size_ = 0;     // 0: it is no file, or isn't there
    std::string samples_;  // bytes from all over it
};

}  // namespace duzevuzuve
