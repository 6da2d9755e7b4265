/*
 * Turns the samples measured in one film into scenes, places to split them, a limit for calm
 * stretches, and the part of a stretch that shows its objects best. updateTotalSceneScore has to
 * run after the last measurement and before splitTwoRange, which finds no change while the totals
 * are empty. The other queries read the measured values directly and change nothing, so their
 * order is free.
 */
#include "kestrom/analysis/moments/VideoClipFeatures.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "kestrom/analysis/moments/SampleRuns.h"
#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {
namespace {

void printScores(const char* name, const VideoClipFeatures::Scores& scores) {
    for (const auto& [time, score] : scores)
        av_log(nullptr, AV_LOG_INFO, "%s[%f]=%f\n", name, double(time) / 1e6, score);
}

struct ObjectSample {
    int64_t time;
    bool present;
    double score;
};

// The scores cover only samples that show an object, the ratio all of them: if two of four do,
// with 0.6 and 0.8, the mean is 0.7 and the ratio 0.5. The count must be above 0.
ObjectPresence presence(const ObjectSample* samples, size_t count) {
    std::vector<double> scores;
    for (size_t i = 0; i < count; ++i)
        if (samples[i].present) scores.push_back(samples[i].score);
    return {Spread::of(scores), double(scores.size()) / double(count)};
}

}  // namespace

void VideoClipFeatures::updateTotalSceneScore() {
    totalSceneScore.clear();
    for (const Scores& scores : sceneScores) {
        for (const auto& [time, score] : scores) {
            double& total = totalSceneScore.try_emplace(time, score).first->second;
            total = std::min(total, score);
        }
    }
}

void VideoClipFeatures::printFeatures() const {
    if (av_log_get_level() < AV_LOG_INFO) return;
    printScores("totalSceneScore", totalSceneScore);
    printScores("blurScores", blurScores);
    printVisualObjects(visualObjects);
}

int64_t VideoClipFeatures::getDuration() const {
    const Scores& samples = sceneScores[0];
    return samples.empty() ? 0 : samples.rbegin()->first - samples.begin()->first;
}

std::vector<AVTimeRange> VideoClipFeatures::getScenesRange() const {
    SampleRuns runs;
    for (const auto& [time, score] : sceneScores[0]) {
        // The cut comes first, so the sample that changed opens the new scene.
        if (score > kSceneThreshold) runs.cut();
        runs.add(time);
    }
    runs.cut();
    std::vector<AVTimeRange> scenes = runs.ranges();
    // What is left at the end is often no more than that: a camera that is put away.
    constexpr int64_t kShortEnd = 5000000;
    if (scenes.size() > 1) {
        const int64_t last = scenes.back().getDuration();
        // In 12 s of film a last scene of 4 s goes, while one of 5 s stays, as three times that is
        // more than the whole.
        if (last <= kShortEnd && last * 3 <= std::max<int64_t>(getDuration(), 1000000))
            scenes.pop_back();
    }
    return scenes;
}

std::vector<AVTimeRange> VideoClipFeatures::splitTwoRange(const AVTimeRange& range,
                                                          int64_t minDuration) const {
    const AVTimeRange inner(range.getStartUs() + minDuration, range.getEndUs() - minDuration);
    const auto end = totalSceneScore.upper_bound(inner.getEndUs());
    auto strongest = end;
    double most = 0;
    for (auto at = totalSceneScore.upper_bound(inner.getStartUs()); at != end; ++at) {
        if (at->second <= most) continue;
        most = at->second;
        strongest = at;
    }
    if (strongest == end) return {};
    // The first part ends one sample before the change, so the two share no sample.
    const auto before = strongest == totalSceneScore.begin() ? strongest : std::prev(strongest);
    return {{range.getStartUs(), before->first}, {strongest->first, range.getEndUs()}};
}

// At 1280 x 720, 30 frames and 3500 kbit a second the limit is 0.7. Four times the pixels need
// twice the bits for the same limit. Eight times the bits alone would halve it to 0.35, which is
// raised to 0.55.
double VideoClipFeatures::getSmoothThrehold() const {
    constexpr double kUsualSize = 1280 * 720, kUsualRate = 30, kUsualKiloBits = 3500;
    const double size = double(width) * height / kUsualSize;
    const double kiloBits = double(bitRate / 1000) / std::sqrt(frameRate / kUsualRate * size);
    return std::clamp(0.7 / std::cbrt(kiloBits / kUsualKiloBits), 0.55, 0.95);
}

VideoSegment VideoClipFeatures::findBestObjectRange(const AVTimeRange& range,
                                                    int64_t targetDuration) const {
    VideoSegment segment;
    segment.targetDuration = targetDuration;
    segment.range = segment.bestRange = range;

    std::vector<ObjectSample> samples;
    const auto end = visualObjects.upper_bound(range.getEndUs());
    for (auto at = visualObjects.lower_bound(range.getStartUs()); at != end; ++at) {
        const VisualObject& object = at->second;
        samples.push_back(
            {at->first, object.classId >= 0 && !object.details.empty(), object.score});
    }
    if (samples.size() == 1) segment.objects = {{samples[0].score, 0}, 0.4};
    if (samples.size() < 2) return segment;

    const int64_t length = samples.back().time - samples.front().time;
    // Counts how many average gaps between samples fit in the target. With 11 samples over 10 s
    // and a target of 3 s that is 3, so the window has 5 samples. No two samples share a time, so
    // length is above 0.
    const size_t steps =
        size_t(std::min(targetDuration, length) * int64_t(samples.size() - 1) / length);
    const size_t window = std::min(steps + 2, samples.size());
    for (size_t first = 0; first + window <= samples.size(); ++first) {
        const ObjectPresence objects = presence(&samples[first], window);
        // The first window is taken whatever its worth. Later ones must beat the best so far, so
        // the earliest of equals stays.
        if (first > 0 && objects.worth() <= segment.objects.worth()) continue;
        segment.objects = objects;
        segment.bestRange = {samples[first].time, samples[first + window - 1].time};
    }
    return segment;
}

}  // namespace duzevuzuve
