/*
 * Runs the analyser over films made so that their best moment is known, and checks which moments
 * it finds, which errors it reports and how it stops. Analysis makes one job per file and sends
 * what is reported to a Listener; the main queue has to be pumped for that to arrive. The moments
 * are asked for after the job has ended, by the index of the file. The tests that stop it use
 * named pipes to hold a thread at a certain point.
 */
#include "kestrom/app/UxVideoAnalyserMgr.h"

#include <sys/stat.h>

#include <atomic>
#include <fstream>
#include <thread>

#include "kestrom/app/UxOpenCVTools.h"
#include "tests/app/Host.h"
#include "tests/support/ColourNetworks.h"
#include "tests/support/MadeMedia.h"

namespace {

struct Listener : UxJobCallback {
    void onJobProgress(const std::shared_ptr<UxJobRunner>&, int64_t now, int64_t total) override {
        // Progress may not go back, so position must be set to 0 before the same listener hears a
        // second run.
        EXPECT_GE(now, position);
        position = now;
        duration = total;
    }
    void onJobEnd(const std::shared_ptr<UxJobRunner>&) override { ended = true; }
    void onJobEvent(const std::shared_ptr<UxJobRunner>&, bool error,
                    const std::string& value) override {
        EXPECT_TRUE(error);
        errors.push_back(value);
    }
    int64_t position = 0, duration = 0;
    bool ended = false;
    std::vector<std::string> errors;
};

struct Analysis {
    explicit Analysis(const std::vector<std::string>& files, const std::string& model = "")
        : job(UxVideoAnalyserMgr::init(model, false)) {
        std::vector<std::shared_ptr<UxJobDesc>> descs;
        // One job per file with one input each, so the index of a file is the one that
        // findBestSegments takes.
        for (const std::string& file : files) {
            descs.push_back(UxJobDesc::create());
            descs.back()->inputs = {UxJobInput::create()};
            descs.back()->inputs[0]->inFile = file;
        }
        job->cbDelegate = listener;
        job->setJobs(descs);
    }
    // False if the job does not start or its end is not heard in time. The listener's ended is not
    // reset, so this can wait only for the first end.
    bool run() {
        return job->startJob() && pumpUntil([this] { return listener->ended; });
    }

    const std::shared_ptr<Listener> listener = std::make_shared<Listener>();
    const std::shared_ptr<UxVideoAnalyserMgr> job;
};

// Made of filters.
std::string film(const std::string& name, const std::string& filters) {
    return makeMedia(name, "-f lavfi -i \"" + filters + "\" -c:v libx264 -preset ultrafast");
}

// Whether a moment lies between two times, give or take the time between two samples.
bool isWithin(const UxAVSegment& moment, double start, double end) {
    // With 0.4 s to spare, a moment from 5.7 s to 9.7 s still lies within 6 and 12, and one from
    // 5.5 s does not.
    constexpr double kSample = 0.4;
    return double(moment.beginUs) / 1e6 > start - kSample &&
           double(moment.endUs) / 1e6 < end + kSample;
}

}  // namespace

TEST(VideoAnalyserMgr, FindsTheSharpScene) {
    const std::string scene = "testsrc2=s=320x180:r=30:d=6";
    // Four parts of 6 s: blurred, sharp, black, blurred. The other film has no cuts, but is sharp
    // in the same time from 6 s to 12 s and fades out from frame 450, at 15 s. Together they last
    // the 48 s expected as progress.
    const std::string cut =
        film("cut.mp4", scene + ",gblur=8[a];" + scene + "[b];color=black:s=320x180:r=30:d=6[c];" +
                            scene + ",gblur=8[d];[a][b][c][d]concat=n=4");
    const std::string uncut =
        film("uncut.mp4",
             "testsrc2=s=320x180:r=30:d=24,gblur=8:enable='not(between(t,6,12))',fade=out:450:60");
    Analysis analysis({cut, uncut});
    ASSERT_TRUE(analysis.run());
    EXPECT_TRUE(analysis.listener->errors.empty());
    EXPECT_EQ(analysis.listener->position, 48000000);
    EXPECT_EQ(analysis.listener->duration, 48000000);

    for (const int input : {0, 1}) {
        SCOPED_TRACE(input);
        const auto best = analysis.job->findBestSegments(input, 1, 4000000);
        ASSERT_EQ(best.size(), 1U);
        EXPECT_TRUE(isWithin(best[0], 6, 12));
        EXPECT_EQ(best[0].endUs - best[0].beginUs, 4000000);

        const auto three = analysis.job->findBestSegments(input, 3, 4000000);
        ASSERT_EQ(three.size(), 3U);
        // The moments come in the order of time and do not overlap. Their rank is in prior, and 0,
        // the best, must be the one in the sharp scene and no other.
        for (size_t i = 0; i < 3; ++i) {
            EXPECT_LE(three[i].endUs - three[i].beginUs, 4000000);
            EXPECT_GE(three[i].beginUs, i > 0 ? three[i - 1].endUs : 0);
            EXPECT_EQ(three[i].prior == 0, isWithin(three[i], 6, 12));
        }
    }

    const std::vector<int64_t> durations = {2000000, 4000000, 1000000};
    const auto moments = analysis.job->findFixDurBestSegments(durations);
    ASSERT_EQ(moments.size(), 3U);
    // The moments come in the order of the durations asked for, each with exactly its length, and
    // spread over both films.
    for (size_t i = 0; i < 3; ++i) {
        EXPECT_EQ(moments[i].endUs - moments[i].beginUs, durations[i]);
        EXPECT_EQ(moments[i].file, i < 2 ? cut : uncut);
    }
    EXPECT_GE(moments[1].beginUs, moments[0].endUs);
    EXPECT_TRUE(isWithin(moments[0], 6, 12) && isWithin(moments[2], 6, 12));
}

TEST(VideoAnalyserMgr, FindsAShortSceneAmongFewFrames) {
    const auto scene = [](const std::string& more) { return "testsrc2=s=320x180:r=12:" + more; };
    // The scene is as long as the moment asked for: after 8 s of blur and 3 s of black it lasts
    // from 11 s to 14 s, at only 12 frames a second.
    Analysis analysis({film(
        "few.mp4", scene("d=8,gblur=8[a];") + "color=black:s=320x180:r=12:d=3[b];" +
                       scene("d=3,hue=90[c];") + scene("d=8,gblur=6[d];[a][b][c][d]concat=n=4"))});
    ASSERT_TRUE(analysis.run());
    const auto best = analysis.job->findBestSegments(0, 1, 3000000);
    ASSERT_EQ(best.size(), 1U);
    EXPECT_TRUE(isWithin(best[0], 11, 14)) << best[0].beginUs << ' ' << best[0].endUs;
}

TEST(VideoAnalyserMgr, FindsWhereThereIsSomebody) {
    // The picture stays the same except for a red box from 11 s to 16 s, so only what the model
    // finds in it can single out that time.
    const std::string path =
        film("somebody.mp4",
             "color=0x202020:s=320x180:r=30:d=20,drawgrid=w=40:h=40:c=0x606060,"
             "drawbox=0:0:160:90:red:fill:enable='between(t,11,16)'");
    Analysis analysis({path}, colourModel());
    ASSERT_TRUE(analysis.run());
    const auto best = analysis.job->findBestSegments(0, 1, 4000000);
    ASSERT_EQ(best.size(), 1U);
    EXPECT_TRUE(isWithin(best[0], 11, 16)) << best[0].beginUs << ' ' << best[0].endUs;
}

TEST(VideoAnalyserMgr, NamesABrokenFilmAndGoesOn) {
    std::vector<std::string> files(10, fixture("red.mp4"));
    files[3] = temporaryFile("broken.mp4");
    std::ofstream(files[3]) << "no film";
    files[5] = temporaryFile("half.mp4");
    // Half of this film can still be opened, so it fails later than the broken one: while frames
    // are read.
    std::filesystem::copy(fixture("header_first.mp4"), files[5]);
    std::filesystem::resize_file(files[5], std::filesystem::file_size(files[5]) / 2);
    files[7] = fixture("still.jpg");  // has no best moment, but is no error
    Analysis analysis(files);
    ASSERT_TRUE(analysis.run());
    EXPECT_EQ(analysis.listener->errors,
              (std::vector{files[3] + " open reader failed", files[5] + " read frame failed"}));
    for (int i = 0; i < 10; ++i) {
        const auto best = analysis.job->findBestSegments(i, 1, 1000000);
        ASSERT_EQ(best.size(), 1U);
        EXPECT_EQ(best[0].file, files[size_t(i)]);
        // The half film still yields a moment from the part that was read. The broken film and the
        // still picture each return one entry with their path, but not of the length asked for.
        const bool analysed = i != 3 && i != 7;
        EXPECT_EQ(best[0].endUs - best[0].beginUs == 1000000, analysed);
    }
    // An index past the last file and an empty list of durations both give nothing.
    EXPECT_TRUE(analysis.job->findBestSegments(10, 1, 1000000).empty());
    EXPECT_TRUE(analysis.job->findFixDurBestSegments({}).empty());

    Analysis nothing({});
    EXPECT_TRUE(nothing.run());
    EXPECT_TRUE(nothing.job->findFixDurBestSegments({1000000}).empty());
}

TEST(VideoAnalyserMgr, StopsWithoutAWord) {
    Analysis analysis(std::vector<std::string>(20, fixture("red.mp4")));
    const auto startAndWait = [&] {
        analysis.listener->position = 0;
        EXPECT_TRUE(analysis.job->startJob());
        EXPECT_TRUE(pumpUntil([&] { return analysis.listener->position > 0; }));
    };
    startAndWait();
    // No progress, end or error may be heard after this, even though the queue is pumped for
    // another 200 ms.
    analysis.job->stopJob();
    const int64_t position = analysis.listener->position;
    for (int i = 0; i < 10; ++i) platform::MainQueue::pump(std::chrono::milliseconds(20));
    EXPECT_EQ(analysis.listener->position, position);
    EXPECT_FALSE(analysis.listener->ended);
    EXPECT_TRUE(analysis.listener->errors.empty());

    startAndWait();
    analysis.listener->position = 0;
    // New jobs replace the running ones. The empty list ends at once, and a position still at 0
    // shows that nothing more came from the old films.
    analysis.job->setJobs({});
    EXPECT_TRUE(analysis.run());  // in place of the one that runs
    EXPECT_EQ(analysis.listener->position, 0);
}

// The films that follow have no known end then. That their sum overflowed, only sanitisers tell.
TEST(VideoAnalyserMgr, StopsWhileItMeasuresTheFilms) {
    const std::string slow = temporaryFile("pipe.mp4");
    ASSERT_EQ(mkfifo(slow.c_str(), 0600), 0);
    Analysis analysis({fixture("red.mp4"), slow, fixture("red.mp4")});
    ASSERT_TRUE(analysis.job->startJob());
    // Being declared after the analysis, the stream is destroyed first. That closes the pipe and
    // lets a blocked reader go before the analysis is taken down.
    const std::ofstream file(slow);  // opens when the second film is, which lasts until it closes
    std::filesystem::remove(slow);   // nobody comes to open it a second time
    analysis.job->stopJob();
}

// A process may end right after that, and a thread that still loads would crash in its statics.
TEST(VideoAnalyserMgr, LeavesNoThreadAtWorkWhenReleased) {
    const std::string model = temporaryFile("slow.mlmodelc"), pipe = model + "/model.param";
    std::filesystem::create_directories(model);
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    // The optional lets the test destroy the analysis at a chosen moment, before its own scope
    // ends.
    std::optional<Analysis> analysis(std::in_place, std::vector{fixture("red.mp4")}, model);
    ASSERT_TRUE(analysis->job->startJob());
    std::ofstream file(pipe);  // opens when the loading begins, which lasts until it is closed
    std::atomic<bool> loading = true;
    const std::jthread slowDisk([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        // The flag must change before the file is closed. The other way round, the loading could
        // end and reset() return while the flag is still true.
        loading = false;
        file.close();
    });
    analysis->job->stopJob();
    analysis.reset();
    EXPECT_FALSE(loading);
}

TEST(OpenCVTools, FindTheBoxAroundAllShapes) {
    platform::Image image{40, 30, std::vector<uint8_t>(40 * 30 * 4, 0)};
    // Two separate shapes of two pixels each, drawn in the green channel: pixel 30, 8 is byte (8 *
    // 40 + 30) * 4 + 1 = 1401.
    for (const auto& [x, y] : {std::pair(5, 20), {6, 20}, {30, 8}, {30, 9}})
        image.rgba[size_t(y * 40 + x) * 4 + 1] = 200;
    using Corners = std::array<UxVec2, 4>;
    // The corners go from the upper left clockwise, and the largest coordinates are those of the
    // last pixels themselves: 30 and 20, not 31 and 21.
    EXPECT_EQ(UxOpenCVTools::getContoursRect(image),
              (Corners{{{5, 8}, {30, 8}, {30, 20}, {5, 20}}}));
    constexpr float kLargest = std::numeric_limits<float>::max();
    // With no shape, the smallest coordinates stay at the largest float and the largest ones at 0,
    // so the box is inside out. An image without pixels gives the same.
    const Corners none = {{{kLargest, kLargest}, {0, kLargest}, {0, 0}, {kLargest, 0}}};
    std::fill(image.rgba.begin(), image.rgba.end(), 0);
    EXPECT_EQ(UxOpenCVTools::getContoursRect(image), none);
    EXPECT_EQ(UxOpenCVTools::getContoursRect({}), none);
}
