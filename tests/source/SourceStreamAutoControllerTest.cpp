/*
 * Checks when a stream is sought, switched on and switched off as playback nears, crosses and
 * leaves a clip of 10 s. The fixture is itself the stream: checkStatus calls back into seekStream
 * and switchStream, which write to log_, and at() returns what one check caused. The controller
 * and the period keep their state between checks, so the steps of a test depend on their order.
 */
#include "kestrom/source/SourceStreamAutoController.h"

#include <gtest/gtest.h>

#include <string>

using namespace duzevuzuve;

namespace {

class SourceStreamAutoControllerTest : public testing::Test,
                                       protected SourceStreamAutoController::Stream {
protected:
    using Check = SourceStreamAutoController::Check;

    SourceStreamAutoControllerTest() {
        controller_.setStream(this);
        controller_.setRange(AVTimeRange(0, 10000000));
        seekTo(-5000000);
    }

    void seekTo(int64_t time) { period_.startNewPeriod(time); }

    // What the controller did with the stream at a point of the current period.
    std::string at(int64_t time, Check check = Check::kFollow) {
        log_.clear();
        PlayPoint point{period_};
        // A point counts from the start of its period: -1900000 in a period from -5000000 is an
        // offset of 3100000.
        point.offset = time - period_.start;
        status_ = controller_.checkStatus(check, true, point, 0, &sourcePoint_);
        return log_;
    }

    void seekStream(const PlayPeriod&, const PlayPeriod& source, bool) override {
        log_ += "seek " + std::to_string(source.start) + " ";
    }
    void switchStream(bool active, bool) override { log_ += active ? "on" : "off"; }

    SourceStreamAutoController controller_;
    PlayPeriod period_;
    PlayPoint sourcePoint_;
    MediaRenderStatus status_{};
    std::string log_;
};

TEST_F(SourceStreamAutoControllerTest, DecodesFromTwoSecondsBeforeToOneAfterTheClip) {
    EXPECT_EQ(at(-2500000), "");
    // Still before the clip, so the stream is sought to its beginning and not to a negative time.
    EXPECT_EQ(at(-1900000), "seek 0 on");
    EXPECT_EQ(status_, MediaRenderStatus::kAvailable);
    EXPECT_EQ(at(4000000), "");
    EXPECT_EQ(status_, MediaRenderStatus::kRendered);
    EXPECT_EQ(sourcePoint_.getPtsUs(), 4000000);
    EXPECT_EQ(at(10500000), "");
    EXPECT_EQ(at(11200000), "off");
    seekTo(7000000);
    EXPECT_EQ(at(7000000), "seek 7000000 on");
}

TEST_F(SourceStreamAutoControllerTest, OldPointsAndDeferredSeeksDoNothing) {
    seekTo(3000000);
    EXPECT_EQ(at(3000000, Check::kOnlyTakePeriod), "");
    EXPECT_EQ(at(3000000), "seek 3000000 on");
    period_.serial = 0;
    EXPECT_EQ(at(5000000), "");
    EXPECT_EQ(status_, MediaRenderStatus::kOutdated);
}

TEST_F(SourceStreamAutoControllerTest, ChangedRangeSeeksAgain) {
    at(2000000);
    controller_.setRange(AVTimeRange(0, 10000000));
    EXPECT_EQ(at(2000000), "");
    controller_.setRange(AVTimeRange(1000000, 10000000));
    EXPECT_EQ(at(2000000), "seek 1000000 ");
}

// The timeline is at the same place, but the clip now begins 1.5 s later on it.
TEST_F(SourceStreamAutoControllerTest, MovedClipSeeksAgain) {
    at(4000000);
    // Both points have the offset 9000000, 4000000 + 5000000 before and 2500000 + 6500000 now, so
    // only the start of the period tells of the move.
    period_.start -= 1500000;
    EXPECT_EQ(at(2500000), "seek 2500000 ");
    EXPECT_EQ(at(2540000), "");
}

}  // namespace
