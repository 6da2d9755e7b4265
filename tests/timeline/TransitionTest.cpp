/*
 * Checks how two overlapping clips become a transition, and when a transition lets go of its GPU
 * resources or asks for a redraw. The first test feeds two clips to a VideoTransRenderInfo and
 * reads back index, clip id and ratio. The second takes one counting transition through rising
 * times, so each row builds on the state that the row before left.
 */
#include <gtest/gtest.h>

#include "kestrom/effects/VideoTransition.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kSecond = 1000000;

TEST(VideoTransRenderInfo, FindsTheTransitionBetweenNeighbours) {
    struct {
        const char* name;
        int64_t pts;
        int nextIndex;
        int64_t nextStart;
        int index;
        // Share of the overlap that has passed, kept from falling below 0. Clips of 0 to 5 s and 4
        // to 9 s give 0.5 at 4.5 s, and 0 at 3 s. It is worked out even where the indices are not
        // neighbours.
        double ratio;
    } const cases[] = {
        {"halfway", 4500000, 1, 4 * kSecond, 0, 0.5},
        {"before it", 3 * kSecond, 1, 4 * kSecond, 0, 0},
        {"not neighbours", 4500000, 2, 4 * kSecond, -1, 0.5},
        {"no overlap", 4500000, 1, 5 * kSecond, -1, 1},
    };
    KGLTexture first, second;
    for (auto& c : cases) {
        SCOPED_TRACE(c.name);
        VideoTransRenderInfo info(true, c.pts, 9 * kSecond, nullptr, false);
        info.pushRenderResult(0, 7, {0, 5 * kSecond}, &first);
        info.checkTransitionState();
        // One clip alone makes no transition, whatever the time.
        EXPECT_EQ(info.transitionIndex, -1);
        info.pushRenderResult(c.nextIndex, 8, {c.nextStart, 9 * kSecond}, &second);
        info.checkTransitionState();
        EXPECT_EQ(info.transitionIndex, c.index);
        EXPECT_EQ(info.transitionClipId, c.index < 0 ? 0u : 7u);
        EXPECT_EQ(info.getTransitionRatio(), c.ratio);
        EXPECT_EQ(info.from, &first);
        EXPECT_EQ(info.to, &second);
    }
}

class CountingTransition : public VideoTransition {
public:
    CountingTransition() : VideoTransition({}) {}
    int freed = 0;
    void deleteGpuResource(Graphic* graphic) override {
        ++freed;
        VideoTransition::deleteGpuResource(graphic);
    }

protected:
    MediaRenderState doRender(VideoCommRenderEnv&, VideoTransRenderInfo&) override { return {}; }
};

TEST(VideoTransition, HoldsResourcesAroundItsRange) {
    auto transition = std::make_shared<CountingTransition>();
    transition->setRange(10 * kSecond, 12 * kSecond);
    VideoCommRenderEnv env;
    struct {
        int64_t t;
        bool runs;
        // Total so far, not per row. The tick one microsecond earlier than 3 s before the start
        // frees, those from 7 s to 12 s do not, and 13 s frees again. The range excludes its end:
        // 12 s no longer runs.
        int freed;
    } const ticks[] = {{7 * kSecond - 1, false, 1},
                       {7 * kSecond, false, 1},
                       {10 * kSecond, true, 1},
                       {12 * kSecond, false, 1},
                       {13 * kSecond, false, 2}};
    for (auto& tick : ticks) {
        EXPECT_EQ(transition->tickSource(env, tick.t), tick.runs) << tick.t;
        EXPECT_EQ(transition->freed, tick.freed) << tick.t;
    }

    transition->setIntVal("anything", 1);
    // Asking outside the range does not use up the change: 11 s still answers true, until render()
    // has run.
    EXPECT_FALSE(transition->needRenderWhenPause(env, 9 * kSecond));
    EXPECT_TRUE(transition->needRenderWhenPause(env, 11 * kSecond));
    VideoTransRenderInfo info(true, 0, 0, nullptr, false);
    transition->render(env, info);
    EXPECT_FALSE(transition->needRenderWhenPause(env, 11 * kSecond));
}

}  // namespace
}  // namespace duzevuzuve
