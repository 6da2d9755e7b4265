#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/analysis/moments/BestSegments.h"
#include "kestrom/core/CustomThread.h"
#include "kestrom/core/Snapshot.h"
#include "kestrom/jobs/JobDesc.h"
#include "kestrom/jobs/JobReporter.h"

namespace duzevuzuve {

// The job that looks through films for their best moments, one film after the other. It names each
// one that can't be read as an error, and goes on. Its last word is ("notify", "complete"); from
// then on it can be asked for the moments, on any thread.
class VideoAnalyserMgr : public CustomThread {
public:
    // The model and the flag are for the YoloObjDetTaskRunner.
    VideoAnalyserMgr(std::shared_ptr<EventReporter> reporter, const std::string& model, bool cpu);
    ~VideoAnalyserMgr() override { releaseHandleThread(); }

    // Analyses the first input of each description. Ends an earlier run, and waits for that. Both
    // steps are above 0: see VideoAnalyser.
    bool startAnalyse(const std::vector<JobDesc>& descs, int step, int odStep);
    // Doesn't wait. What was analysed by then remains.
    void stopAnalyse() { stopThread(); }

    std::vector<ClipSegment> findBestSegments(int index, int count, int64_t maxDuration) const;
    std::vector<ClipSegment> findBestFixDurSegments(const std::vector<int64_t>& durations) const;

private:
    using Results = std::vector<AnalysedInput>;

    void threadLoopInternal() override;
    Results probeInputs();
    void analyseInputs(Results& results);

    JobReporter reporter_;
    const std::string model_;
    const bool cpu_;
    // The thread's while it runs.
    std::vector<JobInput> inputs_;
    int step_ = 1;
    int odStep_ = 1;

    Snapshot<std::shared_ptr<const Results>> results_{std::make_shared<Results>()};
};

}  // namespace duzevuzuve
