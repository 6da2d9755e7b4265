/*
 * Checks speed curves from their text form to the cutting of sound. A curve is a list of raw times
 * with speeds; dividing raw time by speed gives real time, the time that playing takes. The tests
 * parse and print curves, map times in both directions, edit curves by trimming and replacing
 * points, and at last feed samples to a processor that has to split them where the speed changes.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

#include "kestrom/media/speed/VariantSpeedAdjuster.h"
#include "kestrom/media/speed/VariantSpeedBase.h"
#include "kestrom/media/speed/VariantSpeedCalculator.h"

using namespace duzevuzuve;

namespace {

using Points = std::vector<std::pair<int64_t, float>>;

Points parse(const std::string& text) {
    std::vector<int64_t> raw;
    std::vector<float> speeds;
    VariantSpeedCalculator::pointsStrToVector(text, raw, speeds);
    Points points;
    for (size_t i = 0; i < raw.size(); ++i) points.emplace_back(raw[i], speeds[i]);
    return points;
}

// A text holds time=speed pairs with speeds in thousandths, so 500 means 0.5. Without a unit, or
// with an unknown one such as day, times are microseconds; broken pairs are dropped one by one and
// the rest still counts.
TEST(SpeedCurveText, ReadsEveryUnitAndSkipsRubbish) {
    EXPECT_EQ(parse("ver=1;unit=ms;0=1000;2000=500"), (Points{{0, 1.0F}, {2000000, 0.5F}}));
    EXPECT_EQ(parse("unit=sec;1=2000;3=2000"), (Points{{1000000, 2.0F}, {3000000, 2.0F}}));
    EXPECT_EQ(parse("0=1000;1000000=2000"), (Points{{0, 1.0F}, {1000000, 2.0F}}));
    EXPECT_EQ(parse("=5;5=;abc;;unit=day;x=1;1=y;7=1000"), (Points{{7, 1.0F}}));
    EXPECT_EQ(VariantSpeedCalculator::vectorToPointsStr({0, 2000000}, {1.0F, 0.5F}),
              "ver=1;unit=ms;0=1000;2000=500");
    // A single point makes no curve, so its text is empty.
    EXPECT_EQ(VariantSpeedCalculator::vectorToPointsStr({0}, {1.0F}), "");
}

TEST(SpeedCurve, MapsConstantStretchesAndRamps) {
    struct Case {
        const char* curve;
        int64_t raw;
        int64_t real;
    };
    // At speed 2 a second of raw time takes 500000 us, and past the last point speed 1 applies, so
    // 1500000 gives 500000 + 500000. A ramp from 1 to 2 counts with its mean speed: 1000000 / 1.5
    // = 666666. Points out of order, a speed of zero and one that isn't a number leave no curve,
    // and times map to themselves.
    for (const Case& c :
         {Case{"0=2000;1000000=2000", 1000000, 500000},
          Case{"0=2000;1000000=2000", 1500000, 1000000},
          Case{"500000=2000;1500000=2000", 500000, 500000},  // speed 1 before it
          Case{"0=1000;1000000=2000", 1000000, 666666},
          Case{"0=1000;30000=9000", 5000000, 5000000},  // merged: no curve left
          Case{"0=1000;2000000=1000;1000000=3000", 900000, 900000},
          Case{"0=0;1000000=1000", 900000, 900000}, Case{"0=nan;1000000=1000", 900000, 900000}}) {
        const VariantSpeedCalculator curve{std::string(c.curve)};
        EXPECT_NEAR(curve.getRealPtsUs(c.raw), c.real, 2) << c.curve;
    }
}

// A text of a few characters mustn't cost more memory than a film needs.
TEST(SpeedCurve, StaysSmallWhateverTimesItNames) {
    // Makes the inherited ranges() callable from the test, which counts them.
    struct Curve : VariantSpeedCalculator {
        using VariantSpeedCalculator::ranges;
    };
    for (const char* text : {"ver=1;unit=ms;0=1000;99999999999=500", "0=10;9e99=1000",
                             "unit=sec;0=10;9e8=9;18e8=10;27e8=9;36e8=10;9e99=9"}) {
        Curve curve;
        curve.setAdjustPoints(std::string(text));
        EXPECT_LT(curve.ranges().size(), 300000U) << text;
        // A time this large would turn negative if the sum overflowed.
        EXPECT_GT(curve.getRealPtsUs(INT64_MAX / 2), 0) << text;
    }
}

TEST(SpeedCurve, ThereAndBackIsTheSameMoment) {
    std::mt19937 random(7);
    for (int round = 0; round < 200; ++round) {
        std::vector<int64_t> raw;
        std::vector<float> speeds;
        // Points lie at least 50001 us apart, farther than the 30000 us that are merged in the
        // test of constant stretches. Speeds run from 0.1 to 9.99.
        for (int64_t time = 0; raw.size() < 6; time += 50001 + random() % 9000000) {
            raw.push_back(time);
            speeds.push_back(0.1F + static_cast<float>(random() % 990) / 100);
        }
        VariantSpeedCalculator curve;
        curve.setAdjustPoints(raw, speeds);
        for (int i = 0; i < 50; ++i) {
            const int64_t time = random() % (raw.back() + 1000000);
            // The distance to the next float at this time: beyond 16777216 us a float holds just
            // even numbers, so at 20 s the step is 2 and the tolerance 94. The fixed part leaves
            // room for rounding in real time, which grows up to tenfold on the way back through a
            // fast stretch.
            const auto step = std::nextafter(static_cast<float>(time), 1e30F) - time;
            EXPECT_NEAR(curve.getRawPtsUs(curve.getRealPtsUs(time)), time, 2 * step + 10 * 8 + 10)
                << VariantSpeedCalculator::vectorToPointsStr(raw, speeds);
        }
    }
}

TEST(SpeedCurveEditing, TrimmedCurvePlaysAsItDidInTheWhole) {
    // Points are given in microseconds but ranges in milliseconds. The cut adds points at both of
    // its ends and keeps the raw times of the whole. An empty range or unordered points give no
    // curve.
    const VariantSpeedAdjuster flat({0, 1000000, 2000000}, {1, 1, 1});
    EXPECT_EQ(flat.trimRange(500, 1500)->getPointsStr(),
              "ver=1;unit=ms;500=1000;1000=1000;1500=1000");
    EXPECT_EQ(flat.trimRange(1500, 1500), nullptr);
    EXPECT_EQ(VariantSpeedAdjuster({5, 1}, {1, 1}).trimRange(0, 1), nullptr);

    const VariantSpeedAdjuster hill({0, 2000000, 4000000}, {0.5F, 4, 1});
    for (const auto& [start, end] : {std::pair{500, 3500}, {500, 1500}, {2000, 3000}}) {
        const auto part = hill.trimRange(start, end);
        EXPECT_NEAR(static_cast<double>(part->getTotalRealDurationMs()),
                    static_cast<double>(hill.getRealDurationMs(start, end)),
                    0.1 * static_cast<double>(hill.getRealDurationMs(start, end)))
            << start << " to " << end;
    }
}

TEST(SpeedCurveEditing, KeepsPointsInMicroseconds) {
    VariantSpeedAdjuster curve;
    curve.setPoints({0, 1500}, {1, 2});
    // The points were set in milliseconds and are read back in microseconds.
    EXPECT_EQ(curve.getPointPtsMs(1), 1500000);
    // Ratios are spread over the range from 1000 to 3000 ms, so 0.25 becomes 1000 + 0.25 * 2000 =
    // 1500.
    curve.setRatioPoints({0, 0.25F, 1}, {1, 2, 3}, 1000, 3000);
    EXPECT_EQ(curve.getPointsStr(), "ver=1;unit=ms;1000=1000;1500=2000;3000=3000");
    curve.setPointsStr("nonsense");
    EXPECT_EQ(curve.getPointNum(), 0);
}

// Writes down what a processor is told.
class Log : public VariantSpeedBase {
public:
    using VariantSpeedBase::VariantSpeedBase;
    // One entry for each stretch of constant speed: the speed and the number of samples put in
    // during it.
    std::vector<std::pair<float, int>> runs;

private:
    void onSetAudioParams() override {}
    void onSpeedChange(float speed) override { runs.emplace_back(speed, 0); }
    // Relies on a speed being announced before the first samples, as back() of an empty list is
    // undefined.
    void onPutSamples(const uint8_t*, int, int count) override { runs.back().second += count; }
    void onEOF() override {}
    void onClear() override { runs.clear(); }
    int onReceiveSamples(AVFrame*) override { return 0; }
};

TEST(VariantSpeedBase, CutsTheInputWhereTheSpeedChanges) {
    Log log("unit=sec;0=2000;1=2000");
    log.setAudioParameters(1000, 1);
    log.seekToRawPtsUs(500000);
    const AVFramePtr frame = newAVFrame();
    // At 1000 samples a second, 900 samples from 0.5 s on reach the change at 1 s after 500 of
    // them. The second frame therefore has to be split, 200 samples at speed 2 and 100 at speed 1.
    // The frame has no data, which the log doesn't look at.
    frame->nb_samples = 300;
    for (int i = 0; i < 3; ++i) log.putSamples(frame.get());
    EXPECT_EQ(log.runs, (std::vector<std::pair<float, int>>{{2, 500}, {1, 400}}));
    // Nothing has been received yet, so this is still the seek's target in real time: 500000 / 2.
    EXPECT_EQ(log.receiveRealPtsUs(), 250000);
}

}  // namespace
