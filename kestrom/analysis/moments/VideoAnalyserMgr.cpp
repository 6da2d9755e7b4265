/*
 * Analyses a list of films one after another on its own thread and answers which of their moments
 * are best. startAnalyse() takes the first input of each job and starts the thread, which finds
 * where the inputs end, measures those worth it and publishes the results together. Both queries
 * read that published set and leave the choice to the functions of the same names in BestSegments.
 */
#include "kestrom/analysis/moments/VideoAnalyserMgr.h"

#include <algorithm>

#include "kestrom/analysis/moments/VideoAnalyser.h"
#include "kestrom/core/TimeCost.h"
#include "kestrom/media/demux/SourceType.h"

namespace duzevuzuve {
namespace {

// A still picture has no best moment, nor has what lasts no longer than one. A film that can't be
// opened has no length either, but somebody must hear of that.
bool isWorthAnalysing(const JobInput& input, const AVTimeRange& range) {
    constexpr int64_t kMoment = 100000;
    if (range.getDuration() > kMoment) return true;
    return !input.info.valid && !input.path.empty() && !isImageSource(input.path);
}

}  // namespace

VideoAnalyserMgr::VideoAnalyserMgr(std::shared_ptr<EventReporter> reporter,
                                   const std::string& model, bool cpu)
    : reporter_(std::move(reporter), *this), model_(model), cpu_(cpu) {
    threadName_ = "vanalyse";
}

bool VideoAnalyserMgr::startAnalyse(const std::vector<JobDesc>& descs, int step, int odStep) {
    // Comes before the lists change, because the thread of an earlier run reads them as well.
    releaseHandleThread();
    inputs_.clear();
    // A job without inputs still takes a place, so that an index into the results matches the
    // caller's list.
    for (const JobDesc& desc : descs)
        inputs_.push_back(desc.inputs.empty() ? JobInput() : desc.inputs.front());
    step_ = step;
    odStep_ = odStep;
    return startThread();
}

void VideoAnalyserMgr::threadLoopInternal() {
    const TimeCost cost("VideoAnalyserMgr cost");
    reporter_.restart();
    Results results = probeInputs();
    analyseInputs(results);
    results_.set(std::make_shared<Results>(std::move(results)));
    reporter_.complete();
}

VideoAnalyserMgr::Results VideoAnalyserMgr::probeInputs() {
    Results results;
    for (JobInput& input : inputs_) {
        input.trim.setRange(std::max<int64_t>(input.trim.getStartUs(), 0), input.trim.getEndUs());
        // Once told to quit, the rest are no longer probed, and their ends stay as they were asked
        // for.
        const int64_t end = isQuit() ? input.trim.getEndUs() : input.getRealEnd();
        // Without features an input still counts: the choice then offers its whole range.
        results.push_back({input.path, {input.trim.getStartUs(), end}, nullptr});
    }
    return results;
}

void VideoAnalyserMgr::analyseInputs(Results& results) {
    if (isQuit()) return;  // perhaps before every film's end was known
    std::vector<size_t> films;
    int64_t total = 0;
    for (size_t i = 0; i < results.size(); ++i) {
        if (!isWorthAnalysing(inputs_[i], results[i].range)) continue;
        films.push_back(i);
        total += results[i].range.getDuration();
    }
    // With nothing to measure, the network isn't set up at all.
    if (films.empty()) return;

    YoloObjDetTaskRunner::getTaskRunner().setModel(model_, cpu_);
    const YoloObjDetTaskMgr idle(kOrientation0);  // keeps the network loaded between the films
    idle->stop();
    int64_t done = 0;
    const auto report = [&](int64_t position) {
        // Progress runs over all films together: with films of 10 s and 20 s, 5 s into the second
        // is 15 of 30. A position beyond the planned end is held at the total.
        reporter_.reportProgress(kPlayPosition, std::min(done + position, total), total);
    };
    for (const size_t i : films) {
        VideoAnalyser analyser(inputs_[i], step_, odStep_, [this] { return isQuit(); });
        const std::string error = analyser.analyze(report);
        // Leaves before the features are stored, since a cancelled analysis returns no error and
        // would look complete.
        if (isQuit()) return;
        // One film's failure doesn't stop the others, and what was measured before it is kept.
        if (!error.empty()) reporter_.reportFailure(error);
        results[i].features = analyser.features();
        done += results[i].range.getDuration();
        // As the film's length has just been added, this reports its end, even if reading stopped
        // early.
        report(0);
    }
}

std::vector<ClipSegment> VideoAnalyserMgr::findBestSegments(int index, int count,
                                                            int64_t maxDuration) const {
    return duzevuzuve::findBestSegments(*results_.get(), index, count, maxDuration);
}

std::vector<ClipSegment> VideoAnalyserMgr::findBestFixDurSegments(
    const std::vector<int64_t>& durations) const {
    return duzevuzuve::findBestFixDurSegments(*results_.get(), durations);
}

}  // namespace duzevuzuve
