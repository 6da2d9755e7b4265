/*
 * Checks the parts of an effect that need no picture: key frames and their interpolation, stored
 * properties, time ranges, transition lengths and the passing on of attributes. Values are written
 * to an effect at any time, but reach its working copy when checkEffectProps runs and hands over
 * what has changed. In the same way checkRange fits the wished in and out points into the length
 * of the parent before the time queries are used. One test writes from a second thread while the
 * first one checks, because this split has to hold between threads.
 */
#include <gtest/gtest.h>

#include <thread>

#include "kestrom/effects/AVCommmonTransition.h"
#include "kestrom/effects/AVCommonEffect.h"
#include "kestrom/effects/EPAMgr.h"
#include "kestrom/effects/KeyFrameMapper.h"

namespace duzevuzuve {
namespace {

using Eigen::Vector4f;

constexpr int64_t kSecond = 1000000;

TEST(PropValue, HoldsEachKeyFrameUntilTheNext) {
    // The base value, which holds until the first key frame; -1 stands for no time.
    PropValue prop(int64_t(0), -1);
    prop.setIntValue(1, 1000);
    prop.setIntValue(3, 3000);
    for (auto [t, value] :
         {std::pair(-1, 0), {500, 0}, {1000, 1}, {2999, 1}, {3000, 3}, {9000, 3}}) {
        EXPECT_EQ(prop.getIntValue(t), value) << t;
    }
    struct {
        int64_t t;
        // Here 2 looks for the next key frame and 0 for the previous one. Where there is none on
        // that side, the nearest at the end is found: 500 with mode 0 gives 1000.
        int mode;
        int64_t found;
    } const searches[] = {{2000, 2, 3000}, {2000, 0, 1000}, {500, 0, 1000}, {9000, 2, 3000}};
    for (auto& s : searches) EXPECT_EQ(prop.findKft(s.t, s.mode), s.found) << s.t;

    // Clears the mark left by the writes above, so that the next check sees the removal alone.
    prop.takeChanged();
    prop.removeKft(2000);
    EXPECT_TRUE(prop.takeChanged()) << "removing nothing still counts";
    EXPECT_EQ(prop.keyFrames().size(), 2u);
}

TEST(KeyFrameMapper, InterpolatesBetweenKeyFrames) {
    PropValue prop(0.0, -1);
    KeyFrameMapper<float> mapper;
    propValueToKeyFrameMapper(prop, mapper);
    EXPECT_EQ(mapper.linear(500), 0);

    prop.setFloatValue(1, 1000);
    prop.setFloatValue(3, 3000);
    // Replaces what the mapper held: time 500 now gives the first key frame's 1, not the base
    // value 0. Between key frames, 1500 gives 1 + 2 * 500 / 2000 = 1.5.
    propValueToKeyFrameMapper(prop, mapper);
    for (auto [t, value] :
         {std::pair(500, 1.f), {1000, 1.f}, {1500, 1.5f}, {2000, 2.f}, {5000, 3.f}}) {
        EXPECT_FLOAT_EQ(mapper.linear(t), value) << t;
    }
    // An empty span must not divide by zero.
    EXPECT_EQ(calculateWeight(5, 5, 5), 0);
    // The distance between these ends doesn't fit into 64 bits, so a plain subtraction would
    // overflow.
    EXPECT_FLOAT_EQ(calculateWeight(INT64_MIN, INT64_MAX, 0), 0.5f);
}

TEST(QuaternionKeyFrameMapper, ConvertsAngles) {
    using Mapper = QuaternionKeyFrameMapper;
    // Angles are in degrees and come before the axis, while a quaternion has its w last: 90 about
    // z gives sin 45 and cos 45 in the last two places.
    Vector4f quarterTurn = Mapper::angleAixesToQuan({90, 0, 0, 1});
    EXPECT_TRUE(quarterTurn.isApprox(Vector4f(0, 0, 0.70710678f, 0.70710678f)));
    EXPECT_TRUE(Mapper::quanToAngleAixes(quarterTurn).isApprox(Vector4f(90, 0, 0, 1), 1e-5f));

    // Halfway between no turn and a quarter turn both ways of interpolating agree.
    Vector4f none(0, 0, 0, 1), half = Mapper::angleAixesToQuan({45, 0, 0, 1});
    EXPECT_TRUE(Mapper::quaternionNLerp(0, none, 10, quarterTurn, 5).isApprox(half, 1e-5f));
    EXPECT_TRUE(Mapper::quaternionSLerp(0, none, 10, quarterTurn, 5).isApprox(half, 1e-5f));
}

TEST(KeyFrameCalculator, KeepsTracksByName) {
    KeyFrameCalculator tracks;
    tracks.addKeyFrame("position", 0, Vector4f::Zero());
    tracks.addKeyFrame("position", 10, Vector4f::Ones());
    Vector4f value;
    ASSERT_TRUE(tracks.getTimeValue("position", 5, value));
    EXPECT_TRUE(value.isApprox(Vector4f::Constant(0.5f)));
    tracks.clear("position");
    EXPECT_FALSE(tracks.getTimeValue("position", 5, value));
}

class LevelEffect : public AVCommonEffect {
public:
    LevelEffect() : AVCommonEffect({}) {
        desc.name = "level";
        // The default is a float, so reading it as a double gives double(0.002f), not 0.002. The
        // two numbers after it don't limit writes: a test writes 7 and reads 7 back.
        desc.addProp("level", 0.002f, 0.001f, 1.f);
        desc.addProp("title", "none");
    }

    KeyFrameMapper<float> level;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override {
        // Copies the key frames, so that interpolating later doesn't touch the property that other
        // threads write.
        if (name == "level") propValueToKeyFrameMapper(value, level);
        return name == "level";
    }
};

// Notes what it is told.
class ListeningEffect : public LevelEffect {
public:
    std::string heard;

protected:
    bool onCheckProp(const std::string& name, const PropValue&) override {
        // Numbers are noted bare and strings in quotes, which shows which of the two calls was
        // made.
        heard += name + " ";
        return true;
    }
    bool onCheckStrProp(const std::string& name, const PropStrValue&) override {
        heard += "'" + name + "' ";
        return true;
    }
    void onCheckPropFinished() override { heard += "done "; }
    void onSettingChanged(int flags) override {
        heard += flags == kRangeChanged ? "range " : "owner ";
    }
};

TEST(Effect, AnswersDefaultsUntilWritten) {
    auto effect = std::make_shared<ListeningEffect>();
    EXPECT_EQ(effect->getFloatVal("level"), double(0.002f));
    EXPECT_EQ(effect->getStringVal("title"), "none");
    EXPECT_EQ(effect->getIntVal("unknown"), 0);
    EXPECT_EQ(effect->findKeyframeTime("level", 0, 0), -1);

    // The first write of a number with a time sets the base value too; that of a string doesn't.
    effect->setFloatVal("level", 7, 5000);
    effect->setStringVal("title", "later", 5000);
    EXPECT_EQ(effect->getFloatVal("level"), 7);
    // Writing the string at 5000 has replaced the default "none", but left the base value empty.
    EXPECT_EQ(effect->getStringVal("title"), "");
    EXPECT_EQ(effect->getStringVal("title", 5000), "later");

    // The property holds floats, so an int is turned away, as is a name that is empty.
    effect->setIntVal("level", 1);
    effect->setIntVal("", 1);
    EXPECT_EQ(effect->getFloatVal("level"), 7) << "another kind is refused";
    EXPECT_FALSE(effect->hasPropValue(""));
}

TEST(Effect, ReportsEachChangeOnceInOrder) {
    auto effect = std::make_shared<ListeningEffect>();
    EXPECT_FALSE(effect->checkEffectProps());
    effect->setStringVal("Title", "a");
    effect->setIntVal("b", 1);
    effect->setIntVal("a", 1);
    effect->setIntVal("a", 2);
    EXPECT_TRUE(effect->checkEffectProps());
    // Numbers come before strings and are sorted by name, whatever the order of writing. The two
    // writes to a are told once.
    EXPECT_EQ(effect->heard, "a b 'Title' done ");
    EXPECT_FALSE(effect->checkEffectProps());

    effect->heard.clear();
    // Removing key frames counts as a change, just as writing does.
    effect->removeAllKeyframe("b");
    effect->checkEffectProps();
    EXPECT_EQ(effect->heard, "b done ");
}

TEST(Effect, IsWrittenAndCheckedAtOnce) {
    auto effect = std::make_shared<LevelEffect>();
    std::atomic<bool> done = false;
    std::thread writer([&] {
        for (int i = 1; i <= 2000; ++i) {
            effect->setFloatVal("level", i, i);
            effect->setInOutPoint(i, i + kSecond, true);
        }
        done = true;
    });
    // Key frame i has the value i, so whatever was copied interpolates to the time itself.
    while (!done) {
        effect->checkEffectProps();
        effect->checkRange(kSecond);
        EXPECT_GE(effect->getEffectDur(), 100000);
        float last = effect->level.linear(INT64_MAX);
        // A time between the first key frame and the last one copied: with last = 1500 it is 750,
        // and the value there must be 750. Half-copied key frames would break this.
        int64_t inside = std::max<int64_t>(last / 2, 1);
        if (last >= 1) {
            EXPECT_EQ(effect->level.linear(inside), inside);
        }
    }
    writer.join();
    // Fetches what was written after the loop's last check.
    effect->checkEffectProps();
    EXPECT_EQ(effect->level.linear(1500), 1500);
}

TEST(AVCommonEffect, TimesItselfWithinItsParent) {
    auto effect = std::make_shared<ListeningEffect>();
    effect->checkRange(10 * kSecond);
    EXPECT_EQ(effect->getNormEffectTime(5 * kSecond), 0.5);

    effect->setInOutPoint(4 * kSecond, 20 * kSecond, true);
    effect->setInPoint(0, false);
    EXPECT_EQ(effect->heard, "range range ") << "a refused change is told, too";
    effect->checkRange(10 * kSecond);
    // The out point is cut to the parent's 10 s and the refused in point changed nothing, so the
    // effect runs from 4 s to 10 s: 1 s has passed, out of 6 s.
    EXPECT_EQ(effect->getEffectTimePoint(5 * kSecond), std::pair(kSecond, 6 * kSecond));

    struct {
        int64_t t;
        bool keep, active, render;
    } const cases[] = {{1 * kSecond - 1, false, false, false}, {1 * kSecond, true, false, false},
                       {2 * kSecond, true, true, false},       {4 * kSecond, true, true, true},
                       {10 * kSecond, true, false, false},     {11 * kSecond, false, false, false}};
    for (auto& c : cases) {
        EXPECT_EQ(!effect->inDeactiveRange(c.t), c.keep) << c.t;
        EXPECT_EQ(effect->inActiveRange(c.t), c.active) << c.t;
        EXPECT_EQ(effect->inRenderRange(c.t), c.render) << c.t;
    }

    effect->setClipRangeMode(true);
    effect->setClipRange(2 * kSecond, 2 * kSecond + 50000);
    effect->checkRange(10 * kSecond);
    // The clip range of 50000 is raised to the shortest length, 100000.
    EXPECT_EQ(effect->getEffectTimePoint(2 * kSecond), std::pair(int64_t(0), int64_t(100000)));
}

TEST(TransitionInfo, LengthensClipsByMode) {
    struct {
        TransitionOverlayMode mode;
        // The odd length shows the rounding: half of 1000001 is 500000 on both sides, while the
        // other modes use the full length or none.
        int64_t tail, head, stillTail;
    } const cases[] = {{kOverlayHalfEach, 500000, 500000, 500000},
                       {kOverlayNext, 0, 1000001, 0},
                       {kOverlayPrevious, 1000001, 0, 1000001},
                       {kOverlayBoth, 1000001, 1000001, 1000001},
                       {kOverlayStillImages, 0, 0, 1000001}};
    for (auto& c : cases) {
        TransitionInfo info{1000001, c.mode};
        // The first argument asks for the tail of a clip rather than its head, the second tells
        // whether it is a still image.
        EXPECT_EQ(info.getAppendDur(true, false), c.tail) << c.mode;
        EXPECT_EQ(info.getAppendDur(false, false), c.head) << c.mode;
        EXPECT_EQ(info.getAppendDur(true, true), c.stillTail) << c.mode;
    }
    // A negative length must not shorten a clip.
    EXPECT_EQ((TransitionInfo{-5, kOverlayBoth}.getAppendDur(false, false)), 0);
}

TEST(EPAMgr, DeliversTheNewestOfEachKind) {
    struct Mailbox : EPAMgr {
        using EPAMgr::EPAMgr;
        void onNtifyDirtyInfos(VideoCommRenderEnv&, ParticularAttributes& attrs) override {
            delivered = std::move(attrs);
        }
        ParticularAttributes delivered;
    };
    // A shared_mutex can't be copied, so the mailbox works with this one. Declared first, it
    // outlives the mailbox.
    std::shared_mutex mutex;
    Mailbox mailbox(mutex);
    VideoCommRenderEnv env;
    EXPECT_FALSE(mailbox.updateDirtyAttributes(env));

    auto number = [](int n) { return std::make_shared<ParticularAttribute<int>>(n); };
    mailbox.setDirtyAttribute(kAttrVlmFile, number(1));
    mailbox.setDirtyAttribute(kAttrVlmFile, number(2));
    mailbox.setDirtyAttribute(kAttrEffectDir, "folder", number(3));
    EXPECT_TRUE(mailbox.updateDirtyAttributes(env));
    // Three were set, but the second file took the place of the first.
    ASSERT_EQ(mailbox.delivered.size(), 2u);
    auto& newest = static_cast<ParticularAttribute<int>&>(*mailbox.delivered[kAttrVlmFile]);
    EXPECT_EQ(newest.value, 2);
    // Delivery empties the box, so nothing is handed over twice.
    EXPECT_FALSE(mailbox.hasDirtyAttribute(kAttrVlmFile));
    EXPECT_TRUE(mailbox.sameAttrState(kAttrEffectDir, "folder"));
}

}  // namespace
}  // namespace duzevuzuve
