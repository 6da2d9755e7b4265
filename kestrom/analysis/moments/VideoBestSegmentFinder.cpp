/*
 * Picks the best moments of a film from its measured features. The film is cut into scenes and
 * each scene into calm and restless stretches, which give at most one candidate each. The best
 * candidate of each scene is ranked against the others, and the list is cut to count. Only then
 * are short winners widened, so the ranking sees the moments as they were measured. The features
 * must be complete by then, the total scene scores included.
 */
#include "kestrom/analysis/moments/VideoBestSegmentFinder.h"

#include <algorithm>
#include <cmath>

#include "kestrom/analysis/moments/SampleRuns.h"

namespace duzevuzuve {
namespace {

using Sample = VideoClipFeatures::Scores::value_type;

// Both ends count: a sample right at the end of the range is taken too.
std::vector<Sample> samplesIn(const VideoClipFeatures::Scores& scores, const AVTimeRange& range) {
    return {scores.lower_bound(range.getStartUs()), scores.upper_bound(range.getEndUs())};
}

Spread measureBlur(const VideoClipFeatures::Scores& scores, const AVTimeRange& range) {
    std::vector<double> values;
    for (const Sample& sample : samplesIn(scores, range)) values.push_back(sample.second);
    return values.empty() ? Spread{4, 4} : Spread::of(values);  // not known: rather blurred
}

// How far a sample and its neighbours lie from their mean.
double unsteadiness(const Sample* sample) {
    // Reads one sample to either side, so the first and last of a list mustn't be passed. For 2, 3
    // and 7 the mean is 4 and the result 3.
    const double before = sample[-1].second, here = sample->second, after = sample[1].second;
    const double mean = (before + here + after) / 3;
    return std::max({std::abs(before - mean), std::abs(here - mean), std::abs(after - mean)});
}

}  // namespace

std::vector<AVTimeRange> VideoBestSegmentFinder::findBestSegments(int count) const {
    std::vector<VideoSegment> best;
    for (const AVTimeRange& scene : findScenes(count)) {
        const std::vector<VideoSegment> candidates = rankSegments(findCandidates(scene));
        if (!candidates.empty()) best.push_back(candidates.front());
    }
    best = rankSegments(std::move(best));
    if (best.size() > size_t(std::max(count, 1))) best.resize(size_t(std::max(count, 1)));
    std::vector<AVTimeRange> ranges;
    for (const VideoSegment& segment : best) ranges.push_back(widen(segment));
    return ranges;
}

// Long scenes are split where they change most, until there are enough.
std::vector<AVTimeRange> VideoBestSegmentFinder::findScenes(int count) const {
    std::vector<AVTimeRange> scenes = features_.getScenesRange();
    const int64_t shortest = std::max<int64_t>(duration_, 2000000);
    while (!scenes.empty() && int64_t(scenes.size()) < count) {
        const auto longest = std::max_element(
            scenes.begin(), scenes.end(),
            [](const auto& a, const auto& b) { return a.getDuration() < b.getDuration(); });
        if (longest->getDuration() < 2 * shortest) break;
        const auto halves = features_.splitTwoRange(*longest, shortest + shortest / 2);
        if (halves.empty()) break;
        *longest = halves[1];
        // The later half has taken the place of the longest scene, so the earlier one goes in
        // before it and the scenes stay in time order.
        scenes.insert(longest, halves[0]);
    }
    return scenes;
}

// One for each stretch of the scene that is calm all over, and for each that lies between these.
std::vector<VideoSegment> VideoBestSegmentFinder::findCandidates(const AVTimeRange& scene) const {
    std::vector<VideoSegment> candidates;
    const auto add = [&](const AVTimeRange& stretch, bool smooth) {
        constexpr int64_t kTooShort = 1000000;
        if (stretch.getDuration() <= kTooShort) return;
        VideoSegment segment = features_.findBestObjectRange(stretch, duration_);
        segment.scene = scene;
        segment.smooth = smooth;
        segment.blur = measureBlur(features_.blurScores, segment.bestRange);
        candidates.push_back(segment);
    };
    int64_t done = scene.getStartUs();
    for (const AVTimeRange& stretch : findSmoothStretches(scene)) {
        // A scene from 0 to 10 s that is calm from 3 to 6 s is tried as 0 to 3, 3 to 6 and 6 to 10
        // s. A stretch of a second or less gives nothing, but done still moves past it.
        add({done, stretch.getStartUs()}, false);
        add(stretch, true);
        done = stretch.getEndUs();
    }
    add({done, scene.getEndUs()}, false);
    return candidates;
}

std::vector<AVTimeRange> VideoBestSegmentFinder::findSmoothStretches(
    const AVTimeRange& scene) const {
    const std::vector<Sample> samples = samplesIn(features_.blurScores, scene);
    const double threshold = features_.getSmoothThrehold();
    SampleRuns runs;
    for (size_t i = 1; i + 1 < samples.size(); ++i) {
        if (unsteadiness(&samples[i]) >= threshold) {
            runs.cut();
            continue;
        }
        // The outermost samples lack a neighbour, so each goes along with the one next to it. If
        // only the third of five is unsteady, the first two and the last two form the runs.
        if (i == 1) runs.add(samples[0].first);
        runs.add(samples[i].first);
        if (i + 2 == samples.size()) runs.add(samples[i + 1].first);
    }
    runs.cut();
    return runs.ranges();
}

// A short moment takes in what is around it, first of its stretch and then of its scene.
AVTimeRange VideoBestSegmentFinder::widen(const VideoSegment& segment) const {
    constexpr int64_t kCloseEnough = 500000;
    AVTimeRange range = segment.bestRange;
    for (const AVTimeRange& parent : {segment.range, segment.scene})
        if (range.getDuration() < duration_ - kCloseEnough)
            range = expandToParentRange(range, parent);
    return range;
}

// Grows the range by the same amount at both ends, moves it back if it passes the parent's end,
// and cuts off what lies before the parent's start. For 5 s, a range of 4 to 6 s in a parent of 3
// to 6 s becomes 2.5 to 7.5 s, then 1 to 6 s, then 3 to 6 s.
AVTimeRange VideoBestSegmentFinder::expandToParentRange(AVTimeRange range,
                                                        const AVTimeRange& parent) const {
    const int64_t missing = (duration_ - range.getDuration()) / 2;
    range.expandRange(missing, missing);
    range.shiftRange(std::min<int64_t>(parent.getEndUs() - range.getEndUs(), 0));
    return {std::max(range.getStartUs(), parent.getStartUs()), range.getEndUs()};
}

}  // namespace duzevuzuve
