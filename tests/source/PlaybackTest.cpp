#include <gtest/gtest.h>

#include <random>

#include "ClipPlayer.h"
#include "tests/support/Fixtures.h"

using namespace duzevuzuve;

namespace {

constexpr int64_t kFrameUs = 40000;

TEST(Playback, DeliversEveryFrameAndSampleOnce) {
    ClipPlayer clip(fixture("bars.mp4"));
    for (int frame = 0; frame < 500; ++frame) {
        ASSERT_EQ(clip.numberAt(frame * kFrameUs), frame);
    }
    EXPECT_EQ(clip.numberAt(500 * kFrameUs), 499);
    EXPECT_EQ(clip.target->status, MediaRenderStatus::kEndOfStream);

    clip.seek(0);
    clip.numberAt(0);
    const std::vector<float> sound = clip.listen(30 * ClipPlayer::kRate);
    EXPECT_NEAR(sound.size(), 20 * ClipPlayer::kRate, 2 * ClipPlayer::kChunk);
    for (int second = 1; second < 20; ++second) {
        const int expected = second * ClipPlayer::kRate;
        EXPECT_NEAR(findBeep(sound, expected - ClipPlayer::kRate / 2), expected, 100) << second;
    }
}

TEST(Playback, EverySeekShowsAndSoundsItsMoment) {
    ClipPlayer clip(fixture("bars.mp4"));
    std::mt19937 random(1);
    for (int i = 0; i < 200; ++i) {
        const int64_t time = random() % 18 * 1000000 + 110000 + random() % 800000;
        clip.seek(time);
        const int64_t shown = (time + 5555) / kFrameUs;
        ASSERT_EQ(clip.numberAt(time), shown) << time;
        ASSERT_EQ(clip.numberAt(time + kFrameUs), shown + 1) << time;

        const std::vector<float> sound = clip.listen(ClipPlayer::kRate);
        const int64_t toSecond = (1000000 - time % 1000000) * ClipPlayer::kRate / 1000000;
        EXPECT_NEAR(findBeep(sound), toSecond, 100) << time;
    }
}

struct Setting {
    std::string name;
    int64_t trimIn;
    int64_t trimOut;
    double speed;
    bool loop;
};

void PrintTo(const Setting& setting, std::ostream* os) { *os << setting.name; }

class PlaybackSetting : public testing::TestWithParam<Setting> {};

// The picture of a clip against what its settings say about any moment.
TEST_P(PlaybackSetting, PictureMatchesThePlayPoint) {
    const Setting& setting = GetParam();
    ClipPlayer clip(fixture("bars.mp4"));
    clip.manager->changeRenderRate(120);
    clip.source.setTrimPoint(setting.trimIn, setting.trimOut);
    clip.source.setSpeed(setting.speed);
    clip.source.setLoop(setting.loop);
    const auto length =
        static_cast<int64_t>(static_cast<double>(setting.trimOut - setting.trimIn) / setting.speed);
    EXPECT_NEAR(clip.source.getRealDuration(), length, 1);

    const auto numberOf = [&](int64_t time) {
        const int64_t inPass = (time + 5555) % length;
        return (setting.trimIn + static_cast<int64_t>(inPass * setting.speed)) / kFrameUs;
    };
    std::mt19937 random(2);
    const int64_t range = setting.loop ? 3 * length : length - 500000;
    for (int i = 0; i < 20; ++i) {
        const int64_t start = random() % range;
        clip.seek(start);
        for (int64_t time = start; time < start + 400000; time += 20000) {
            ASSERT_NEAR(clip.numberAt(time), numberOf(time), 0) << start << " " << time;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(All, PlaybackSetting,
                         testing::Values(Setting{"Trimmed", 3000000, 9000000, 1, false},
                                         Setting{"Double", 2000000, 18000000, 2, false},
                                         Setting{"Half", 2000000, 6000000, 0.5, false},
                                         Setting{"Loop", 1000000, 5000000, 1, true},
                                         Setting{"DoubleLoop", 10000000, 18000000, 2, true}),
                         [](const auto& info) { return info.param.name; });

}  // namespace
