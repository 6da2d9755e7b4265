/*
 * Picks time ranges out of analysed inputs, either several from one input or one for each wanted
 * duration over all of them. rankMoments() lists an input's moments with the best first and falls
 * back on the whole input, so it never returns an empty list. For fixed durations,
 * calculateSegCount() first shares out how many moments each input should give; the ranked lists
 * are then drawn from in turn, sorted by time, repeated if too few, and fitted to their durations.
 */
#include "kestrom/analysis/moments/BestSegments.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "kestrom/analysis/moments/VideoBestSegmentFinder.h"

namespace duzevuzuve {
namespace {

// The best first.
std::vector<ClipSegment> rankMoments(const std::vector<AnalysedInput>& inputs, int index, int count,
                                     int64_t duration) {
    const AnalysedInput& input = inputs[size_t(index)];
    std::vector<ClipSegment> moments;
    if (input.features) {
        const VideoBestSegmentFinder finder(*input.features, duration);
        for (const AVTimeRange& range : finder.findBestSegments(count))
            moments.push_back({index, input.file, range, int(moments.size())});
    }
    if (moments.empty()) moments.push_back({index, input.file, input.range, 0, false});
    return moments;
}

void sortByTime(std::vector<ClipSegment>& segments) {
    std::sort(segments.begin(), segments.end(), [](const ClipSegment& a, const ClipSegment& b) {
        return std::pair(a.index, a.range.getStartUs()) < std::pair(b.index, b.range.getStartUs());
    });
}

void cutTo(ClipSegment& segment, int64_t duration) {
    const int64_t start = segment.range.getStartUs();
    // Shortens from the end only; a segment that is shorter already stays as it is.
    if (segment.range.getDuration() > duration) segment.range.setRange(start, start + duration);
}

// How much one more moment is wanted from an input that gives `count` already: first from those
// with the most room, then from those that give the fewest.
auto wish(int64_t length, int count, int total, int64_t duration) {
    // Room halves with each moment already given. For 60 s of film and moments of 5 s, it is 6 at
    // a count of 1, 3 at 2 and 1 at 3, so free room is used up at the third.
    const auto room = int64_t(double(length) / std::ldexp(double(duration), count));
    const int64_t free = std::max<int64_t>(std::min<int64_t>(total, room) - count, 0);
    const int64_t closeRoom = length / (3 * duration / 2);
    // Tuples compare from left to right, so a later value matters only when those before it are
    // equal. The length settles what is left.
    return std::tuple(free, free > 0 ? -count : 0, std::max<int64_t>(room - count, 0),
                      std::max<int64_t>(closeRoom - count, 0), length);
}

// How many moments to take from each input: one, and more from those that are long.
std::vector<int> calculateSegCount(const std::vector<AnalysedInput>& inputs, int wanted,
                                   int64_t duration) {
    std::vector<int> counts(inputs.size(), 1);
    std::vector<size_t> analysed;
    for (size_t i = 0; i < inputs.size(); ++i)
        if (inputs[i].features) analysed.push_back(i);
    if (analysed.empty()) return counts;
    // Inputs without features give one segment each, and the analysed ones share the rest. With 5
    // wanted, 2 analysed and 1 not, the total is 4, which leaves two rounds below.
    const int total = std::max(wanted - int(inputs.size() - analysed.size()), 1);
    const auto wishOf = [&](size_t i) {
        return wish(inputs[i].features->getDuration(), counts[i], total, duration);
    };
    for (int left = total - int(analysed.size()); left > 0; --left) {
        ++counts[*std::max_element(analysed.begin(), analysed.end(),
                                   [&](size_t a, size_t b) { return wishOf(a) < wishOf(b); })];
    }
    return counts;
}

}  // namespace

std::vector<ClipSegment> findBestSegments(const std::vector<AnalysedInput>& inputs, int index,
                                          int count, int64_t maxDuration) {
    if (index < 0 || size_t(index) >= inputs.size()) return {};
    std::vector<ClipSegment> segments = rankMoments(inputs, index, count, maxDuration);
    sortByTime(segments);
    for (ClipSegment& segment : segments) cutTo(segment, maxDuration);
    return segments;
}

std::vector<ClipSegment> findBestFixDurSegments(const std::vector<AnalysedInput>& inputs,
                                                const std::vector<int64_t>& durations) {
    if (inputs.empty() || durations.empty()) return {};
    // Moments are looked for at the longest duration, because which segment gets which duration is
    // known only after sorting.
    const int64_t longest = *std::max_element(durations.begin(), durations.end());
    const std::vector<int> counts = calculateSegCount(inputs, int(durations.size()), longest);
    std::vector<std::vector<ClipSegment>> ranked;
    for (size_t i = 0; i < inputs.size(); ++i)
        ranked.push_back(rankMoments(inputs, int(i), counts[i], longest));

    // The best of each input, then the second best of each, and so on.
    std::vector<ClipSegment> chosen;
    // With more inputs than durations, the later inputs give nothing.
    for (size_t place = 0; place < durations.size(); ++place)
        for (const auto& moments : ranked)
            if (place < moments.size() && chosen.size() < durations.size())
                chosen.push_back(moments[place]);
    sortByTime(chosen);
    // Starts over from the front: three segments for five durations become 0, 1, 2, 0, 1. There is
    // at least one to repeat, as no ranked list is empty.
    for (size_t i = 0; chosen.size() < durations.size(); ++i)
        chosen.push_back(ClipSegment(chosen[i]));

    for (size_t i = 0; i < chosen.size(); ++i) {
        constexpr int64_t kMuchLonger = 500000;
        ClipSegment& segment = chosen[i];
        // A found moment implies that its input has features. For a duration of 3 s, one of 4 s is
        // narrowed by its objects first, while one of 3.4 s just loses its end.
        if (segment.found && segment.range.getDuration() > durations[i] + kMuchLonger) {
            const VideoClipFeatures& features = *inputs[size_t(segment.index)].features;
            segment.range = features.findBestObjectRange(segment.range, durations[i]).bestRange;
        }
        cutTo(segment, durations[i]);
    }
    return chosen;
}

}  // namespace duzevuzuve
