#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "kestrom/core/CustomThread.h"
#include "kestrom/jobs/JobReporter.h"
#include "kestrom/jobs/waveform/WFPCMFile.h"

namespace duzevuzuve {

// How loud a file is, a hundred times a second. It begins to find out when it is made, unless the
// cache folder knows; then ("notify", "complete") comes at once, from the constructor.
class WaveFormContext : public CustomThread {
public:
    WaveFormContext(std::shared_ptr<EventReporter> reporter, std::string path,
                    std::string cacheDir);
    ~WaveFormContext() override;

    // The loudness between two times in seconds, as at most n values; returns their number.
    int seekGetSampleData(double start, double end, int16_t* out, int n);
    // Of the last query; before any, of the whole file.
    int getMaxValue() const;
    int64_t getDuration() const;  // us

private:
    void threadLoopInternal() override;
    bool extract(WFPCMFile& wave);
    std::string getWFPCMCacheFile() const;
    bool loadFromPCMCacheFile();
    // Of an answer, in points per second. Keeps its range within the file.
    double getRate(double& start, double& end, int n) const;

    const std::string path_;
    const std::string cacheDir_;
    JobReporter reporter_;
    mutable std::mutex mutex_;  // guards the rest
    WFPCMFile wave_;            // without samples until all are known
    int max_ = 0;
};

}  // namespace duzevuzuve
