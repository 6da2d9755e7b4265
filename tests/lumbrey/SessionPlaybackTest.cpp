// The session's preview and its exports, and how they end.
#include <sys/resource.h>

#include <csignal>

#include "tests/lumbrey/Session.h"

using Kind = JqMediaType;
using Clip = JqFilm::Clip;

namespace {

// The view enters its window before it gets its size. A size of 0 by 0 stands for a view that is
// not laid out yet, which the first test needs as its starting point.
std::shared_ptr<platform::View> viewOf(double width, double height) {
    const auto view = std::make_shared<platform::View>();
    view->enterWindow();
    view->resize({width, height});
    return view;
}

}  // namespace

TEST(SessionPlayback, ShowsTheFilmInAView) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    for (const char name : {'r', 'g'}) film.insertClipAtLast(Session::clip(name));
    const auto early = viewOf(0, 0);
    film.setPrepareView(early);
    // Without a size there is nothing to fit the film into, so renderViewSize stays at its
    // default. The empty size handed over next must leave the timeline near 16:9 as well.
    EXPECT_EQ(film.renderViewSize, lumbrey::Size());
    film.setTimelineWindowSize(early->size());
    EXPECT_NEAR(film.getContext()->getTimeline()->getVideoAspect(), 16.0 / 9, 0.01);
    // The first real size gives the film its shape: 100 by 100 makes an aspect of 1. The view's
    // next size, 200 by 100, only fits that square in, which leaves 100 by 100.
    early->resize({100, 100});
    EXPECT_EQ(film.renderViewSize, (lumbrey::Size{100, 100}));
    EXPECT_EQ(film.getContext()->getTimeline()->getVideoAspect(), 1);
    early->resize({200, 100});
    EXPECT_EQ(film.renderViewSize, (lumbrey::Size{100, 100})) << "the film keeps its shape";

    // A draft from old days: the places of overlays are converted once.
    const Clip sticker = Session::item(Kind::kSticker);
    film.insertClipAtLast(sticker);
    sticker->setClipPositionToZero({0.5, 0.5});
    film.creatByDraft = film.fromeOldDraft = true;
    const auto view = viewOf(160, 80);
    // The view is set twice because converting must happen once only: x goes from 0.5 to 0.25, and
    // another halving would leave 0.125.
    for (int i = 0; i < 2; ++i) film.setPrepareView(view);
    EXPECT_EQ(sticker->clipPositionToZero(), (lumbrey::Point{0.25, 0.5}));
    film.removeClip(sticker);

    film.playerSeek(0);
    std::shared_ptr<platform::Image> frame;
    std::optional<lumbrey::Color> color;
    // Both blocks are in place before anything is asked for, as the answers come while waitFor
    // runs. The first call of getFirstFrameImage returns nothing; once the picture has arrived,
    // the getter must return the very image that the block got.
    film.jqplayerCaptureImageBlock = [&](const auto& picture) { frame = picture; };
    film.jqplayerCaptureColorBlock = [&](const auto& c) { color = c; };
    EXPECT_FALSE(film.getFirstFrameImage());
    film.capturesColorWith({0.25, 0.5});
    ASSERT_TRUE(session->waitFor([&] { return frame && color; }));
    EXPECT_GT(color->x, 0.9);
    EXPECT_LT(color->y, 0.1);
    EXPECT_EQ(film.getFirstFrameImage(), frame);
    EXPECT_TRUE(film.getContext()->getSubtitleMode()) << "paused, items stand still";

    // Reports still on their way from the seek before are delivered first, so that the counter set
    // to 0 next counts those of the drag alone.
    platform::MainQueue::pump(std::chrono::milliseconds(50));
    session->positions = 0;
    // Twenty seeks from 0 to 1.9 run without the main queue getting a turn, so their reports have
    // to be merged instead of queued one by one.
    for (int i = 0; i < 20; ++i) film.playerSeek(0.1 * i);
    platform::MainQueue::pump();
    EXPECT_LE(session->positions, 2) << "one of the drag, one of the preview";
    // Each clip lasts two seconds, so 3 lies one second into the second clip, at index 1.
    film.playerSeek(3);
    ASSERT_TRUE(session->waitFor([&] { return std::abs(film.currentTime() - 3) < 0.01; }));
    EXPECT_EQ(film.currentVideoClip(), film.videoArray[1]);
    EXPECT_FALSE(film.currentMusicClip());

    // The film shrinks from 4 to 3.5 seconds. The position 3 still exists and must not move, while
    // the progress has to go from 3 / 4 to 3 / 3.5, about 0.86.
    film.videoArray[1]->setClipTrimout(1.5);
    EXPECT_NEAR(film.currentTime(), 3, 0.01) << "the picture stays, too";
    EXPECT_TRUE(session->waitFor([&] { return std::abs(film.playerProgress - 3 / 3.5) < 0.01; }));

    // A weak pointer doesn't keep the window alive, so it shows whether the film was the last
    // owner although the view still exists.
    const std::weak_ptr window = film.window();
    session->film = nullptr;
    EXPECT_TRUE(window.expired()) << "the view goes on to show the next film";
}

TEST(SessionPlayback, BeginsAgainAtTheEnd) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    const Clip clip = Session::clip('r');
    // Half a second is enough to reach the end several times within a short test.
    clip->setClipTrimout(0.5);
    film.insertClipAtLast(clip);
    const auto view = viewOf(160, 90);
    film.setPrepareView(view);
    film.playerManagerPlay();
    EXPECT_TRUE(session->waitFor([&] { return session->playEnds == 2; }));
    EXPECT_TRUE(film.getContext()->isPlaying());
    // Repeating is on without being asked for. Switched off during the third round, it lets that
    // round finish, which gives the third end, and the wait for a fourth must fail.
    film.isAutoCircle = false;
    EXPECT_TRUE(session->waitFor([&] { return session->playEnds == 3; }));
    EXPECT_FALSE(session->waitFor([&] { return session->playEnds > 3; }, 1));
    // A film without length must give a progress of 0, since a plain 0 / 0 is not a number.
    film.onUpdateCurTlPosition(0, 0);
    EXPECT_EQ(film.playerProgress, 0);
}

// Whatever becomes of an export, the host hears of it once, and may then play and export.
TEST(SessionPlayback, GoesOnAfterEachEndOfAnExport) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    for (const char name : {'r', 'g', 'b'}) film.insertClipAtLast(Session::clip(name));
    const auto view = viewOf(160, 90);
    film.setPrepareView(view);
    // Runs one export and returns both counts as text, so a single comparison checks which report
    // came and that it came once. The extra 50 milliseconds after the first report give a wrong
    // second one time to arrive.
    const auto outcome = [&](const std::string& path) {
        session->ends = session->errors = 0;
        const auto settings = session->settings("film.mp4");
        if (path != "film.mp4") settings->filePath = path;
        film.startExportWithSettings(settings);
        session->waitFor([&] { return session->ends + session->errors > 0; });
        platform::MainQueue::pump(std::chrono::milliseconds(50));
        EXPECT_FALSE(film.isExporting());
        return std::to_string(session->ends) + " ends, " + std::to_string(session->errors) +
               " errors";
    };
    // The position has to pass 0.3 by itself after a seek to 0, which shows that the export gave
    // the player back.
    const auto expectToPlay = [&] {
        film.playerSeek(0);
        film.playerManagerPlay();
        EXPECT_TRUE(session->waitFor([&] { return film.currentTime() > 0.3; }));
        film.playerManagerPause();
    };
    EXPECT_EQ(outcome("film.mp4"), "1 ends, 0 errors");
    expectToPlay();
    EXPECT_EQ(outcome("/no such folder/film.mp4"), "0 ends, 1 errors");
    EXPECT_EQ(film.getErrorText(), "/no such folder/film.mp4: there is no folder /no such folder");
    expectToPlay();
    EXPECT_EQ(outcome(""), "0 ends, 1 errors");
    session->errors = 0;
    // Missing settings can't go through outcome, which builds its own, so this call counts its one
    // error directly.
    film.startExportWithSettings(nullptr);
    EXPECT_TRUE(session->waitFor([&] { return session->errors == 1; }));

    // A write beyond RLIMIT_FSIZE raises SIGXFSZ, which ends the process by default. Ignored, it
    // lets the write fail with an error, much as on a full disk.
    signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit drops, to 2000 bytes. The hard limit stays, or the old value could not
    // be set again; the limit holds for the whole process, so it is lifted right after the export.
    const rlimit full{2000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_EQ(outcome("film.mp4"), "0 ends, 1 errors");
    setrlimit(RLIMIT_FSIZE, &before);

    session->errors = 0;
    film.insertClipAtLast(Session::item(Kind::kWatermark));
    film.startExportWithSettings(session->settings("film.mp4"));
    film.startExportWithSettings(session->settings("other.mp4"));
    platform::MainQueue::pump(std::chrono::milliseconds(50));
    EXPECT_TRUE(film.isExporting()) << "the second tap means the first export";
    // Cancelling is no outcome to report: neither an end nor an error may follow, from either
    // start. It also takes the watermark out of the film.
    film.cancelExportWorking();
    EXPECT_TRUE(film.warterMarkArray.empty());
    platform::MainQueue::pump(std::chrono::milliseconds(100));
    EXPECT_EQ(session->ends + session->errors, 0);
    expectToPlay();
    EXPECT_EQ(outcome("film.mp4"), "1 ends, 0 errors");
}

TEST(SessionPlayback, AnEncoderThatFailsGetsASecondChance) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    film.insertClipAtLast(Session::clip('r'));
    film.insertClipAtLast(Session::item(Kind::kWatermark));
    film.startExportWithSettings(session->settings("film.mp4"));
    // The handler is called directly in place of a real failure. The first call must keep the
    // export and its watermark going without a report; the second ends it with one error.
    film.onHwVideoEncodeError();
    EXPECT_EQ(film.warterMarkArray.size(), 1u);
    EXPECT_TRUE(film.isExporting());
    EXPECT_EQ(session->errors, 0);
    film.onHwVideoEncodeError();
    EXPECT_FALSE(film.isExporting());
    EXPECT_EQ(session->errors, 1);
}

TEST(SessionPlayback, ChoosesTheSizeThatWasAskedFor) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    film.insertClipAtLast(Session::clip('r'));
    const auto settings = session->settings("small.jpg");
    settings->exportMode = 2;
    // At 16:9 a width of 1280 would mean a height of 720. The 360 expected below shows that
    // resolutionMode decides instead.
    settings->videoSize = {1280, 0};
    settings->resolutionMode = 0;
    for (const double aspect : {16.0 / 9, 0.0}) {  // none: the film's, which is the same
        settings->aspect = aspect;
        session->ends = 0;
        film.startExportWithSettings(settings);
        ASSERT_TRUE(session->waitFor([&] { return session->ends == 1; }));
        EXPECT_EQ(platform::readImageInfo(settings->filePath)->height, 360);
    }
    EXPECT_EQ(film.exportSpaceSize(2, 1, 30), 2 * 8000000);
    EXPECT_EQ(film.exportBitrate, 8000000);
}

TEST(SessionPlayback, DrawsAWaveform) {
    const auto session = Session::create();
    const auto request = std::make_shared<JqAudioSampleModel>();
    request->inputPath = Session::media('r');
    request->cachePath = temporaryFile("waves");
    std::filesystem::create_directories(request->cachePath);
    // Three seconds in 300 points make one point for each hundredth of a second. The clip ends at
    // 2, so points from 100 on are silent: index 10 is at 1.1 and loud, index 299 at 3.99 and 0.
    request->startTime = 1;
    request->endTime = 4;
    request->pointNum = 300;
    std::vector<int> samples;
    session->film->jqplayerAudioAnalyseCompleteBlock = [&](const auto& found) { samples = found; };
    session->film->analyseAudioWith(request);
    ASSERT_TRUE(session->waitFor([&] { return !samples.empty(); }));
    ASSERT_EQ(samples.size(), 300u);
    EXPECT_GT(samples[10], 1000);
    EXPECT_EQ(samples[299], 0);
    EXPECT_EQ(session->film->audioDataArray, samples);
}
