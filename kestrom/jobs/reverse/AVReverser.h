#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/jobs/FrameEncoder.h"
#include "kestrom/jobs/JobDesc.h"
#include "kestrom/jobs/JobReporter.h"

namespace duzevuzuve {

class AVReverserJob;

// Writes a film that runs backwards, without sound. Given a folder for temporary files, and enough
// memory, it works on both halves of a longer film at once.
class AVReverser : public CustomThread {
public:
    AVReverser(const JobDesc& desc, std::shared_ptr<EventReporter> reporter,
               const VideoEncSetting& setting = plainVideoEncSetting());
    ~AVReverser() override { releaseHandleThread(); }

    // True also when it runs already. False when there isn't exactly one input, or less than a
    // tenth of a second of it.
    bool startReverser();

private:
    void threadLoopInternal() override;
    bool reverse(const std::string& outputPath);
    VideoEncSetting shareProcessor(size_t parts) const;
    bool reverseParts(std::vector<std::unique_ptr<AVReverserJob>>& parts);
    bool concatenate(const std::vector<std::unique_ptr<AVReverserJob>>& parts,
                     const std::string& outputPath);
    bool fail(const std::string& text) { return reporter_.fail("reverseError", text); }

    JobDesc desc_;
    const VideoEncSetting setting_;
    JobReporter reporter_;
    int64_t duration_ = 0;  // of the film, us
    std::atomic<int64_t> position_ = 0;
};

}  // namespace duzevuzuve
