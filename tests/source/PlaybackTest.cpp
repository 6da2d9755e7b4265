#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <random>

#include "ClipPlayer.h"
#include "kestrom/media/speed/VariantSpeedCalculator.h"
#include "kestrom/source/VoiceChangeManager.h"
#include "tests/support/FileContent.h"
#include "tests/support/Fixtures.h"
#include "tests/support/HeardSound.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/Sleep.h"
#include "tests/support/TemporaryFile.h"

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

// A slow drag, back and forth. Some of its seeks come before the picture of the one before, and now
// and then it plays on from there.
TEST(Playback, ShowsTheVeryPictureOfEachSmallStep) {
    std::mt19937 random(4);
    for (const char* film :
         {"bars.mp4", "open_gop_h264.mp4", "open_gop_hevc.mp4", "many_keys.mp4"}) {
        SCOPED_TRACE(film);
        ClipPlayer clip(fixture(film));
        const auto middle = [](int frame) { return frame * kFrameUs + kFrameUs / 2; };
        int frame = 100;
        for (int i = 0; i < 80; ++i) {
            const int farthest = i % 20 == 0 ? 60 : 5;
            frame += int(random() % unsigned(2 * farthest + 1)) - farthest;
            frame = std::clamp(frame, 0, 180);
            clip.seek(middle(frame));
            if (random() % 4 == 0) continue;
            const int last = frame + (random() % 8 == 0 ? 15 : 0);
            for (int shown = frame; shown <= last; ++shown)
                ASSERT_EQ(clip.numberAt(middle(shown)), shown) << i << " from " << frame;
        }
    }
}

// Or the second export of a film would differ from the first one: decoders make up noise, and
// stretchers adapt to the level.
TEST(Playback, EverySeekHearsTheSameSamples) {
    const std::string sounds[] = {
        makeMedia("noise.m4a", "-f lavfi -i anoisesrc=d=3:r=44100:c=pink:s=1"),
        makeMedia("quiet.m4a", "-f lavfi -i sine=f=300:d=3:r=44100,volume=0.02"),
    };
    const std::pair<const char*, std::function<void(SourceSettingAttribute&)>> voices[] = {
        {"as it is", [](auto&) {}},
        {"higher",
         [](auto& settings) {
             settings.tone = {1.3, 1, 1};
         }},
        {"curve", [](auto& settings) { settings.variableSpeed = "ver=1;unit=ms;0=500;3000=2000"; }},
    };
    for (const std::string& sound : sounds) {
        for (const auto& [name, change] : voices) {
            ClipPlayer clip(sound);
            clip.source.changeSettings(change);
            const auto listenAnew = [&clip] {
                clip.seek(0);
                return clip.listen(4 * ClipPlayer::kRate);
            };
            const std::vector<float> first = listenAnew();
            EXPECT_GT(first.size(), 2 * ClipPlayer::kRate) << name;
            EXPECT_TRUE(first == listenAnew()) << sound << ' ' << name;
        }
    }
}

// A preview that draws seldom passes over pictures, and still repeats what the export repeats. How
// long a screen rests at first doesn't tell how many pictures follow.
TEST(Playback, GoesOnWithALoopOfASecond) {
    constexpr int kRests = 15;  // pictures long
    const std::string resting =
        makeMedia("resting.mp4", "-i " + fixture("bars.mp4") +
                                     " -t 3 -an -vf \"select='eq(n,0)+gte(n,15)'\" -vsync vfr "
                                     "-c:v libx264 -bf 0 -g 250");
    struct Case {
        std::string film;
        int64_t length;
        int rate;
    };
    for (const auto& [film, length, rate] :
         {Case{fixture("bars.mp4"), 1000000, 10}, Case{resting, 3000000, 60}}) {
        SCOPED_TRACE(film);
        ClipPlayer clip(film);
        clip.manager->changeRenderRate(rate);
        clip.source.changeSettings([length = length](auto& settings) {
            settings.setTrimPoint(0, length);
            settings.loop = true;
        });
        for (int64_t time = 0; time < 5 * length; time += 100000) {
            const int64_t number = time % length / kFrameUs;
            const bool rests = film == resting && number < kRests;
            ASSERT_NEAR(clip.numberAt(time), rests ? 0 : number, 3) << time;
        }
    }
}

struct Setting {
    std::string name;
    int64_t trimIn;
    int64_t trimOut;
    double speed;
    bool loop;
};

void PrintTo(const Setting& setting, std::ostream* os) {
    *os << setting.name;
}

class PlaybackSetting : public testing::TestWithParam<Setting> {};

// The picture of a clip against what its settings say about any moment.
TEST_P(PlaybackSetting, PictureMatchesThePlayPoint) {
    const Setting& setting = GetParam();
    ClipPlayer clip(fixture("bars.mp4"));
    clip.manager->changeRenderRate(120);
    clip.source.changeSettings([&](auto& settings) {
        settings.setTrimPoint(setting.trimIn, setting.trimOut);
        settings.tone.setSpeed(setting.speed);
        settings.loop = setting.loop;
    });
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
    if (setting.loop) return;
    // The last moment still shows a picture, though the next one, which is cut off, is nearer.
    clip.seek(length - 1);
    EXPECT_EQ(clip.numberAt(length - 1), (setting.trimOut - 1) / kFrameUs);
}

INSTANTIATE_TEST_SUITE_P(All, PlaybackSetting,
                         testing::Values(Setting{"Trimmed", 3000000, 9000000, 1, false},
                                         Setting{"Double", 2000000, 18000000, 2, false},
                                         Setting{"Half", 2000000, 6000000, 0.5, false},
                                         Setting{"Loop", 1000000, 5000000, 1, true},
                                         Setting{"DoubleLoop", 10000000, 18000000, 2, true}),
                         [](const auto& info) { return info.param.name; });

// At 8 frames a second most pictures are spared, but never the ones that later pictures refer to.
TEST(Playback, LowRateShowsRecentPicturesOnly) {
    for (const char* file : {"bars.mp4", "many_keys.mp4"}) {
        ClipPlayer clip(fixture(file));
        clip.manager->changeRenderRate(8);
        clip.seek(3000000);
        for (int64_t time = 3000000; time < 10000000; time += kFrameUs) {
            const int64_t shown = clip.numberAt(time) * kFrameUs;
            ASSERT_LE(shown, time) << file;
            ASSERT_GE(shown, time - 2 * 125000 - kFrameUs) << file;
        }
    }
}

// Decoding doesn't wait for each picture to be drawn.
TEST(Playback, KeepsInStepWhereFewPicturesAreDrawn) {
    ClipPlayer clip(fixture("bars.mp4"));
    ASSERT_EQ(clip.numberAt(0), 0);
    constexpr int64_t kDrawn = 5 * kFrameUs;
    int64_t time = 0;
    for (int i = 0; i < 20; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        clip.tick(time += kDrawn);
    }
    EXPECT_GT(clip.shownNumber() * kFrameUs, time / 2);
}

// A clip that lasts longer than its media rests on the last picture, from wherever it is played.
TEST(Playback, ShowsNothingBehindTheTrimmedPart) {
    ClipPlayer player(fixture("bars.mp4"));
    for (int end = 60; end < 66; ++end) {  // B-frames, and a key frame right at an end
        player.source.changeSettings(
            [&](auto& settings) { settings.setTrimPoint(1000000, end * 40000); });
        player.seek(2500000);
        EXPECT_EQ(player.numberAt(2500000), end - 1);
    }
}

TEST(Playback, SoundBeginsWithTheClipNotWithTheChunk) {
    ClipPlayer clip(fixture("bars.mp4"));
    clip.source.setParentRange(10000, kUnboundedEnd);
    clip.seek(0);
    EXPECT_NEAR(findBeep(clip.listen(2 * ClipPlayer::kRate), 5000), 1.01 * ClipPlayer::kRate, 100);
}

// Beeps lie a second apart in the media. Stretching blurs where they begin, more so when slow, but
// nothing adds up.
TEST(Playback, SoundFollowsTheSpeed) {
    for (const double speed : {0.5, 2.0, 3.0}) {
        ClipPlayer clip(fixture("bars.mp4"));
        clip.source.changeSettings([=](auto& settings) {
            settings.setTrimPoint(500000, 0);
            settings.tone.setSpeed(speed);
        });
        clip.seek(0);
        const std::vector<float> sound = clip.listen(40 * ClipPlayer::kRate);
        EXPECT_NEAR(sound.size(), 19.5 / speed * ClipPlayer::kRate, 0.1 * ClipPlayer::kRate);
        int at = 0;
        for (int beep = 0; beep < 19; ++beep) {
            const double expected = (0.5 + beep) / speed * ClipPlayer::kRate;
            at = findBeep(sound, at);
            EXPECT_NEAR(at, expected, (0.02 + 0.05 / speed) * ClipPlayer::kRate)
                << speed << " " << beep;
            at += static_cast<int>(0.5 / speed * ClipPlayer::kRate);
        }
    }
}

TEST(Playback, EitherVoiceChangerGivesThePitchAndTheTempo) {
    std::vector<float> sounds[2];
    for (const bool ffmpeg : {false, true}) {
        SCOPED_TRACE(ffmpeg ? "FFmpeg" : "SoundTouch");
        enableFFSoundChanger(ffmpeg);
        ClipPlayer clip(fixture("sound.wav"));  // 3 s of 440 Hz
        clip.source.changeSettings([](auto& settings) { settings.tone = {1.5, 1.25, 1}; });
        clip.seek(0);
        const std::vector<float>& sound = sounds[ffmpeg] = clip.listen(4 * ClipPlayer::kRate);
        enableFFSoundChanger(false);
        ASSERT_NEAR(sound.size(), 2.4 * ClipPlayer::kRate, 0.1 * ClipPlayer::kRate);
        EXPECT_NEAR(toneLevel(&sound[ClipPlayer::kRate], 4410, 660, ClipPlayer::kRate), 0.125,
                    0.02);
    }
    EXPECT_FALSE(sounds[0] == sounds[1]);  // as they would be from the same one
}

// Nobody has to seek after a change: picture and sound go to where the media is now.
TEST(Playback, SettingsMoveTheMediaUnderThePlayPoint) {
    struct Change {
        double speed;
        int64_t trimIn;
    };
    ClipPlayer clip(fixture("bars.mp4"));
    int64_t time = 3200000;
    clip.seek(time);
    for (const auto& [speed, trimIn] : {Change{1, 0}, {2, 0}, {1, 0}, {1, 9000000}, {1, 2000000}}) {
        clip.source.changeSettings([&, speed = speed, trimIn = trimIn](auto& settings) {
            settings.tone.setSpeed(speed);
            settings.setTrimPoint(trimIn, 0);
        });
        time = clip.soundTime();
        const auto raw = trimIn + static_cast<int64_t>(static_cast<double>(time) * speed);
        const auto shown = trimIn + static_cast<int64_t>(static_cast<double>(time + 5555) * speed);
        EXPECT_EQ(clip.numberAt(time), shown / kFrameUs) << time;
        const double toBeep = static_cast<double>(1000000 - raw % 1000000) / 1e6 / speed;
        EXPECT_NEAR(findBeep(clip.listen(1.1 * ClipPlayer::kRate)), toBeep * ClipPlayer::kRate,
                    0.05 * ClipPlayer::kRate)
            << time;
    }
}

// A clip that is taken out of its track and put back, for example.
TEST(Playback, GoesOnWhereItWasSwitchedOff) {
    ClipPlayer clip(fixture("bars.mp4"));
    clip.seek(3000000);
    EXPECT_EQ(clip.numberAt(3000000), 75);
    clip.listen(ClipPlayer::kRate / 2);
    clip.source.deactive();
    std::this_thread::sleep_for(std::chrono::milliseconds(50));  // the decoder ends
    EXPECT_EQ(clip.numberAt(3500000), 87);
    const double toBeep = static_cast<double>(4000000 - clip.soundTime()) / 1e6;
    EXPECT_NEAR(findBeep(clip.listen(ClipPlayer::kRate)), toBeep * ClipPlayer::kRate, 100);
}

// A slider that moves while the clip plays.
TEST(Playback, SoundStaysInPlaceWhileItsPitchChanges) {
    ClipPlayer clip(fixture("bars.mp4"));
    clip.seek(0);
    std::vector<float> sound;
    for (int i = 0; i < 40; ++i) {
        clip.source.changeSettings([=](auto& settings) { settings.tone = {1.1 + 0.01 * i, 1, 1}; });
        const std::vector<float> more = clip.listen(4 * ClipPlayer::kChunk);
        sound.insert(sound.end(), more.begin(), more.end());
    }
    for (int second = 1; second <= 3; ++second) {
        EXPECT_NEAR(findBeep(sound, (second - 0.5) * ClipPlayer::kRate), second * ClipPlayer::kRate,
                    0.05 * ClipPlayer::kRate);
    }
}

// Along a curve picture and sound stay with the model, at any seek.
TEST(Playback, PictureAndSoundFollowACurve) {
    const std::string curve = "ver=1;unit=ms;0=500;6000=3000;12000=1000;18000=2000";
    const VariantSpeedCalculator model{curve};
    for (const bool changePitch : {false, true}) {
        ClipPlayer clip(fixture("bars.mp4"));
        clip.manager->changeRenderRate(120);
        clip.source.changeSettings([&](auto& settings) {
            settings.changePitch = changePitch;
            settings.variableSpeed = curve;
        });
        EXPECT_NEAR(clip.source.getRealDuration(), model.getRealPtsUs(20000000), 50000);
        for (const int second : {0, 1, 3, 5, 8, 11, 13, 16}) {
            const int64_t start = model.getRealPtsUs(second * 1000000 + 300000);
            clip.seek(start);
            for (int64_t time = start; time < start + 300000; time += 33333) {
                const auto number = static_cast<int>(model.getRawPtsUs(time + 5555) / kFrameUs);
                ASSERT_NEAR(clip.numberAt(time), number, 0) << time;
            }
            const std::vector<float> sound = clip.listen(ClipPlayer::kRate * 2);
            const int64_t beep = model.getRealPtsUs((second + 1) * 1000000) - start;
            EXPECT_NEAR(findBeep(sound), beep * ClipPlayer::kRate / 1000000,
                        0.08 * ClipPlayer::kRate)
                << second;
        }
    }
}

TEST(Playback, VolumeAndFades) {
    ClipPlayer clip(fixture("audio_only.m4a"));
    const auto loudest = [&](const std::vector<float>& sound, double from, double to) {
        float peak = 0;
        for (auto i = size_t(from * ClipPlayer::kRate); i < size_t(to * ClipPlayer::kRate); ++i) {
            peak = std::max(peak, std::abs(sound.at(i)));
        }
        return peak;
    };
    clip.seek(0);
    const float plain = loudest(clip.listen(2 * ClipPlayer::kRate), 1, 1.1);
    clip.source.setVolume(0.5F);
    clip.source.setFadeDur({1000000, 1000000});
    clip.source.setParentRange(0, 3000000);
    clip.seek(0);
    const std::vector<float> sound = clip.listen(3 * ClipPlayer::kRate - 2048);
    EXPECT_NEAR(loudest(sound, 0.49, 0.51), plain / 4, plain / 50);
    EXPECT_NEAR(loudest(sound, 1.4, 1.5), plain / 2, plain / 50);
    EXPECT_NEAR(loudest(sound, 2.49, 2.51), plain / 4, plain / 50);
}

// Two clips that play side by side exchange their media and go on without a foreign picture.
TEST(Playback, SwappedMediaShowNoWrongFrame) {
    ClipPlayer a(fixture("bars.mp4"));
    ClipPlayer b(fixture("bars.mp4"));
    b.source.changeSettings([](auto& settings) { settings.setTrimPoint(10000000, 0); });
    a.seek(0);
    b.seek(0);
    int swapped = 0;
    for (int frame = 0; frame < 100; ++frame) {
        if (frame % 10 == 5) {
            const int times = frame % 20 == 5 ? 1 : 2;  // twice is back again
            for (int i = 0; i < times; ++i, swapped ^= 1) {
                ChangeableMediaSource::switchContent(a.source, a.target, b.source, b.target);
            }
            a.tick(frame * kFrameUs);
            b.tick(frame * kFrameUs);
            EXPECT_EQ(a.shownNumber() >= 250, swapped == 1) << frame;
            EXPECT_EQ(b.shownNumber() >= 250, swapped == 0) << frame;
        }
        ASSERT_EQ(a.numberAt(frame * kFrameUs), frame + 250 * swapped);
        ASSERT_EQ(b.numberAt(frame * kFrameUs), frame + 250 * (1 - swapped));
    }
}

TEST(Playback, OtherMediaTakeOverAllSettings) {
    ClipPlayer clip(fixture("bars.mp4"));
    clip.source.changeSettings([](auto& settings) { settings.setTrimPoint(4000000, 8000000); });
    EXPECT_EQ(clip.numberAt(0), 100);
    EXPECT_FALSE(clip.source.setSrcPath(fixture("bars.mp4"), kSourceNone));
    EXPECT_TRUE(clip.source.setSrcPath(fixture("bars.mp4"), kSourceVideo));
    clip.source.setParentRange(0, kUnboundedEnd);
    EXPECT_EQ(clip.source.getAudioRender(), nullptr);
    EXPECT_EQ(clip.numberAt(0), 100);
    EXPECT_EQ(clip.source.getRealDuration(), 4000000);

    EXPECT_TRUE(clip.source.setSrcPath("nothing", kSourceNone));
    EXPECT_EQ(clip.source.getVideoRender(clip.target.get()), nullptr);
    EXPECT_EQ(clip.source.getRawAttribute().duration, 0);
}

// An editor crops it, or a synchronised folder takes it away for a moment.
TEST(Playback, FollowsAPhotoThatWasSavedAnew) {
    const auto save = [](const std::string& size) {
        return makeMedia("cropped.png", "-f lavfi -i color=s=" + size + " -frames:v 1");
    };
    const std::string path = save("64x48");
    ClipPlayer clip(path);
    const auto comeBack = [&clip] {
        clip.source.deactive();
        clip.seek(0);
        clip.tick(0);
        return clip.target->image() != nullptr;
    };
    EXPECT_TRUE(comeBack());
    std::filesystem::remove(path);
    EXPECT_FALSE(comeBack());
    save("16x48");
    ASSERT_TRUE(comeBack());
    EXPECT_EQ(clip.target->stored->size.width, 16U);

    EXPECT_TRUE(clip.source.setSrcPath(path, kSourceNone));
    EXPECT_EQ(clip.source.getRawAttribute().video.size.width, 16U);
    EXPECT_FALSE(clip.source.setSrcPath(path, kSourceNone));
}

// Whenever it was decoded in vain, it has grown meanwhile.
TEST(Playback, WaitsForAPhotoThatIsBeingWrittenButNotForLong) {
    const std::string path =
        makeMedia("drawn.png", "-f lavfi -i testsrc2=s=1920x1080,noise=alls=50 -frames:v 1");
    const std::string content = contentOf(path);
    for (const int pieces : {100, 10000}) {  // one a millisecond
        ClipPlayer clip(path);
        clip.source.deactive();
        std::ofstream file(path, std::ios::binary);
        size_t written = content.size() / 2;
        file << content.substr(0, written) << std::flush;
        std::atomic<bool> drawn = false;
        std::thread writer([&] {
            const size_t piece = written / size_t(pieces);
            for (; !drawn && written + piece < content.size(); written += piece, sleepMs(1))
                file << content.substr(written, piece) << std::flush;
            file << content.substr(written) << std::flush;
        });
        clip.seek(0);
        clip.tick(0);
        drawn = true;
        writer.join();
        EXPECT_EQ(clip.target->image() != nullptr, pieces == 100);
        clip.seek(0);
        clip.tick(0);
        EXPECT_TRUE(clip.target->image());
    }
}

TEST(Playback, DamagedMediaPlaysToTheEnd) {
    std::ifstream file(fixture("bars.mp4"), std::ios::binary);
    const std::string whole(std::istreambuf_iterator<char>(file), {});
    const std::string path = temporaryFile("damaged.mp4");
    std::mt19937 random(4);
    for (int round = 0; round < 5; ++round) {
        std::string damaged = whole;
        for (int i = 0; i < 200; ++i)
            damaged[1000 + random() % (whole.size() / 2)] = char(random());
        std::ofstream(path, std::ios::binary) << damaged;

        ClipPlayer clip(path);
        if (!clip.source.getVideoRender(nullptr)) continue;  // it doesn't even open
        for (int64_t time = 0; time < 20000000; time += 500000) clip.numberAt(time);
        clip.numberAt(30000000);
        EXPECT_EQ(clip.target->status, MediaRenderStatus::kEndOfStream) << round;
        if (clip.source.getAudioRender()) clip.listen(30 * ClipPlayer::kRate);
    }
}

TEST(Playback, PhotoIsDecodedNearTheSizeItIsShownAt) {
    ClipPlayer clip(fixture("photo.jpg"));
    const SourceRawAttribute raw = clip.source.getRawAttribute();
    EXPECT_TRUE(raw.hasVideo);
    EXPECT_EQ(raw.video.orientation, kOrientation90);
    EXPECT_FLOAT_EQ(raw.video.ratio, 0.75F);  // as people see it: portrait
    // At most 1.2 times the canvas, whose window may grow.
    for (const auto& [canvas, width] :
         {std::pair{KGL::Extent2D{720, 1280}, 1216}, {{1440, 2560}, 2432}}) {
        clip.manager->changeCanvasSize(canvas);
        clip.tick(0);
        EXPECT_EQ(clip.target->status, MediaRenderStatus::kEndOfStream);
        const auto picture = clip.target->image()->getBitmapImage();
        EXPECT_NEAR(picture->width, width, 4);
        EXPECT_NEAR(picture->height, width * 3 / 4, 4);
    }
}

}  // namespace
