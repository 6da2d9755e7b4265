/*
 * Runs a whole TimelineContext against a window, a sound recorder and an event log, and judges it
 * by what is seen and heard. The frames of the test film carry their numbers, so the number read
 * from the presented picture tells which frame is on show. A test typically calls seek(), waits
 * for the kSeekComplete event with the id that seek() returned, and only then reads the picture.
 * Playback tests poll the play position or the picture instead, since the work goes on in the
 * background. The sound tests look for tones, clicks and beeps in the recorded samples.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <functional>
#include <random>
#include <thread>

#include "kestrom/core/EngineSettings.h"
#include "kestrom/effects/PictureEffects.h"
#include "kestrom/effects/VideoMattingEffect.h"
#include "kestrom/effects/VideoSticker.h"
#include "kestrom/playback/TimelineContextHolder.h"
#include "platform/Layer.h"
#include "tests/support/EventLog.h"
#include "tests/support/Fixtures.h"
#include "tests/support/HeardSound.h"
#include "tests/support/MediaFile.h"
#include "tests/support/NumberedVideo.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;
using namespace std::chrono_literals;

namespace {

class Preview : public testing::Test {
protected:
    // Written once for the whole suite: 250 frames at 25 per second make 10 seconds, with 40000
    // microseconds for each frame.
    static void SetUpTestSuite() { ASSERT_TRUE(numbered_video::write(film(), 320, 180, 25, 250)); }
    static std::string film() { return temporaryFile("film.mp4"); }

    void SetUp() override {
        context.timeline()->changeTlVideoSize(320, 180);
        context.timeline()->insertVideoTrack(0, kVideoTrackMain)->insertClip(film(), 0);
        showWindow(20);
        context.connectWindow(window);
    }
    void showWindow(int size) {
        layer->setSize({16.0 * size, 9.0 * size});
        window->setWindow(layer);
        window->changeSize({16U * size, 9U * size});
    }

    // Gives -1 as long as the layer has no picture.
    int shownNumber() const {
        const auto picture = layer->presentedPicture();
        return picture && picture->width > 0 ? numbered_video::readNumber(*picture) : -1;
    }

    // Slow machines get their time.
    template <class Condition>
    static bool waitUntil(Condition condition) {
        // Gives up after 6000 naps of 10 ms, a minute plus whatever the condition itself takes.
        // The condition is asked once more for the result, so it has to stay true once it has been
        // met.
        for (int i = 0; i < 6000 && !condition(); ++i) std::this_thread::sleep_for(10ms);
        return condition();
    }

    // The order matters. Members are destroyed from last to first, so the test lets go of the
    // context before the window, the layer, the log and the recorder. The context is built from
    // events, and the reference below it needs shared to be set.
    HeardSound heard;
    std::shared_ptr<EventLog> events = std::make_shared<EventLog>();
    std::shared_ptr<platform::Layer> layer = std::make_shared<platform::Layer>();
    std::shared_ptr<LiveWindow> window = std::make_shared<LiveWindow>();
    std::shared_ptr<TimelineContext> shared = std::make_shared<TimelineContext>(events);
    TimelineContext& context = *shared;
};

}  // namespace

TEST_F(Preview, ShowsTheFrameOfEverySeek) {
    std::mt19937 random(7);
    for (int i = 0; i < 30; ++i) {
        const int frame = int(random() % 250);
        // The extra 1000 microseconds put the target inside the frame and not on its edge: frame 7
        // lasts from 280000 to 319999 and is asked for at 281000.
        const int id = context.seek(frame * 40000 + 1000);
        ASSERT_TRUE(events->waitForNumbers(kSeekComplete, id)) << frame;
        EXPECT_EQ(shownNumber(), frame);
        EXPECT_EQ(context.getPlayPts(), frame * 40000 + 1000);
    }
    // A fast drag: what counts is where it ends.
    int id = 0;
    for (int frame = 0; frame < 200; frame += 5) id = context.seek(frame * 40000 + 1000);
    ASSERT_TRUE(events->waitForNumbers(kSeekComplete, id));
    EXPECT_EQ(shownNumber(), 195);
    // Far beyond the 10 seconds of the film, which has to end up on its last frame.
    id = context.seek(99000000);
    ASSERT_TRUE(events->waitForNumbers(kSeekComplete, id));
    EXPECT_EQ(shownNumber(), 249);
}

// Nothing waits for the matte's decoder, and no frame is shown without its matte.
TEST_F(Preview, CutsOutTheFrameOfEverySeek) {
    registerPictureEffects();
    const auto clip = context.timeline()->getVideoTrackByIndex(0)->getClipByIndex(0);
    const auto effect = clip->QueryVideoClip()->getVideoEffectMgr(true)->appendEffect(0, "matting");
    const std::string matte = temporaryFile("matte.mp4");
    // Written with the same values as the film, so both have the same number at the same time. A
    // matte from another frame wouldn't fit the picture the number is read from.
    ASSERT_TRUE(numbered_video::write(matte, 320, 180, 25, 250));
    effect->as<VideoMattingEffect>("matting")->setMattingConfig({.path = matte});
    std::minstd_rand random(7);
    for (int i = 0; i < 30; ++i) {
        const int frame = int(random() % 250);
        const int id = context.seek(frame * 40000 + 1000);
        ASSERT_TRUE(events->waitForNumbers(kSeekComplete, id)) << frame;
        EXPECT_EQ(shownNumber(), frame);
    }
}

TEST_F(Preview, GivesTheWindowBackAtOnce) {
    for (int i = 0; i < 20; ++i) {
        context.seek(i * 200000);
        // Gives the seek time to get going, so that the window tends to be taken away in the
        // middle of the work.
        std::this_thread::sleep_for(5ms);
        const auto start = std::chrono::steady_clock::now();
        window->destroyWindow();
        EXPECT_LT(std::chrono::steady_clock::now() - start, 1s);
        showWindow(20 + i);
    }
    const int id = context.seek(2001000);
    ASSERT_TRUE(events->waitForNumbers(kSeekComplete, id));
    EXPECT_EQ(shownNumber(), 50);
    // The last round made the window 16 * (20 + 19) = 624 wide, and the picture must have
    // followed.
    EXPECT_EQ(layer->presentedPicture()->width, 16 * 39);
}

TEST_F(Preview, RoundsItsCorners) {
    TimelineContextHolder holder(shared);
    holder.setBorderColor({1, 0, 0, 1});
    holder.setBorderCornerRadius(0.5F);  // 45 of 180 pixels
    // Gives an x for each point that is red like the border. It seeks again on each call so that a
    // frame is drawn with the new setting.
    const auto covered = [&](bool drawsBorder) {
        holder.setDrawBorder(drawsBorder);
        EXPECT_TRUE(events->waitForNumbers(kSeekComplete, context.seek(7 * 40000 + 1000)));
        EXPECT_EQ(shownNumber(), 7);
        const auto picture = layer->presentedPicture();
        std::string points;
        // The top left corner is a circle of radius 45 around (45, 45). (10, 10) is 49.5 away from
        // that centre and thus in the border, (17, 17) is 39.6 away and still in the picture. The
        // next to last point is the latter's mirror image at the bottom right. (40, 178) and (160,
        // 1) are near an edge but not cut off.
        for (const auto& [x, y] :
             {std::pair(10, 10), {309, 169}, {40, 178}, {17, 17}, {302, 162}, {160, 1}}) {
            const uint8_t* pixel = picture->rowFromTop(y) + 4 * x;
            points += pixel[0] > 240 && pixel[1] < 15 ? 'x' : '-';
        }
        return points;
    };
    EXPECT_EQ(covered(true), "xx----");
    EXPECT_EQ(covered(false), "------");
}

TEST_F(Preview, PicksFramesAndColours) {
    ASSERT_TRUE(events->waitForNumbers(kSeekComplete, context.seek(7 * 40000 + 1000)));
    const int frame = context.videoRenderDriver().captureFrame();
    EXPECT_TRUE(events->waitFor("captureFrame", std::to_string(frame)));
    // 7 is white, white, white, black, ... from the left.
    for (const auto& [x, colour] : {std::pair(0.05F, 0.95F), std::pair(0.35F, 0.05F)}) {
        const int id = context.videoRenderDriver().captureColor(x, 0.5F);
        ASSERT_TRUE(events->waitFor("captureColor", std::to_string(id)));
        // Blue alone is enough to tell white from black.
        EXPECT_NEAR(context.videoRenderDriver().getCapturedColor().b, colour, 0.15);
    }
}

// The app's handle holds back what a drag asks for while a seek is still being shown.
TEST_F(Preview, IssuesOnlyTheSeeksOfADragThatCount) {
    ASSERT_TRUE(events->waitForNumbers(kSeekComplete, context.seek(0)));
    // Without this, waitForAny() below could find the completion of the seek to 0.
    events->clear();
    TimelineContextHolder holder(shared);
    // 0 means that the seek was issued, 1 that its target is held back. A held target leaves the
    // time of the last issue as it was.
    EXPECT_EQ(holder.nSeek(1001000, false), 0);
    const int64_t first = holder.getLastSeekIssueTime();
    EXPECT_EQ(holder.nSeek(2001000, false), 1);
    EXPECT_EQ(holder.nSeek(3001000, false), 1);
    EXPECT_EQ(holder.getLastSeekIssueTime(), first);
    // The position already follows the newest target, although that one is still held back.
    EXPECT_EQ(holder.nGetPlayPts(true), 3001000);
    EXPECT_FALSE(holder.endOfPeriod(1000));

    // The second one isn't shown unless the machine took 100 ms between them.
    int id = int(events->waitForAny(kSeekComplete));
    // Reports each completion to the holder, which then issues the next target it holds. It
    // answers 1 while more are waiting and 0 once the newest is on its way. Issued seeks have
    // consecutive ids, so the next completion to wait for is ++id.
    for (int held = 1; held == 1;) {
        held = holder.nSeekWhenLstCompl(id);
        ASSERT_TRUE(events->waitForNumbers(kSeekComplete, ++id));
    }
    EXPECT_EQ(shownNumber(), 75);

    // A completion that never comes is given up for.
    EXPECT_EQ(holder.nSeek(4001000, false), 1);
    // A time-out counts only if it belongs to the latest issue. The time of the first seek is out
    // of date and changes nothing; the current one releases the held target.
    EXPECT_EQ(holder.nSeekWhenTimeOut(first), 1);
    EXPECT_EQ(holder.nSeekWhenTimeOut(holder.getLastSeekIssueTime()), 0);
    EXPECT_EQ(context.getPlayPts(), 4001000);

    shared = nullptr;
    // The test has dropped its own hold and the holder now lets go too, so context must not be
    // used from here on.
    holder.nRelease();
    EXPECT_EQ(holder.nSeek(0, true), -1);
}

TEST_F(Preview, PlaysInRealTimeAndStandsStillWhenPaused) {
    context.play();
    EXPECT_TRUE(context.isPlaying());
    // Playback has to be under way before the clock is read, or the time it takes to start would
    // be measured as well.
    ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() > 200000; }));
    const int64_t before = context.getPlayPts();
    auto start = std::chrono::steady_clock::now();
    ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() >= before + 1000000; }));
    EXPECT_GT(std::chrono::steady_clock::now() - start, 900ms);
    EXPECT_FALSE(events->numbers(kPlayPosition).empty());

    context.pause();
    int64_t paused = 0;
    // The position may run on for a moment after pause(). It counts as standing still when two
    // readings 100 ms apart are equal.
    ASSERT_TRUE(waitUntil([&] {
        paused = context.getPlayPts();
        std::this_thread::sleep_for(100ms);
        return context.getPlayPts() == paused;
    }));
    EXPECT_TRUE(waitUntil([&] { return std::abs(shownNumber() - paused / 40000) <= 1; }));

    // The window is taken away while frames are drawn for it.
    context.play();
    ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() > paused; }));
    start = std::chrono::steady_clock::now();
    window->destroyWindow();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 1s);
    showWindow(20);

    // Leaves half a second to play. The tolerance of 50000 around the end is a little more than
    // one frame.
    context.seek(9500000);
    EXPECT_NE(events->waitForValue("endTlPlay"), "");
    EXPECT_NEAR(double(context.getPlayPts()), 1e7, 5e4);
    EXPECT_EQ(events->values("endTlPlay").size(), 1U);
}

// It is always late, and mustn't wait until it isn't.
TEST_F(Preview, FollowsASeekWhileItPlaysSlowly) {
    // Not a setting of this context, so it would outlast the test; the last line sets another
    // value for the tests that follow.
    setPreviewFps(8, true);
    context.play();
    ASSERT_TRUE(waitUntil([&] { return shownNumber() > 5; }));
    EXPECT_TRUE(events->waitForNumbers(kSeekComplete, context.seek(5000000)));
    // 5000000 / 40000 = 125 is the frame of the target. Playback goes on, so a later one may be on
    // show by now, but the position must be less than 0.6 seconds past the target.
    EXPECT_GE(shownNumber(), 125);
    EXPECT_LT(context.getPlayPts(), 5600000);
    setPreviewFps(60, false);
}

// Still shows what it did before the seek.
class BehindSticker : public VideoEffect {
public:
    using VideoEffect::VideoEffect;
    // Static because the sticker is created from its name and the test has no pointer to it,
    // atomic because the test changes it while frames are being drawn.
    static inline std::atomic<bool> behind = false;

private:
    MediaRenderState doRender(VideoCommRenderEnv&, VideoCustomRenderInfo&) override {
        return {behind ? MediaRenderStatus::kBehind : MediaRenderStatus::kRendered, true};
    }
};

// The film is late by then, which must not hide that.
TEST_F(Preview, ShowsASeekWithItsStickers) {
    StickerFactory::add<BehindSticker>("behind");
    context.timeline()->getStickerMgr()->appendEffect(0, "behind");
    setPreviewFps(8, true);
    context.play();
    ASSERT_TRUE(waitUntil([&] { return shownNumber() > 5; }));
    // Set before the seek, or the new frame could be shown before the sticker falls behind.
    BehindSticker::behind = true;
    const int id = context.seek(5000000);
    // Half a second without the new frame shows that it is being held back for the sticker. The
    // seek may complete only after the flag is cleared.
    std::this_thread::sleep_for(500ms);
    EXPECT_LT(shownNumber(), 125);
    BehindSticker::behind = false;
    EXPECT_TRUE(events->waitForNumbers(kSeekComplete, id));
    EXPECT_GE(shownNumber(), 125);
    setPreviewFps(60, false);
}

TEST_F(Preview, LetsGoOfItsFilesWhenItStops) {
    const auto isOpen = [](const std::string& path) {
        // A descriptor can be closed between being listed and being read. With an error code,
        // read_symlink() then returns an empty path and doesn't throw.
        std::error_code gone;
        for (const auto& file : std::filesystem::directory_iterator("/proc/self/fd"))
            if (std::filesystem::read_symlink(file, gone) == path) return true;
        return false;
    };
    // The links in /proc/self/fd name the real path, so a relative path or one with symbolic links
    // in it would not compare equal.
    const std::string clip = std::filesystem::canonical(fixture("bars.mp4"));
    context.timeline()->getVideoTrackByIndex(0)->insertClip(clip, 0);
    // stop() must close the file both from playing and from a pause.
    for (const bool pauses : {false, true}) {
        context.seek(1000000);
        context.play();
        ASSERT_TRUE(waitUntil([&] { return context.getPlayPts() > 1300000; }));
        EXPECT_TRUE(isOpen(clip));
        if (pauses) context.pause();
        context.stop();
        EXPECT_TRUE(waitUntil([&] { return !isOpen(clip); }));
    }
}

// The app went to the background and came back.
TEST_F(Preview, ShowsTheSameFrameInANewWindow) {
    for (const int frame : {125, 249}) {
        ASSERT_TRUE(events->waitForNumbers(kSeekComplete, context.seek(frame * 40000 + 1000)));
        for (int i = 0; i < 3; ++i) {
            window->destroyWindow();
            // A new layer has no picture, so a number can't be left over from the old one.
            layer = std::make_shared<platform::Layer>();
            showWindow(20 + i);
            // No seek is made here: the new window alone must bring the frame back, even the very
            // last one.
            ASSERT_TRUE(waitUntil([&] { return shownNumber() >= 0; }));
            EXPECT_EQ(shownNumber(), frame);
        }
    }
}

TEST_F(Preview, GivesWayToAnExportAndComesBack) {
    ASSERT_TRUE(events->waitForNumbers(kSeekComplete, context.seek(1001000)));
    const auto asked = std::make_shared<ExportSetting>();
    asked->path = film() + ".exported.mp4";
    asked->vsetting.width = 160;
    asked->vsetting.height = 90;
    context.compile(asked);
    // During an export seek() returns 0 and issues nothing, and play() has no effect.
    EXPECT_EQ(context.seek(0), 0);
    context.play();
    EXPECT_FALSE(context.isPlaying());
    context.compile(asked);  // starts it again
    EXPECT_EQ(events->waitForEnd(), "AVMuxerEnd");
    EXPECT_NEAR(double(context.getMuxingPts()), 1e7, 5e4);
    EXPECT_TRUE(events->values("error").empty());

    // Ends the export mode: the muxing position is back at 0, and seeks are shown again.
    context.stop();
    EXPECT_EQ(context.getMuxingPts(), 0);
    ASSERT_TRUE(events->waitForNumbers(kSeekComplete, context.seek(3001000)));
    EXPECT_EQ(shownNumber(), 75);
}

// Each clip has a tone of its own, and music runs under all of them.
TEST_F(Preview, PlaysAndExportsTheRightTonesWithoutAClick) {
    context.timeline()->clear(true, true);
    const auto track = context.timeline()->insertVideoTrack(0, kVideoTrackMain);
    // Each clip is trimmed to the second between 0.5 and 1.5 and put after the one before, which
    // gives 3 seconds in all.
    for (const char* clip : {"red.mp4", "lime.mp4", "blue.mp4"})
        track->insertClip(fixture(clip), -1, 500000, 1500000);
    // One second of music, looped up to 3 seconds. It fades in during the first and out during the
    // last.
    const auto music = context.timeline()->insertAudioTrack(-1)->insertClip(
        fixture("audio_only.m4a"), -1, 0, 1000000);
    music->setLoop(true);
    music->setTrackOutPoint(3000000, true);
    music->setFadeDuration({1000000, 1000000}, true);

    context.play();
    ASSERT_FALSE(events->waitForValue("endTlPlay").empty());
    const auto asked = std::make_shared<ExportSetting>();
    asked->path = film() + ".tones.mp4";
    context.compile(asked);
    ASSERT_EQ(events->waitForEnd(), "AVMuxerEnd");
    context.stop();
    std::vector<float> exported;
    for (const auto& frame : MediaFile(asked->path).decode(AVMEDIA_TYPE_AUDIO)) {
        const auto* left = reinterpret_cast<const float*>(frame->data[0]);
        exported.insert(exported.end(), left, left + frame->nb_samples);
    }

    for (const std::vector<float>& sound : {heard.samples(), exported}) {
        ASSERT_GT(sound.size(), 44100 * 2.9);
        for (int second = 0; second < 3; ++second) {
            for (const int hertz : {500, 1000, 2000, 440}) {
                // One speaker's part of a tone of 1/8.
                double expected = 0.125 / std::numbers::sqrt2;
                if (hertz == 440)
                    expected *= second == 1 ? 1 : 0.5;  // amid its fades
                else if (hertz != 500 << second)
                    expected = 0;
                // The window covers 0.3 to 0.7 of the second. It is centred on the middle, so the
                // fades average to a half. Its 17640 samples hold whole periods of each tone, such
                // as 200 at 500 Hz and 176 at 440 Hz, which keeps one tone from being measured as
                // part of another.
                const float* middle = &sound[size_t((second + 0.3) * 44100)];
                EXPECT_NEAR(toneLevel(middle, 17640, hertz, 44100), expected, 0.004)
                    << hertz << " Hz in second " << second;
            }
        }
        // The steepest slope of both tones together; a click would be steeper.
        float step = 0;
        for (size_t i = 1; i < sound.size(); ++i)
            step = std::max(step, std::abs(sound[i] - sound[i - 1]));
        // In the last second the 2000 Hz tone with its amplitude of 0.088 climbs by up to 0.025 a
        // sample and the music by up to 0.006, together about 0.031.
        EXPECT_LT(step, 0.04);
    }
}

// Ten blocks wait to be heard. An edit doesn't wait for them.
TEST_F(Preview, LetsAnEditBeHeardAtOnceAndWithoutAClick) {
    constexpr int kRate = 44100;
    constexpr double kTone = 440;
    const auto music =
        context.timeline()->insertAudioTrack(0)->insertClip(fixture("sound.flac"), 0);
    context.play();
    ASSERT_TRUE(waitUntil([&] { return heard.samples().size() > kRate / 2; }));
    std::vector<size_t> edits;
    for (int i = 0; i < 7; ++i) {
        // How much had been heard when the edit was made; the delay is counted from here.
        edits.push_back(heard.samples().size());
        music->setVolume(i % 2 ? 1 : 0.4F, true);
        std::this_thread::sleep_for(300ms);
    }
    // These change nothing that is heard here.
    music->setVolume(1, true);
    std::this_thread::sleep_for(300ms);
    const size_t steady = heard.samples().size();
    for (int i = 0; i < 5; ++i) {
        // Still about ten seconds beyond what is playing, so the tone must go on as it was.
        music->setTrimOutPoint(13000000 - i * 100000);
        std::this_thread::sleep_for(100ms);
    }
    context.pause();
    const std::vector<float> sound = heard.samples();

    constexpr int kWindow = 501;  // five periods
    // 0.7 is halfway between the two volumes, 0.4 and 1, of a tone of 1/8.
    const auto isLoud = [&](size_t at) {
        return toneLevel(&sound[at], kWindow, kTone, kRate) > 0.7 * 0.125;
    };
    std::vector<double> delays;
    for (size_t i = 0; i < edits.size(); ++i) {
        // Moves on by about a millisecond at a time until the tone has the loudness of this edit:
        // soft for even i, full for odd. If that never happens, the search runs to the end of the
        // recording and gives a long delay.
        size_t at = edits[i];
        while (at + kWindow < sound.size() && isLoud(at) != bool(i % 2)) at += 50;
        delays.push_back(double(at - edits[i]) / kRate);
    }
    std::sort(delays.begin(), delays.end());
    // The middle one of seven, so up to three edits may be slow on a busy machine.
    EXPECT_LT(delays[3], 0.1);
    int quiet = 0;
    for (size_t at = steady; at + kWindow < sound.size(); at += kWindow) quiet += !isLoud(at);
    EXPECT_LE(quiet, 4);

    // In a steady tone each sample follows from the two before it. Where the machine was too busy
    // to play on, it may break.
    int clicks = 0;
    // For a sine, x[i + 2] = 2 * cos(w) * x[i + 1] - x[i], where w is the angle from one sample to
    // the next. This holds at any loudness and phase, so a smooth change of volume hardly disturbs
    // it, but a jump does.
    const double next = 2 * std::cos(2 * std::numbers::pi * kTone / kRate);
    for (size_t i = edits[0], last = 0; i + 2 < sound.size(); ++i) {
        // One break disturbs several samples in a row; those within 100 samples of a counted click
        // belong to it.
        if (std::abs(sound[i + 2] - next * sound[i + 1] + sound[i]) < 0.005 || i - last < 100)
            continue;
        ++clicks;
        last = i;
    }
    EXPECT_LE(clicks, 1);
}

// The film beeps whenever the number of its frame is a multiple of 25.
TEST_F(Preview, ShowsWhatItPlays) {
    context.timeline()->clear(true, true);
    context.timeline()->insertVideoTrack(0, kVideoTrackMain)->insertClip(fixture("bars.mp4"), 0);

    // Plays over the next full second: how far apart that picture and its beep are, in ms.
    constexpr double kNotFound = 1000;
    // Plays to 0.4 seconds past the next full second, from 500000 to 1400000 for instance, so
    // exactly one beep and one flash fall into the stretch. It doesn't pause at the end, which the
    // cases below build on.
    const auto playOn = [&] {
        const size_t beepsBefore = heard.onsets().size();
        const int64_t end = (context.getPlayPts() / 1000000 + 1) * 1000000 + 400000;
        std::vector<HeardSound::Clock::time_point> flashes;
        context.play();
        const auto deadline = HeardSound::Clock::now() + 10s;
        for (int last = shownNumber();
             context.getPlayPts() < end && HeardSound::Clock::now() < deadline;) {
            const int number = shownNumber();
            // Catches the step over a multiple of 25, even if a few frames were missed: 24 to 26
            // counts. A seek from 60 to 190 doesn't, as it leaps over more than one multiple.
            if (number / 25 == last / 25 + 1 && number < last + 5)
                flashes.push_back(HeardSound::Clock::now());
            last = number;
            std::this_thread::sleep_for(1ms);
        }
        const auto beeps = heard.onsets();
        // With none or several of either there is no telling which belong together.
        if (beeps.size() != beepsBefore + 1 || flashes.size() != 1) return kNotFound;
        return std::abs(
            std::chrono::duration<double, std::milli>(flashes[0] - beeps.back()).count());
    };
    // Run in this order: each case starts from the playback that the one before left running.
    struct {
        const char* name;
        std::function<void()> start;
    } const cases[] = {
        {"from the midst", [&] { context.seek(500000); }},
        {"after a pause",
         [&] {
             context.pause();
             std::this_thread::sleep_for(300ms);
         }},
        {"after a seek while it plays", [&] { context.seek(7600000); }},
        {"after a seek while it is paused",
         [&] {
             context.pause();
             context.seek(12600000);
         }},
    };
    for (const auto& [name, start] : cases) {
        double apart = kNotFound;
        // Any attempt below 40 ms, the length of one frame, is enough. kNotFound is above that, so
        // a failed match is tried again too.
        for (int i = 0; i < 3 && apart >= 40; ++i) {  // the machine may be busy with something else
            start();
            apart = playOn();
        }
        EXPECT_LT(apart, 40) << name;
    }
}
