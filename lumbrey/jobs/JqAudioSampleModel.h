#pragma once

#include <cstdint>
#include <string>
#include <vector>

// A question for how loud a part of a file is. Times are seconds.
struct JqAudioSampleModel {
    std::string inputPath;
    std::string cachePath;  // a folder that remembers answers
    double startTime = 0, endTime = 0;
    int pointNum = 0;                     // how many values are wanted
    std::vector<uint8_t> audioPointData;  // room for the host's own
};
