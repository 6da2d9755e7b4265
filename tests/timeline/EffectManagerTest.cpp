/*
 * Checks how effect managers order, chain, skip and free their effects, and how sticker animations
 * move. Effects that draw nothing note their target, input and keep flag in shared lists, from
 * which the tests read the path of the picture through a chain. A render does more than draw: it
 * also frees what was removed or disabled since the last one, so several tests change the manager
 * first and look at the log after the next render. The animation test needs no manager and applies
 * the matrices to single points.
 */
#include <gtest/gtest.h>

#include "kestrom/effects/PreNormVideoEffectMgr.h"
#include "kestrom/effects/VideoSticker.h"
#include "tests/timeline/FrameRenderer.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kSecond = 1000000;

// Notes when it is drawn, where to, and what happens to it.
class TestEffect : public VideoEffect {
public:
    explicit TestEffect(std::weak_ptr<EffectHost> host) : VideoEffect(std::move(host)) {
        desc.name = "test";
    }

    std::string name;
    // Handed back by doRender, so a test can make one effect of a chain fail or draw nothing.
    MediaRenderState result;
    bool readsFrame = false;

    struct Drawn {
        std::string name;
        KGLRenderTarget* target;
        KGLTexture* input;
        bool keep;
    };
    // Shared by all instances to show the order across effects, which is why SetUp has to empty
    // both. The pointers in it are kept for comparison.
    static inline std::vector<Drawn> drawn;
    static inline std::string log;

    static std::string drawnNames() {
        std::string names;
        for (auto& d : drawn) names += d.name;
        return names;
    }

    bool needInputImage() override { return readsFrame; }
    void deleteGpuResource(Graphic* graphic) override {
        log += name + " freed ";
        VideoEffect::deleteGpuResource(graphic);
    }
    void stopDec() override { log += name + " stopped "; }

protected:
    MediaRenderState doRender(VideoCommRenderEnv&, VideoCustomRenderInfo& info) override {
        drawn.push_back({name, info.target, info.getImage(0), info.keep});
        return result;
    }
};

class EffectManagerTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        // Effects and stickers come from separate factories, so the same class is registered with
        // both.
        EffectFactory<VideoEffect>::add<TestEffect>("test");
        StickerFactory::add<TestEffect>("teststicker");
    }

    void SetUp() override {
        TestEffect::drawn.clear();
        TestEffect::log.clear();
        renderer.graphic.setCanvasSize({64, 64});
        input = renderer.graphic.getCacheTarget();
        output = renderer.graphic.getCacheTarget();
    }

    std::shared_ptr<TestEffect> add(AVCommonEffectManager& manager, int group, std::string name,
                                    int position = -1, const std::string& type = "test") {
        auto effect =
            std::dynamic_pointer_cast<TestEffect>(manager.insertEffect(group, position, type));
        effect->name = std::move(name);
        return effect;
    }

    VideoCustomRenderInfo record(bool keep) {
        return {true, 0, kSecond, input->colorTexture.get(), output.get(), keep};
    }

    // Members are built in this order: the renderer needs the timeline, and env points into both,
    // so env has to stay below them.
    std::shared_ptr<Timeline> timeline = Timeline::CreateTimeline(nullptr);
    FrameRenderer renderer{timeline, 64, 64};
    VideoCommRenderEnv env{
        {}, timeline->getStreamingStates().get(), nullptr, &renderer.graphic, timeline};
    std::shared_ptr<KGLRenderTarget> input, output;
};

TEST_F(EffectManagerTest, KeepsEffectsInNumberedGroups) {
    auto manager = timeline->getVideoEffectMgr();
    auto a = add(*manager, 1, "a");
    auto b = add(*manager, 0, "b");
    // Position 5 is past the end, so d is simply appended. Then c goes in at 1 and moves d on to
    // 2.
    auto d = add(*manager, 1, "d", 5);
    auto c = add(*manager, 1, "c", 1);
    EXPECT_EQ(manager->appendEffect(0, "unknown"), nullptr);
    EXPECT_EQ(manager->getEffectByIndex(1, 1), c);
    EXPECT_EQ(d->getIndex(), 2u);
    EXPECT_EQ(manager->getEffectByIndex(1, 3), nullptr);

    auto info = record(false);
    manager->renderImage(env, info);
    // Group 0 is drawn before group 1, although a was added before b.
    EXPECT_EQ(TestEffect::drawnNames(), "bacd");

    // What was removed is freed on the render thread, and stopped if nobody else wants it.
    a->removeFromOwner();
    EXPECT_EQ(a->getOwner(), nullptr);
    manager->removeEffect(0, 0);
    EXPECT_EQ(manager->getEffectCount(0), 0);
    b.reset();
    // Removal alone frees nothing. The manager holds on to the effects until the next render, and
    // so asks for one even when paused.
    EXPECT_EQ(TestEffect::log, "");
    EXPECT_TRUE(manager->needRenderWhenPause(env, 0, kSecond));
    manager->renderImage(env, info);
    // The test still holds a, so that one is freed but not stopped.
    EXPECT_EQ(TestEffect::log, "b freed a freed b stopped ");
}

TEST_F(EffectManagerTest, DrawsChainsThroughScratchTargets) {
    // The last effect has to end in the record's target, and none may draw into the texture it
    // reads, so targets alternate. Three effects may pass through the record's target on the way:
    // T, a, T. If its content must be kept, it stays untouched until the last draw, and a second
    // scratch target takes its place: a, b, T+.
    struct {
        const char* name;
        int effects;
        bool keep;
        const char* targets;  // T: the record's; others in order of appearance; + keeps
    } const cases[] = {
        {"one", 1, false, "T"},
        {"two", 2, false, "aT"},
        {"three", 3, false, "TaT"},
        {"three over content", 3, true, "abT+"},
        {"two over content", 2, true, "aT+"},
        {"four over content", 4, true, "abaT+"},
    };
    auto manager = timeline->getVideoEffectMgr();
    for (auto& c : cases) {
        SCOPED_TRACE(c.name);
        manager->removeAllEffect(0);
        for (int i = 0; i < c.effects; ++i) add(*manager, 0, "x");
        TestEffect::drawn.clear();
        auto info = record(c.keep);
        EXPECT_TRUE(manager->renderImage(env, info).rendered);

        std::string targets;
        std::vector<KGLRenderTarget*> scratch;
        KGLTexture* last = input->colorTexture.get();
        for (auto& drawn : TestEffect::drawn) {
            // Each effect has to read what the one before it drew, and the first reads the
            // record's input.
            EXPECT_EQ(drawn.input, last);
            last = drawn.target->colorTexture.get();
            if (drawn.target == output.get()) {
                targets += drawn.keep ? "T+" : "T";
                continue;
            }
            EXPECT_FALSE(drawn.keep);
            auto it = std::ranges::find(scratch, drawn.target);
            // A target seen for the first time is added at the end, so letters given earlier stay
            // valid.
            if (it == scratch.end()) it = scratch.insert(it, drawn.target);
            targets += char('a' + (it - scratch.begin()));
        }
        EXPECT_EQ(targets, c.targets);
    }
}

TEST_F(EffectManagerTest, SkipsEffectsThatDrawNothingAndStopsAtFailures) {
    auto manager = timeline->getVideoEffectMgr();
    add(*manager, 0, "a");
    auto b = add(*manager, 0, "b");
    add(*manager, 0, "c");
    // Success without a picture: c has to get the same input as b, not a target that b left
    // undrawn.
    b->result = {MediaRenderStatus::kRendered, false};
    auto info = record(false);
    EXPECT_TRUE(manager->renderImage(env, info).rendered);
    EXPECT_EQ(TestEffect::drawn[1].input, TestEffect::drawn[2].input);

    b->result = {MediaRenderStatus::kNotReady, true};
    auto state = manager->renderImage(env, info);
    EXPECT_FALSE(state.rendered) << "an export waits";
    EXPECT_EQ(state.status, MediaRenderStatus::kNotReady);
    // env.states points to the timeline's own states, so the next render sees the change.
    env.states->setStatus(kStreamingPreview);
    EXPECT_TRUE(manager->renderImage(env, info).rendered) << "a preview shows what there is";
}

TEST_F(EffectManagerTest, FreesDisabledEffects) {
    auto manager = timeline->getVideoEffectMgr();
    auto effect = add(*manager, 0, "a");
    auto info = record(false);
    manager->renderImage(env, info);
    EXPECT_FALSE(manager->needRenderWhenPause(env, 0, kSecond));
    effect->setEnable(false);
    // Disabling leaves GPU resources to free, so a paused timeline needs one more render.
    EXPECT_TRUE(manager->needRenderWhenPause(env, 0, kSecond));
    EXPECT_TRUE(manager->renderImage(env, info).rendered) << "the picture passes through";
    EXPECT_EQ(TestEffect::log, "a freed ");
    // The one entry is from the render before the effect was disabled.
    EXPECT_EQ(TestEffect::drawn.size(), 1u);
}

TEST_F(EffectManagerTest, StacksStickersByHeightGroupAndPosition) {
    auto stickers = timeline->getStickerMgr();
    auto put = [&](int group, const char* name, int z) {
        auto sticker = add(*stickers, group, name, -1, "teststicker");
        sticker->setZValue(z);
        return sticker;
    };
    // The names give the expected order, not the order of adding: d comes first here but is drawn
    // fourth, since group 1 follows group 0 at equal z.
    put(1, "d", 0);
    put(0, "b", 0);
    put(0, "c", 0);
    put(2, "a", -1);
    auto reader = put(0, "e", 7);
    reader->readsFrame = true;
    put(0, "f", 8);

    auto info = record(true);
    EXPECT_TRUE(stickers->renderImageWithPIP(env, info, {}).rendered);
    EXPECT_EQ(TestEffect::drawnNames(), "abcdef");

    // The one that reads the frame below it draws on a copy of that frame; the next goes on there.
    auto& drawn = TestEffect::drawn;
    EXPECT_EQ(drawn[3].target, output.get());
    EXPECT_EQ(drawn[4].input, output->colorTexture.get());
    // A texture can't be read while it is drawn into, so e needs another target than the one
    // holding the frame below.
    EXPECT_NE(drawn[4].target, output.get());
    EXPECT_EQ(drawn[5].target, drawn[4].target);
    EXPECT_EQ(drawn[5].input, input->colorTexture.get());
    // Without keep, f would wipe out e and everything under it.
    EXPECT_TRUE(drawn[5].keep);
}

TEST(StickerAnimation, MovesThroughItsPhases) {
    StickerAnimationInfo info;
    info.slots = {{{4, kSecond, 1}, {18, 0, 3}, {11, kSecond, 1}}};  // from the left, turn, leave
    // Follows the point half way up the middle line of a sticker on a 2:1 picture.
    auto place = [&](int64_t t, int64_t duration) -> Eigen::Vector2f {
        Eigen::Matrix4f m = info.getAnimation(t, duration).getAniMatrix(2);
        return (m * Eigen::Vector4f(0, 0.5f, 0, 1)).head<2>();
    };
    auto expectAt = [&](int64_t t, float x, float y) {
        EXPECT_TRUE(place(t, 5 * kSecond).isApprox(Eigen::Vector2f(x, y), 2e-3f)) << t;
    };
    expectAt(0, -1, 0.5f);
    expectAt(kSecond / 2, -0.5f, 0.5f);
    // A turn takes 1 s and began after the entry, at 1 s. The point's height of 0.5 becomes 0.5 /
    // 2 = 0.25 to the left, as a unit of x is twice as long as one of y.
    expectAt(kSecond + kSecond / 4, -0.25f, 0);  // a quarter turn to the left, round on 2:1
    expectAt(9 * kSecond / 2, -0.5f, 0.5f);
    // Entry and exit take 1 s each, which doesn't fit into 1 s, so there is no animation at all.
    EXPECT_EQ(info.getAnimation(kSecond / 2, kSecond).kind, 0) << "no room for both ends";
    EXPECT_EQ(info.getAnimation(-1, 5 * kSecond).kind, 0);

    // The ends of a wide sticker that turns about the upright axis stay within the clip volume.
    info.slots[1] = {20, 0, 3};
    const Eigen::Vector4f end =
        info.getAnimation(kSecond + kSecond / 6, 5 * kSecond).getAniMatrix(2) *
        Eigen::Vector4f(1, 0, 0, 1);
    // A sixth of a turn is 60 degrees, and its cosine is 0.5. The GPU would cut off the sticker's
    // end if z went beyond w.
    EXPECT_NEAR(end.x(), 0.5, 2e-3);
    EXPECT_LE(std::abs(end.z()), end.w());

    info.slots[2] = {8, kSecond, 1};
    // The exit runs from 4 s to 5 s, so at 4.75 s three quarters of the fade are over.
    EXPECT_NEAR(info.getAnimation(4750000, 5 * kSecond).getAniAlpha(), 0.25, 1e-3);
}

}  // namespace
}  // namespace duzevuzuve
