#include <gtest/gtest.h>

#include "kestrom/core/PlainText.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MadeMedia.h"
#include "tests/timeline/TimelineSound.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kSecond = 1000000;

class TimelineSoundTest : public TimelineSound {
protected:
    void SetUp() override {
        timeline->insertVideoTrack(-1, kVideoTrackMain)->setTimelineOutPoint(3 * kSecond);
        timeline->getStreamingStates()->setStatus(kStreamingCompiling);
    }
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
    fade->setEnable(false);
    mixFrom(kSecond);
    for (double t : {0.1, 0.5, 0.8}) EXPECT_NEAR(peakAt(t), full / 2, full / 40) << t;
}

// As recorders for films and concerts write them: FFmpeg knows no places for so many.
TEST_F(TimelineSoundTest, MixesChannelsWithoutAPlace) {
    auto track = timeline->insertAudioTrack(-1);
    for (const int channels : {8, 9, 10, 16, 24}) {
        std::string each = "sin(2*PI*440*t)/8";
        for (int i = 1; i < channels; ++i) each += "|sin(2*PI*440*t)/8";
        const std::string song = makeMedia("many.wav", "-f lavfi -i \"aevalsrc=" + each + ":d=1\"");
        track->removeAllClips();
        track->insertClip(song, -1, 0, kSecond);
        mixFrom(0);
        EXPECT_GT(peakAt(0.5), 0.05) << channels;
    }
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

    // It fades out where the film ends, whether or not it has an end of its own behind that.
    clip->setFadeDuration({0, kSecond}, true);
    for (const int64_t end : {kUnboundedEnd, 4 * kSecond}) {
        clip->setTrackOutPoint(end, end != kUnboundedEnd);
        mixFrom(0);
        for (double t : {1.9, 2.2, 2.5, 2.8})
            EXPECT_NEAR(peakAt(t), full * std::min(3 - t, 1.0), full / 20) << t;
    }
}

// Encoders put some samples before and behind a sound, and say how many.
TEST_F(TimelineSoundTest, RepeatsSongsWithoutAGap) {
    for (const std::string format : {"wav", "mp3", "m4a", "opus", "webm"}) {
        const std::string song = makeMedia("round." + format, "-f lavfi -i sine=441:r=44100 -t 1");
        const auto track = timeline->insertAudioTrack(-1);
        track->insertClip(song, -1, 0, -1)->setLoop(true);
        mixFrom(0);
        constexpr size_t kWave = kRate / 441 * 2;
        for (size_t i = kRate / 5 * 2; i + kWave < size_t(2.8 * kRate) * 2; i += kWave) {
            const float peak = *std::max_element(&sound[i], &sound[i + kWave]);
            ASSERT_NEAR(peak, 0.0884, 0.01) << format << ' ' << double(i) / 2 / kRate;
        }
        timeline->removeAudioTrack(0);
    }
}

TEST_F(TimelineSoundTest, GoesOnWithoutTheMusicOfAnEffectThatCantBePlayed) {
    auto music = timeline->addMusic(fixture("audio_only.m4a"), {}, true, {});
    EXPECT_TRUE(music);
    EXPECT_EQ(timeline->audioTrackCount(), 1);
    music = nullptr;
    EXPECT_FALSE(timeline->addMusic(__FILE__, {}, true, {}));
    EXPECT_EQ(timeline->audioTrackCount(), 0);
}

TEST_F(TimelineSoundTest, MusicOfAClipsEffectGoesWithTheClip) {
    const auto track = timeline->getVideoTrackByIndex(0);
    for (const char* file : {"blue.mp4", "lime.mp4", "blue.mp4"})
        track->insertClip(fixture(file), -1, 0, kSecond)->setVolume(0, true);
    const auto clip = track->getClipByIndex(1);
    const auto music = timeline->addMusic(fixture("audio_only.m4a"), {}, true,
                                          clip->QueryVideoClip()->getVideoEffectMgr());
    music->setRange({kSecond / 2, kUnboundedEnd});
    const auto heard = [&] {
        mixFrom(0);
        std::string places;
        for (double t = 0.25; t < 3; t += 0.5) places += peakAt(t) > 0.05 ? 'x' : '.';
        return places;
    };
    EXPECT_EQ(heard(), "...x..");
    ASSERT_TRUE(track->moveClip(1, 2));
    EXPECT_EQ(heard(), ".....x");
    music->setRange({0, kUnboundedEnd});
    track->getClipByIndex(0)->setTrimOutPoint(kSecond / 2);
    EXPECT_EQ(heard(), "...xx.");
    ASSERT_TRUE(track->removeClip(0));
    EXPECT_EQ(heard(), "..xx..");
    music->setMuted(true);
    EXPECT_EQ(heard(), "......");
}

TEST_F(TimelineSoundTest, AFilmOfSoundAloneIsAsLongAsItsSound) {
    timeline->removeVideoTrack(0);
    const auto track = timeline->insertAudioTrack(-1);
    const auto clip = track->insertClip(fixture("audio_only.m4a"), -1, 0, 2 * kSecond);
    EXPECT_EQ(timeline->getDuration(), 2 * kSecond);
    clip->setLoop(true);  // one round, or it would never end
    EXPECT_EQ(timeline->getDuration(), 2 * kSecond);
    clip->setTrackOutPoint(kUnboundedEnd, true);  // the user wants it to last as long as the film
    EXPECT_EQ(timeline->getDuration(), 2 * kSecond);
    timeline->insertAudioTrack(-1)->insertClip(fixture("audio_only.m4a"), -1, 0, 2500000);
    EXPECT_EQ(timeline->getDuration(), 2500000);
}

// Each cut lies amid a tone, and nobody hears it. One is nearly as far from the sample before it as
// from the next. Matroska rounds times to milliseconds, and such an MP3 has parts of each frame in
// many others before it.
TEST_F(TimelineSoundTest, SplitsLeaveTheSoundWhole) {
    const auto track = timeline->insertAudioTrack(-1);
    for (const std::string& tone :
         {makeMedia("tone.mka", "-f lavfi -i sine -t 3 -c:a aac"),
          makeMedia("tone.mp3", "-f lavfi -i sine -t 3 -q:a 5"), fixture("audio_only.m4a")}) {
        SCOPED_TRACE(tone);
        while (track->getClipCount() > 0) track->removeClip(0);
        track->insertClip(tone, -1, 0, 2500000);
        mixFrom(0);
        const std::vector<float> whole = sound;
        for (const int64_t cut : {1620510, 700001, 300123}) ASSERT_TRUE(track->splitClip(0, cut));
        mixFrom(0);
        ASSERT_EQ(sound.size(), whole.size());
        for (size_t i = kRate / 5; i < whole.size(); ++i)
            ASSERT_NEAR(sound[i], whole[i], 0.001) << i;
    }

    // Where another moment of the media follows, the sound fades.
    ASSERT_TRUE(track->moveClip(0, 1));
    mixFrom(0);
    EXPECT_LT(peakAt(0.4), 0.03);
    EXPECT_GT(peakAt(0.55), 0.08);
}

// The media has samples at other times than the film: a cut lies between those of either.
TEST_F(TimelineSoundTest, SplitsLeaveConvertedSoundWhole) {
    const std::string tone = makeMedia("tone.wav", "-f lavfi -i sine=440:r=48000 -t 2.5");
    const auto track = timeline->insertAudioTrack(-1);
    ASSERT_TRUE(track->insertClip(tone, -1, 0, 2500000));
    mixFrom(0);
    const std::vector<float> whole = sound;
    for (int i = 8; i > 0; --i) ASSERT_TRUE(track->splitClip(0, i * 251370));
    mixFrom(0);
    ASSERT_EQ(sound.size(), whole.size());
    for (size_t i = kRate / 5; i < whole.size(); ++i) ASSERT_NEAR(sound[i], whole[i], 0.01) << i;
}

// A resampler or stretcher that begins anew has another phase: all pieces share one. Some are
// shorter than what it takes in at a time, and the media ends soon behind the last cut.
TEST_F(TimelineSoundTest, SplitsLeaveFilteredSoundWhole) {
    const std::string noise =
        makeMedia("noise.wav", "-f lavfi -i anoisesrc=c=pink:a=0.5:seed=3:r=48000 -t 3");
    for (const std::string speed : {"1", "1 loops", "0.5", "1.5", "2", "curve", "voice"}) {
        const auto track = timeline->insertAudioTrack(-1);
        const auto clip = track->insertClip(noise, -1, 0, 3000000);
        const bool loops = speed.ends_with("loops");  // as editors leave the parts of a song
        if (speed == "curve")
            clip->setVariableSpeed("ver=1;unit=ms;0=500;1500=2000;3000=500");
        else if (speed == "voice")
            clip->setTone({1.26, 1, 1});
        else
            clip->setSpeed(plain::toNumber<float>(speed));
        mixFrom(0);
        const std::vector<float> whole = sound;
        const int64_t end = std::min(track->getDuration(), 3 * kSecond);
        for (const int64_t cut : {end - 210001, end - 450777, int64_t(551235), int64_t(300123)})
            ASSERT_TRUE(track->splitClip(0, cut)) << speed;
        for (int i = 0; loops && i < track->getClipCount(); ++i) {
            const AVTimeRange place = track->getClipByIndex(i)->getTrackRange();
            track->getClipByIndex(i)->setTrackRange(place.getStartUs(), place.getEndUs(), true);
            track->getClipByIndex(i)->setLoop(true);
        }
        mixFrom(0);
        ASSERT_EQ(sound.size(), whole.size());
        const int64_t compared = loops ? end - 100000 : end;  // the last one fades out later
        for (size_t i = 0; i < size_t(double(compared) * kRate / kSecond) * 2; ++i)
            ASSERT_NEAR(sound[i], whole[i], 0.001) << speed << ' ' << i;
        timeline->removeAudioTrack(0);
    }
}

// Under a transition, and wherever its place is longer, a clip's last picture stays.
TEST_F(TimelineSoundTest, FadesOutWhereTheMediaEnds) {
    const auto clip =
        timeline->insertAudioTrack(-1)->insertClip(fixture("audio_only.m4a"), -1, 0, kSecond);
    clip->setMinDuration(2 * kSecond);
    mixFrom(0);
    const float full = peakAt(0.5);
    clip->setFadeDuration({0, 500000}, true);
    mixFrom(0);
    for (double t : {0.4, 0.6, 0.75, 0.9})
        EXPECT_NEAR(peakAt(t), full * std::min(2 - 2 * t, 1.0), full / 20) << t;
}

TEST_F(TimelineSoundTest, HalvesOfAClipDifferInVolumeWithoutAClick) {
    constexpr int64_t kCrest = kSecond + kSecond / 441 / 4;
    const std::string tone = makeMedia("tone.wav", "-f lavfi -i sine=441:r=44100 -t 3");
    struct Half {
        int index;
        float volume;
        AudioFadeAttribute fade;
        double effect = 1;
    };
    for (const Half& half : {Half{1, 0, {}},
                             {0, 0, {}},
                             {0, 1, {0, 300000}},
                             {1, 1, {300000, 0}},
                             {0, 1, {}, 0},
                             {1, 1, {}, 0}}) {
        const auto track = timeline->insertAudioTrack(-1);
        track->insertClip(tone, -1);
        ASSERT_TRUE(track->splitClip(0, kCrest));
        track->getClipByIndex(half.index)->setVolume(half.volume, true);
        track->getClipByIndex(half.index)->setFadeDuration(half.fade, true);
        const auto effects = track->getClipByIndex(half.index)->getAudioEffectMgr();
        effects->appendEffect(0, "avoleffect")->setFloatVal("volume", half.effect);
        mixFrom(0);
        float step = 0;
        for (size_t i = 2; i < sound.size(); ++i)
            step = std::max(step, std::abs(sound[i] - sound[i - 2]));
        EXPECT_GT(step, 0.003);
        EXPECT_LT(step, 0.01) << half.index << ' ' << half.volume << ' ' << half.effect;
        timeline->removeAudioTrack(0);
    }
}

}  // namespace
}  // namespace duzevuzuve
