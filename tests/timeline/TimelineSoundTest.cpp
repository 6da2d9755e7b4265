#include <gtest/gtest.h>

#include <cmath>
#include <thread>

#include "kestrom/timeline/AudioSourceMixer.h"
#include "kestrom/timeline/Timeline.h"
#include "tests/support/Fixtures.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kSecond = 1000000;
constexpr int kRate = 44100;
const AVSampleAttributes kFormat(AV_SAMPLE_FMT_FLT, kRate, 2);

class TimelineSoundTest : public testing::Test {
protected:
    void SetUp() override {
        timeline->insertVideoTrack(-1, kVideoTrackMain)->setTimelineOutPoint(3 * kSecond);
        timeline->setAudioFormat(kFormat);
        timeline->getStreamingStates()->setStatus(kStreamingCompiling);
    }

    // Mixes the timeline from a time to its end, as an export does.
    void mixFrom(int64_t start) {
        AudioSourceMixer mixer(kFormat, kFormat);
        PlayPeriod period{++serial, start};
        mixer.reset(period);
        timeline->seek(period, false);
        sound.clear();
        for (auto status = MixerStatus::kNotReady; status != MixerStatus::kEnd;) {
            AudioCommRenderEnv env = mixer.getBlock(nullptr, timeline->getStreamingStates().get());
            timeline->renderAudio(env);
            PlayPoint out;
            status = mixer.mixSources(out);
            if (status == MixerStatus::kMixed) {
                auto* data = reinterpret_cast<const float*>(mixer.getMixedFrame()->data[0]);
                sound.insert(sound.end(), data, data + mixer.getMixedFrame()->nb_samples * 2);
            } else {
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
        }
        timeline->stopAudioRender();
        timeline->stopAllDec();
    }

    // The loudest sample within 10 ms of a time after the start.
    float peakAt(double seconds) const {
        float peak = 0;
        size_t first = size_t(std::max(seconds - 0.01, 0.0) * kRate) * 2;
        for (size_t i = first; i < first + kRate / 50 * 2 && i < sound.size(); ++i) {
            peak = std::max(peak, std::abs(sound[i]));
        }
        return peak;
    }

    std::shared_ptr<Timeline> timeline = Timeline::CreateTimeline(nullptr);
    std::vector<float> sound;
    int serial = 0;
};

TEST_F(TimelineSoundTest, PlaysClipsInTheirPlaceAtTheirVolume) {
    auto track = timeline->insertAudioTrack(-1);
    auto clip = track->insertClip(fixture("audio_only.m4a"), -1, kSecond, 2 * kSecond);
    clip->setTrackInPoint(kSecond, true);
    mixFrom(0);
    EXPECT_NEAR(double(sound.size()) / 2 / kRate, 3, 0.05);
    float full = peakAt(1.5);
    EXPECT_GT(full, 0.05);
    EXPECT_LT(peakAt(0.95), full / 50);
    EXPECT_GT(peakAt(1.15), full * 0.9);  // after the ramp that keeps starts from clicking
    EXPECT_GT(peakAt(1.85), full * 0.9);
    EXPECT_LT(peakAt(2.05), full / 50);

    // Half as loud as a whole, and fading out along the clip.
    track->setVolume(0.5);
    auto fade = clip->getAudioEffectMgr()->appendEffect(0, "avoleffect");
    ASSERT_TRUE(fade);
    fade->setFloatVal("volume", 1, 0);
    fade->setFloatVal("volume", 0, kSecond);
    mixFrom(kSecond);
    for (double t : {0.1, 0.5, 0.8}) EXPECT_NEAR(peakAt(t), full / 2 * (1 - t), full / 40) << t;
}

TEST_F(TimelineSoundTest, LoopsMusicToTheEnd) {
    auto clip =
        timeline->insertAudioTrack(-1)->insertClip(fixture("audio_only.m4a"), -1, 0, kSecond);
    clip->setLoop(true);
    mixFrom(0);
    EXPECT_NEAR(double(sound.size()) / 2 / kRate, 3, 0.05);
    // The music hardly breaks off between two rounds.
    const float full = peakAt(0.5);
    EXPECT_GT(full, 0.05);
    for (double t : {0.97, 1.02, 1.5, 1.97, 2.02, 2.85}) EXPECT_GT(peakAt(t), full * 0.95) << t;
}

TEST_F(TimelineSoundTest, AFilmOfSoundAloneIsAsLongAsItsSound) {
    timeline->removeVideoTrack(0);
    const auto track = timeline->insertAudioTrack(-1);
    const auto clip = track->insertClip(fixture("audio_only.m4a"), -1, 0, 2 * kSecond);
    EXPECT_EQ(timeline->getDuration(), 2 * kSecond);
    clip->setLoop(true);  // one round, or it would never end
    EXPECT_EQ(timeline->getDuration(), 2 * kSecond);
    timeline->insertAudioTrack(-1)->insertClip(fixture("audio_only.m4a"), -1, 0, 2500000);
    EXPECT_EQ(timeline->getDuration(), 2500000);
}

// Each cut lies amid a tone, and nobody hears it.
TEST_F(TimelineSoundTest, SplitsLeaveTheSoundWhole) {
    const auto track = timeline->insertAudioTrack(-1);
    const auto clip = track->insertClip(fixture("audio_only.m4a"), -1, 0, 2500000);
    mixFrom(0);
    const std::vector<float> whole = sound;
    for (const int64_t cut : {1234567, 700001, 300123}) ASSERT_TRUE(track->splitClip(0, cut));
    mixFrom(0);
    ASSERT_EQ(sound.size(), whole.size());
    for (size_t i = kRate / 5; i < whole.size(); ++i) ASSERT_NEAR(sound[i], whole[i], 0.001) << i;

    // Where another moment of the media follows, the sound fades.
    ASSERT_TRUE(track->moveClip(0, 1));
    mixFrom(0);
    EXPECT_LT(peakAt(0.4), 0.03);
    EXPECT_GT(peakAt(0.55), 0.08);
}

}  // namespace
}  // namespace duzevuzuve
