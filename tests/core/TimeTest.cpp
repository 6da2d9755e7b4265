/*
 * Checks time arithmetic at its edges: empty ranges, ends that stand for infinity, periods that
 * don't exist and numbers beyond int64_t. Ranges keep their start and end in order, and a managed
 * range adds pins on single points that only a forced call gets past. Play periods carry a serial
 * number that decides which of two is newer, and play points and the end-of-stream mark are tied
 * to such a period.
 */
#include <gtest/gtest.h>

#include <limits>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/PlayPeriod.h"
#include "kestrom/core/SaturatingCast.h"

using namespace duzevuzuve;

namespace {

constexpr int64_t kMin = std::numeric_limits<int64_t>::min();
constexpr int64_t kMax = std::numeric_limits<int64_t>::max();

TEST(AVTimeRange, KeepsItsEndsInOrderAndOpenEndsOpen) {
    EXPECT_EQ(AVTimeRange(10, 5), AVTimeRange(10, 10));
    const AVTimeRange empty(10, 10);
    EXPECT_FALSE(empty.isInRange(10));
    EXPECT_FALSE(empty.isIntersect(10, 10));
    EXPECT_FALSE(empty.isIntersect(5, 11));

    AVTimeRange open(0, kMax);
    open.shiftRange(7);
    EXPECT_EQ(open, AVTimeRange(7, kMax));
    open.moveToStart(3);
    EXPECT_EQ(open, AVTimeRange(3, kMax));
    // The true length needs more than 63 bits, so it stops at kMax.
    EXPECT_EQ(AVTimeRange(kMin, kMax).getDuration(), kMax);

    AVTimeRange wide(kMin + 5, kMax - 5);
    wide.expandRange(10, 10);
    EXPECT_EQ(wide, AVTimeRange(kMin, kMax));
}

TEST(AVLossyTimeRange, DerivesWhenDecodersRun) {
    AVLossyTimeRange range(AVTimeRange(1000000, 5000000));
    range.setMaxEndUs(3000000);
    EXPECT_EQ(range.getClippedRange(), AVTimeRange(1000000, 3000000));
    // Activation starts 2 s ahead of the clipped range. Retention adds another 1 s on both sides,
    // so it encloses the activation range.
    EXPECT_EQ(range.getActivationRange(), AVTimeRange(-1000000, 3000000));
    EXPECT_EQ(range.getRetentionRange(), AVTimeRange(-2000000, 4000000));

    range.setMaxEndUs(500000);  // nothing left of it
    // Without a remaining length the margins aren't added either.
    EXPECT_EQ(range.getRetentionRange(), AVTimeRange(1000000, 1000000));
    EXPECT_EQ(AVLossyTimeRange().getRetentionRange(), AVTimeRange(-3000000, kMax));
}

TEST(AVTimeRangeMgr, PinnedPointsRefuseUnforcedChanges) {
    AVTimeRangeMgr range;
    EXPECT_TRUE(range.setRange(1000, 5000, false));
    EXPECT_TRUE(range.setOut(6000, true));
    EXPECT_FALSE(range.setOut(7000, false));
    EXPECT_FALSE(range.setDur(1, false));
    // The in point is free: the range moves as a whole, with its pinned length.
    EXPECT_TRUE(range.setRange(2000, 9000, false));
    EXPECT_EQ(range.getRange().getRange(), AVTimeRange(2000, 7000));
    // 2000 - 9000 would be negative, so the start stops at 0 and the length of 5000 is kept.
    EXPECT_TRUE(range.shiftRange(-9000, false));
    EXPECT_EQ(range.getRange().getRange(), AVTimeRange(0, 5000));
    EXPECT_TRUE(range.setOut(4000, true));
    EXPECT_TRUE(range.setDur(kMax, true));
    EXPECT_EQ(range.getRange().getRange(), AVTimeRange(0, kMax));
}

TEST(PlayPeriod, NoPeriodEqualsNothingAndIsOlderThanEverything) {
    const PlayPeriod none;
    PlayPeriod first;
    first.startNewPeriod(5);
    EXPECT_EQ(first.serial, 0);
    PlayPeriod second = first;
    second.startNewPeriod(9);
    EXPECT_EQ(second.serial, 1);

    struct Case {
        PlayPeriod a, b;
        bool equal, equalThan, largeThan, equalLess, lessThan;
    };
    // A missing period counts as less even than itself, so LessThan can't serve as the ordering
    // for std::sort or a map.
    for (const Case& c : {Case{none, none, false, false, false, true, true},
                          Case{none, first, false, false, false, true, true},
                          Case{first, none, false, true, true, false, false},
                          Case{first, first, true, true, false, true, false},
                          Case{second, first, false, true, true, false, false}}) {
        SCOPED_TRACE(testing::Message() << c.a.serial << " and " << c.b.serial);
        EXPECT_EQ(c.a.equal(c.b), c.equal);
        EXPECT_EQ(c.a.equalThan(c.b), c.equalThan);
        EXPECT_EQ(c.a.largeThan(c.b), c.largeThan);
        EXPECT_EQ(c.a.equalLess(c.b), c.equalLess);
        EXPECT_EQ(c.a.LessThan(c.b), c.lessThan);
    }

    PlayPoint point{second, 100, 20};
    // Neither the older period nor the missing one replaces the current one: its start of 9 plus
    // 20 still gives 29.
    point.startNewPlayPoint(first);
    point.startNewPlayPoint(none);
    EXPECT_EQ(point.getPtsUs(), 29);
    second.startNewPeriod(50);
    point.startNewPlayPoint(second);
    EXPECT_EQ(point.getPtsUs(), 50);

    PlayPeriodPair pair{first, {}};
    EXPECT_FALSE(pair.isEOF());
    pair.signalEOF();
    EXPECT_TRUE(pair.isEOF());
    // The end mark belongs to the period in which it was signalled, so a newer period isn't at its
    // end.
    pair.current = second;
    EXPECT_FALSE(pair.isEOF());
}

TEST(SaturatedInt64, StopsAtTheLimits) {
    EXPECT_EQ(saturatedInt64(-1.9), -1);
    EXPECT_EQ(saturatedInt64(static_cast<double>(kMax) * 2), kMax);
    // As a double, kMax rounds up to 2^63, one more than int64_t holds, and a plain cast back
    // would be undefined.
    EXPECT_EQ(saturatedInt64(static_cast<double>(kMax)), kMax);
    EXPECT_EQ(saturatedInt64(-1e300), kMin);
    EXPECT_EQ(saturatedInt64(std::nan("")), 0);
}

}  // namespace
