/*
 * Hands a list of films to an analyser that runs as a job, and turns the stretches it finds into
 * the app's own records. setJobs only stores the work, startJob passes it on, and the two find
 * methods ask the same job object for results. Numbers from the caller are brought into range
 * before the analyser sees them.
 */
#include "kestrom/app/UxVideoAnalyserMgr.h"

#include <algorithm>

#include "kestrom/analysis/moments/VideoAnalyserMgr.h"
#include "kestrom/app/EngineRecords.h"
#include "kestrom/app/IOSEventReporter.h"
#include "kestrom/app/Numbers.h"

using duzevuzuve::ClipSegment;
using duzevuzuve::VideoAnalyserMgr;

namespace {

// At least one microsecond, so a duration of 0 reaches the analyser as 1.
int64_t usableDuration(int64_t duration) {
    return std::max<int64_t>(usableTime(duration), 1);
}

std::vector<UxAVSegment> toOCClipSegment(const std::vector<ClipSegment>& segments) {
    std::vector<UxAVSegment> result;
    for (const ClipSegment& segment : segments) {
        result.push_back({segment.file, segment.range.getStartUs(), segment.range.getEndUs(),
                          float(segment.prior)});
    }
    return result;
}

// The cast isn't checked. It holds because init makes job_ a VideoAnalyserMgr, so job_ must not be
// given another type.
VideoAnalyserMgr& analyser(const std::shared_ptr<CustomThread>& job) {
    return static_cast<VideoAnalyserMgr&>(*job);
}

}  // namespace

std::shared_ptr<UxVideoAnalyserMgr> UxVideoAnalyserMgr::init(const std::string& modelPath,
                                                             bool cpu) {
    const auto runner = endOnMainThread(new UxVideoAnalyserMgr);
    runner->job_ = std::make_shared<VideoAnalyserMgr>(std::make_shared<IOSEventReporter>(runner),
                                                      modelPath, cpu);
    return runner;
}

void UxVideoAnalyserMgr::setJobs(const std::vector<std::shared_ptr<UxJobDesc>>& descs, int step,
                                 int odStep) {
    descs_ = descs;
    // A step below 1 would select no frames sensibly; 1 takes every one.
    step_ = std::max(step, 1);
    odStep_ = std::max(odStep, 1);
}

bool UxVideoAnalyserMgr::startJob() {
    // Named in full to get the base's way of stopping, not the override below.
    UxThreadJobRunner::stopJob();
    return analyser(job_).startAnalyse(parseJobDesc(descs_), step_, odStep_);
}

void UxVideoAnalyserMgr::stopJob() {
    // Goes past UxThreadJobRunner's own stopJob to the one of UxJobRunner, then asks the analyser
    // to stop.
    UxJobRunner::stopJob();
    analyser(job_).stopAnalyse();
}

std::vector<UxAVSegment> UxVideoAnalyserMgr::findBestSegments(int input, int count,
                                                              int64_t maxDur) const {
    return toOCClipSegment(analyser(job_).findBestSegments(input, count, usableDuration(maxDur)));
}

std::vector<UxAVSegment> UxVideoAnalyserMgr::findFixDurBestSegments(
    const std::vector<int64_t>& durations) const {
    std::vector<int64_t> usable;
    for (const int64_t duration : durations) usable.push_back(usableDuration(duration));
    return toOCClipSegment(analyser(job_).findBestFixDurSegments(usable));
}
