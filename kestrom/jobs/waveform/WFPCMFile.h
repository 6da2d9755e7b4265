#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace duzevuzuve {

// A waveform in its cache file.
struct WFPCMFile {
    int32_t rate = 0;  // points per second
    int32_t max = 0;   // the largest point
    std::vector<int16_t> samples;

    // False when there is no such file. One that can't be used is deleted.
    bool readAllSamples(const std::string& path);
    bool write(const std::string& path) const;
};

}  // namespace duzevuzuve
