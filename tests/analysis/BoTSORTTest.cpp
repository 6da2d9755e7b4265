/*
 * Checks the tracker from its parts up to whole runs: pairing by cost, distances by looks and
 * overlap, class votes and motion filters, then sequences of frames. The sequences feed made-up
 * detections to one BoTSORT and compare the ids it returns with those of an earlier frame. The
 * tracker keeps its state between calls, so the order and number of frames decide what is
 * expected. Among the sequences, only the crossing squares use a network for looks.
 */
#include "kestrom/analysis/tracking/BoTSORT.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <numeric>
#include <random>

#include "kestrom/analysis/tracking/lapjv.h"
#include "tests/support/ColourNetworks.h"

namespace botsort {
namespace {

const cv::Mat kFrame(360, 640, CV_8UC3, cv::Scalar(0, 0, 0));

Detection found(float x, float y, float confidence = 0.9f, int classId = 0) {
    return {Box(x, y, 40, 40), classId, confidence};
}

std::vector<int> idsOf(const TrackList& tracks) {
    std::vector<int> result;
    for (const auto& track : tracks) result.push_back(track->id());
    return result;
}

// One frame of a tracker's life.
TrackList see(BoTSORT& tracker, std::vector<Detection> detections, const cv::Mat& frame = kFrame) {
    // The detections are a copy of the caller's, because track takes them by reference and moves
    // their boxes into the frame.
    return tracker.track(detections, frame);
}

// The lowest total, pairs left alone costing half the limit on each side.
double bruteForce(const CostMatrix& cost, float limit) {
    const int rows = static_cast<int>(cost.rows()), all = rows + static_cast<int>(cost.cols());
    // The first entries give each row its column, and values from cols() up mean that the row
    // stays alone. Starting sorted lets next_permutation reach every order, at most 7! = 5040 for
    // 4 rows and 3 columns.
    std::vector<int> order(all);
    std::iota(order.begin(), order.end(), 0);
    double best = 1e9;
    do {
        double total = 0;
        int matched = 0;
        for (int i = 0; i < rows; ++i) {
            if (order[i] >= cost.cols()) continue;
            total += cost(i, order[i]);
            ++matched;
        }
        // Each match takes two off the number left alone. With 2 rows, 3 columns and one match, 3
        // stay alone and at a limit of 0.7 add 3 * 0.7 / 2 = 1.05. A pair thus pays off only below
        // the limit.
        best = std::min(best, total + (all - 2 * matched) * limit / 2.0);
    } while (std::next_permutation(order.begin(), order.end()));
    return best;
}

TEST(AssociationTest, FindsTheCheapestPairs) {
    std::mt19937 random(3);
    for (int round = 0; round < 300; ++round) {
        // Few different costs, so that many pairs are equal.
        const int steps = round % 2 ? 5 : 1000;
        // Either size can be zero, so that matrices without rows or columns are tried too.
        CostMatrix cost(random() % 5, random() % 4);
        for (float& value : cost.reshaped()) value = static_cast<float>(random() % steps) / steps;
        const AssociationData pairs = linear_assignment(cost, 0.7f);
        double total =
            static_cast<double>(pairs.unmatchedTracks.size() + pairs.unmatchedDetections.size()) *
            0.7f / 2;
        for (const auto& [track, detection] : pairs.matches) {
            EXPECT_LE(cost(track, detection), 0.7f);
            total += cost(track, detection);
        }
        // The counts have to add up: what isn't in a match must be listed as alone.
        EXPECT_EQ(pairs.matches.size() + pairs.unmatchedTracks.size(), size_t(cost.rows()));
        EXPECT_EQ(pairs.matches.size() + pairs.unmatchedDetections.size(), size_t(cost.cols()));
        // Compares totals and not pairs, because equal costs allow several best pairings.
        EXPECT_NEAR(total, bruteForce(cost, 0.7f), 1e-5) << cost;
    }
    for (int round = 0; round < 50; ++round) {  // square, and nobody stays alone
        Eigen::MatrixXd cost(7, 7);
        // Whole numbers, so that the sums are exact and can be compared for equality. The first
        // round draws only 0 and 1, which gives many ties.
        for (double& value : cost.reshaped()) value = random() % (round + 2);
        const std::vector<int> columns = lapjv_internal(cost);
        std::vector<int> order(7);
        std::iota(order.begin(), order.end(), 0);
        EXPECT_TRUE(std::is_permutation(order.begin(), order.end(), columns.begin()));
        const auto total = [&](const std::vector<int>& order) {
            double sum = 0;
            for (int i = 0; i < 7; ++i) sum += cost(i, order[i]);
            return sum;
        };
        double best = 1e9;
        do {
            best = std::min(best, total(order));
        } while (std::next_permutation(order.begin(), order.end()));
        EXPECT_EQ(total(columns), best);
    }
}

TEST(AssociationTest, MasksWhatHasNoLooks) {
    // A zero vector has no direction to compare, so its pair is marked with 1 in the mask, while
    // the pair of equal features has 0 there.
    const Feature red = Feature::Unit(0), nothing = Feature::Zero();
    const TrackList tracks = {std::make_shared<Track>(Box(0, 0, 9, 9), 1.f, 0, &red)};
    const TrackList detections = {std::make_shared<Track>(Box(0, 0, 9, 9), 1.f, 0, &red),
                                  std::make_shared<Track>(Box(0, 0, 9, 9), 1.f, 0, &nothing)};
    for (const char* metric : {"euclidean", "cosine"}) {
        const MaskedCost looks = embedding_distance(tracks, detections, 0.25f, metric);
        EXPECT_NEAR(looks.cost(0, 0), 0, 1e-4);
        EXPECT_EQ(looks.mask(0, 0), 0);
        EXPECT_EQ(looks.mask(0, 1), 1);
    }
    EXPECT_THROW(embedding_distance(tracks, detections, 1, "manhattan"), std::invalid_argument);
    const CostMatrix boxes = iou_distance(tracks, detections);
    EXPECT_EQ(boxes(0, 0), 0);
    // One column of pixels in common, of 19.
    const TrackList beside = {std::make_shared<Track>(Box(9, 0, 9, 9), 1.f, 0, nullptr)};
    // Both edge pixels count: columns 0 to 9 and 9 to 18 share one of 19, which makes the cost
    // about 0.947.
    EXPECT_NEAR(iou_distance(tracks, beside)(0, 0), 1 - 1 / 19.f, 1e-6);
}

TEST(TrackTest, VotesForTheClassByWholePoints) {
    const bot_kalman::KalmanFilter filter(1 / 30.0);
    Track track(Box(10, 10, 20, 20), 0.9f, 2, nullptr);
    track.activate(filter, 1);
    track.update(filter, Track(Box(10, 10, 20, 20), 0.8f, 5, nullptr), 2);
    // Summed confidences would keep class 2, with 0.9 against 0.8, so this result tells the two
    // ways of voting apart.
    EXPECT_EQ(track.get_class_id(), 5);
    track.update(filter, Track(Box(10, 10, 20, 20), 0.9f, 2, nullptr), 3);
    EXPECT_EQ(track.get_class_id(), 2);
}

TEST(KalmanFilterTest, FollowsAMovingBox) {
    const bot_kalman::KalmanFilter steady(0.1);
    const acc_kalman::KalmanFilter slowing(0.1);
    for (const KalmanFilterBase* filter :
         std::initializer_list<const KalmanFilterBase*>{&steady, &slowing}) {
        Estimate estimate = filter->init(Box(100, 50, 40, 80));
        for (int i = 1; i <= 60; ++i) {
            // Each step predicts before it updates; predict changes the estimate in place, while
            // update returns a new one. A move of 4 pixels in 0.1 seconds is 40 a second, and 60
            // steps lead from 100 to 340.
            filter->predict(estimate);
            estimate = filter->update(estimate, Box(100 + 4.f * i, 50, 40, 80));
        }
        EXPECT_NEAR(estimate.mean[0], 340, 4);
        EXPECT_GT(estimate.mean[4], 20);  // pixels a second
        EXPECT_NEAR(estimate.mean[3], 80, 1);
        // Distances come in the order of the boxes: the first is where the object should be, the
        // second 260 pixels away.
        const auto distances =
            filter->gating_distance(estimate, {Box(340, 50, 40, 80), Box(600, 50, 40, 80)});
        EXPECT_LT(distances[0], 9.4877f);
        EXPECT_GT(distances[1], 9.4877f);
    }
}

TEST(BoTSORTTest, ConfirmsNewObjectsAndForgetsLostOnes) {
    TrackerParams params;
    params.frame_rate = 10;  // lost objects are remembered for 10 frames
    BoTSORT tracker(params);
    // An object in the very first frame is reported at once, unlike those that appear later.
    const std::vector<int> first = idsOf(see(tracker, {found(10, 10)}));
    ASSERT_EQ(first.size(), 1u);

    // A later one has to be seen twice; one that the detector isn't sure of never begins.
    EXPECT_EQ(idsOf(see(tracker, {found(12, 10), found(300, 100), found(500, 9, 0.65f)})), first);
    const std::vector<int> both = idsOf(see(tracker, {found(14, 10), found(300, 100)}));
    ASSERT_EQ(both.size(), 2u);
    EXPECT_EQ(both[0], first[0]);
    // Unsure detections are good enough to go on with.
    EXPECT_EQ(idsOf(see(tracker, {found(16, 10, 0.3f), found(300, 100, 0.3f)})), both);

    // Nine frames without the second object stay within the memory of 10, so it returns under its
    // old id.
    for (int i = 0; i < 9; ++i) EXPECT_TRUE(see(tracker, {found(16, 10)}).size() == 1);
    EXPECT_EQ(idsOf(see(tracker, {found(16, 10), found(300, 100)})), both);
    // Eleven frames exceed the memory. The object then counts as new: it is held back in its first
    // frame and gets a higher id in the next.
    for (int i = 0; i < 11; ++i) EXPECT_TRUE(see(tracker, {found(16, 10)}).size() == 1);
    EXPECT_EQ(idsOf(see(tracker, {found(16, 10), found(300, 100)})).size(), 1u);
    EXPECT_GT(idsOf(see(tracker, {found(16, 10), found(300, 100)})).at(1), both[1]);
    EXPECT_TRUE(see(tracker, {}).empty());
}

// It comes to run almost half its width in each frame, and turns back in the end.
TEST(BoTSORTTest, KeepsUpWithARunner) {
    BoTSORT tracker(TrackerParams{.frame_rate = 10});
    std::vector<int> ids;
    for (int i = 0; i < 60; ++i) {
        // The speed peaks at 250 * 0.065 = 16.25 pixels a frame near frame 24, and the turn comes
        // near frame 48.
        const TrackList tracks =
            see(tracker, {found(300 - 250 * std::cos(0.065f * static_cast<float>(i)), 100)});
        if (i == 0) ids = idsOf(tracks);
        ASSERT_EQ(idsOf(tracks), ids) << i;
    }
}

TEST(BoTSORTTest, MovesDetectionsIntoTheFrame) {
    BoTSORT tracker(TrackerParams{});
    // Kept in a variable because track writes the corrected boxes back: -5 and NAN become 0, and
    // the width 9999 becomes 639 in a frame 640 wide.
    std::vector<Detection> detections = {{Box(-5, NAN, 9999, 20), 0, 0.9f}};
    tracker.track(detections, kFrame);
    EXPECT_EQ(detections[0].box, Box(0, 0, 639, 20));
}

// A red and a blue square meet, cover each other, and go on or turn back.
TEST(BoTSORTTest, KnowsObjectsByTheirLooksWhenTheyCross) {
    const std::string looks = colourLooks();
    for (const bool turnBack : {false, true}) {
        const auto tracker = createBoTSORT(looks + ".param", looks + ".bin", 30);
        ASSERT_TRUE(tracker);
        std::vector<int> ids;
        for (int i = 0; i <= 60; ++i) {
            // Both left edges are at 250 in frame 30. When they turn back, frame 31 takes 60 - 31
            // = 29 steps, so the way shrinks again.
            const int way = 5 * (turnBack && i > 30 ? 60 - i : i);
            const int red = 100 + way, blue = 400 - way;
            // Copies of a cv::Mat share their pixels, so without clone the squares would stay
            // painted in kFrame. Red is drawn last and hides the upper half of blue when they
            // meet.
            cv::Mat frame = kFrame.clone();
            frame({blue, 170, 40, 40}).setTo(cv::Scalar(255, 0, 0));
            frame({red, 150, 40, 40}).setTo(cv::Scalar(0, 0, 255));
            const TrackList tracks = see(*tracker, {found(red, 150), found(blue, 170)}, frame);
            ASSERT_EQ(tracks.size(), 2u) << i;
            if (i == 0) ids = idsOf(tracks);
            for (const auto& track : tracks) {
                // The squares run 20 rows apart, so swapped ids would miss the tolerance of 5. The
                // first id belongs to red, which comes first among the detections.
                EXPECT_NEAR(track->get_tlwh()[1], track->id() == ids[0] ? 150 : 170, 5) << i;
            }
        }
    }
}

// Two of the same size pass each other. The detector misses the one behind while it is half hidden.
TEST(BoTSORTTest, KnowsWhoComesOutFromBehindAnother) {
    for (const float speed : {1.f, 3.f, 8.f}) {
        BoTSORT tracker(TrackerParams{});
        std::vector<int> ids;
        for (int i = -30; i <= 30; ++i) {
            const float way = speed * static_cast<float>(i);
            std::vector<Detection> detections = {found(300 + way, 100)};
            // The left edges are 2 * way apart, so the second is missed while half of it or more
            // is covered: for 21 frames at speed 1, 7 at speed 3 and 3 at speed 8.
            if (std::abs(way) > 10) detections.push_back(found(300 - way, 102));
            const TrackList tracks = see(tracker, detections);
            if (i == -30) ids = idsOf(tracks);
            // A missed object must leave the result, and the rest must come in the order of the
            // detections, or the indexes below wouldn't fit.
            ASSERT_EQ(tracks.size(), detections.size()) << speed << " " << i;
            for (size_t j = 0; j < tracks.size(); ++j) {
                EXPECT_EQ(tracks[j]->id(), ids[j]) << speed << " " << i;
                EXPECT_NEAR(tracks[j]->get_tlwh()[0], detections[j].box[0], 2) << speed << " " << i;
            }
        }
    }
}

// Now and then the detector takes it for something else, too.
TEST(BoTSORTTest, KeepsTheIdOfWhatIsFoundTwice) {
    BoTSORT tracker(TrackerParams{});
    std::vector<int> ids;
    for (int i = 0; i < 60; ++i) {
        const auto x = static_cast<float>(100 + 4 * i), shake = static_cast<float>(i % 3);
        std::vector<Detection> detections = {found(x + shake, 100, 0.9f, 2)};
        // In frames 6 to 9 of each ten, a box of another class lies within 2 pixels of the first
        // in both directions.
        if (i % 10 > 5) detections.push_back(found(x, 100 + shake, 0.8f, 7));
        const TrackList tracks = see(tracker, detections);
        if (i == 0) ids = idsOf(tracks);
        ASSERT_FALSE(tracks.empty());
        // Only the first id is checked; whether the second find gets a track is left open.
        EXPECT_EQ(tracks[0]->id(), ids[0]) << i;
    }
}

TEST(BoTSORTTest, ReadsItsSettingsFromAFile) {
    const std::string path = temporaryFile("tracker.ini");
    // Holds a key in a foreign section, a line without a value and a list entry that is no number.
    // Each has to be passed over without spoiling what follows.
    std::ofstream(path) << "[Other]\nenable_reid = true\nnonsense\n[BoTSORT]\ntrack_buffer = 60\n"
                           "match_thresh=0.5\n[ReID]\nswapRB = yes\noutput_layer_names=[output]\n"
                           "input_layer_dimensions = [1, 3, x, 128]\ndistance_metric = cosine\n";
    const TrackerParams params = TrackerParams::load_config(path);
    EXPECT_FALSE(params.enable_reid);
    EXPECT_EQ(params.track_buffer, 60);
    EXPECT_EQ(params.match_thresh, 0.5f);
    // The file doesn't set this one, so it keeps its default.
    EXPECT_EQ(params.track_high_thresh, 0.6f);
    const ReIDParams looks = ReIDParams::load_config(path);
    EXPECT_TRUE(looks.swapRB);
    EXPECT_EQ(looks.output_layer_names, std::vector<std::string>{"output"});
    EXPECT_EQ(looks.input_layer_dimensions, std::vector<int32_t>({1, 3, 128}));
    EXPECT_EQ(looks.distance_metric, "cosine");

    // The braces matter: BoTSORT(path); would declare a variable named path instead of making a
    // tracker from the file.
    EXPECT_NO_THROW(BoTSORT{path});
    EXPECT_THROW(BoTSORT{std::string()}, std::runtime_error);
    EXPECT_THROW(BoTSORT{temporaryFile("missing.ini")}, std::runtime_error);
    // Unlike the constructor, createBoTSORT reports a failure by an empty result.
    EXPECT_FALSE(createBoTSORT("", "", 10));
    EXPECT_FALSE(createBoTSORT(path, path, 10));
}

}  // namespace
}  // namespace botsort
