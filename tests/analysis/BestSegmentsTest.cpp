/*
 * Checks how highlights are picked from videos, using films made up in memory. The film helper
 * fills a VideoClipFeatures with scene and blur scores three times a second, and show adds
 * somebody to look at. The tests go from the scenes and objects of one film to sharing segments
 * among several inputs and ranking candidates. Times are in microseconds, and the expected values
 * depend on the sample spacing of the helpers.
 */
#include "kestrom/analysis/moments/BestSegments.h"

#include <gtest/gtest.h>

#include <random>

namespace duzevuzuve {
namespace {

constexpr int64_t kSecond = 1000000;
// Integer division makes this 333333, so second 8 lands at 24 * 333333 = 7999992. Cuts are placed
// by the same product; at a plain 8 * kSecond their score would get a key of its own beside the
// sample.
constexpr int64_t kSample = kSecond / 3;

// A calm and sharp film with changes at some seconds: cuts, and weaker ones.
std::shared_ptr<VideoClipFeatures> film(int seconds, const std::vector<int>& cuts = {},
                                        const std::vector<int>& changes = {}) {
    const auto features = std::make_shared<VideoClipFeatures>();
    for (int i = 0; i <= seconds * 3; ++i) {
        features->sceneScores[0][i * kSample] = 0;
        features->blurScores[i * kSample] = 1;
    }
    for (const int second : cuts) features->sceneScores[0][second * 3 * kSample] = 50;
    for (const int second : changes) features->sceneScores[0][second * 3 * kSample] = 5;
    // Comes last, so that the totals take in the cuts and changes.
    features->updateTotalSceneScore();
    return features;
}

// Where somebody is seen, looked at twice a second.
void show(VideoClipFeatures& features, int seconds, const AVTimeRange& somebody) {
    for (int64_t time = 0; time <= seconds * kSecond; time += kSecond / 2) {
        // Looked up before the range check, so that a look which finds nobody still leaves an
        // entry at its time.
        VisualObject& object = features.visualObjects[time];
        if (!somebody.isInRange(time)) continue;
        object.classId = 0;
        object.details.resize(1);
        object.score = 0.5f;
    }
}

std::vector<int> indexes(const std::vector<ClipSegment>& segments) {
    std::vector<int> result;
    for (const ClipSegment& segment : segments) result.push_back(segment.index);
    return result;
}

// Rounds to the nearest tenth of a second, because the sample grid misses whole seconds slightly:
// 2999997 gives 30, as 3000000 does.
int64_t tenths(int64_t time) {
    return (time + 50000) / 100000;
}

TEST(VideoClipFeaturesTest, FindsScenes) {
    const struct {
        const char* name;
        int seconds;
        std::vector<int> cuts;
        size_t scenes;
    } kFilms[] = {
        {"one scene", 10, {}, 1},
        {"two", 20, {8}, 2},
        {"a short rest", 60, {58}, 1},
        {"a long rest", 60, {54}, 2},
        {"a short one of a short film", 5, {3}, 2},
        {"cuts in quick succession", 10, {4, 5}, 2},
        {"too short", 0, {}, 0},
    };
    // A rest of two seconds makes no scene of its own after 58 of 60 seconds, but does after 3 of
    // 5, so what counts as too short depends on the film's length.
    for (const auto& [name, seconds, cuts, scenes] : kFilms)
        EXPECT_EQ(film(seconds, cuts)->getScenesRange().size(), scenes) << name;
}

TEST(VideoClipFeaturesTest, FollowsTheObjects) {
    const auto features = film(20);
    show(*features, 20, {12 * kSecond, 16 * kSecond});
    const AVTimeRange whole(0, 20 * kSecond);
    // Looks come every half second. The range found for 3 seconds is 3.5 long and still lies
    // within the 12 to 16 where somebody is seen.
    const VideoSegment segment = features->findBestObjectRange(whole, 3 * kSecond);
    EXPECT_EQ(segment.bestRange, AVTimeRange(12 * kSecond, 15 * kSecond + kSecond / 2));
    EXPECT_EQ(segment.objects.ratio, 1);
    // Nothing to follow, or all of it.
    EXPECT_EQ(film(20)->findBestObjectRange(whole, 3 * kSecond).bestRange, whole);
    EXPECT_EQ(features->findBestObjectRange(whole, 30 * kSecond).bestRange, whole);
}

TEST(BestSegmentsTest, TakesMoreFromLongFilms) {
    const std::vector<AnalysedInput> inputs = {
        {"long", {0, 60 * kSecond}, film(60, {}, {20, 40})},
        {"short", {0, 10 * kSecond}, film(10)},
        {"still", {0, 0}, nullptr},
    };
    const auto five = findBestFixDurSegments(inputs, std::vector<int64_t>(5, 5 * kSecond));
    // Five places for three inputs: the short film and the still, which has no features, get one
    // each, and the long film the other three.
    EXPECT_EQ(indexes(five), (std::vector{0, 0, 0, 1, 2}));
    for (size_t i = 1; i < 3; ++i)
        EXPECT_GE(five[i].range.getStartUs(), five[i - 1].range.getEndUs());
    // Lengths go by place; what is missing comes again.
    const std::vector<int64_t> durations = {2 * kSecond, 7 * kSecond, 3 * kSecond, kSecond,
                                            kSecond,     kSecond,     4 * kSecond};
    // Indexes count within the list passed here, so the short film is now 0 and the still 1. The
    // film's places ask for 2, 3, 1 and 4 seconds, together just its length of 10.
    const auto seven = findBestFixDurSegments({inputs[1], inputs[2]}, durations);
    EXPECT_EQ(indexes(seven), (std::vector{0, 1, 0, 1, 0, 1, 0}));
    for (const size_t i : {0, 2, 4, 6})
        EXPECT_EQ(tenths(seven[i].range.getDuration()), tenths(durations[i]));
}

TEST(BestSegmentsTest, FallsBackToTheWholeInput) {
    const std::vector<AnalysedInput> inputs = {{"film", {2 * kSecond, 30 * kSecond}, film(0)}};
    // A film of zero seconds has no scene, so one segment is cut from the start of the input's
    // range, 2 to 2 + 8 seconds.
    const auto segments = findBestSegments(inputs, 0, 3, 8 * kSecond);
    ASSERT_EQ(segments.size(), 1U);
    EXPECT_EQ(segments[0].range, AVTimeRange(2 * kSecond, 10 * kSecond));
    EXPECT_TRUE(findBestSegments(inputs, 1, 1, kSecond).empty());
    EXPECT_TRUE(findBestSegments(inputs, -1, 1, kSecond).empty());
}

// Though which of two is better isn't an order.
TEST(BestSegmentsTest, RanksWhateverItGets) {
    std::mt19937 random(1);
    const auto share = [&] { return double(random() % 1000) / 1000; };
    std::vector<VideoSegment> segments(500);
    for (VideoSegment& segment : segments) {
        segment.targetDuration = 5 * kSecond;
        segment.range = segment.bestRange = {0, int64_t(share() * 1e7)};
        segment.smooth = random() % 2;
        segment.blur = {share() * 30, share()};
        segment.objects = {{share(), share()}, random() % 2 ? share() : 0};
    }
    const std::vector<VideoSegment> ranked = rankSegments(segments);
    ASSERT_EQ(ranked.size(), segments.size());
    // Looks at neighbours only, and apart for each side of the ratio 0.1, because segments further
    // apart may well contradict the ranking.
    for (const bool withObjects : {true, false}) {
        const VideoSegment* better = nullptr;
        for (const VideoSegment& segment : ranked) {
            if ((segment.objects.ratio >= 0.1) != withObjects) continue;
            EXPECT_FALSE(better && segment.excellentThan(*better));
            better = &segment;
        }
    }
}

}  // namespace
}  // namespace duzevuzuve
