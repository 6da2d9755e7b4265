/*
 * Exports short timelines to real files and judges them by decoding the result: source pictures
 * carry their number, so a list of numbers shows which frames arrived and in what order. A test
 * builds its film on context.timeline(), takes a request from setting(), hands it to run(), which
 * compiles, waits and stops, and then reads the file back. Two tests call compile() themselves,
 * because they watch the process's threads while an export is going on or before it is stopped.
 * The event log is shared with the context and is the way an export's end or error becomes known.
 * Times on the timeline are in microseconds.
 */
#include <gtest/gtest.h>
#include <malloc.h>
#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <numeric>
#include <thread>

#include "kestrom/playback/TimelineContext.h"
#include "platform/VideoEncoder.h"
#include "tests/support/EventLog.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/MediaFile.h"
#include "tests/support/NumberedVideo.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;
using namespace std::chrono_literals;

namespace {

// A new context and log are built for each test, but source.mp4 is written once and shared by them
// all. A test that wants to damage its source must work on a copy.
class Export : public testing::Test {
protected:
    static void SetUpTestSuite() {
        // 120 frames at 30 a second make 4 s, and frame n begins at n/30 s. The times and numbers
        // expected below are derived from this.
        ASSERT_TRUE(numbered_video::write(temporaryFile("source.mp4"), 320, 180, 30, 120));
    }

    // Frames 10 to 39 of the film, then 60 to 89.
    void fillTimeline(const std::string& source = temporaryFile("source.mp4")) {
        context.timeline()->changeTlVideoSize(320, 180);
        const auto track = context.timeline()->insertVideoTrack(0, kVideoTrackMain);
        // 0.333333 s is where frame 10 begins and 1.333333 s where frame 40 would, so the end is
        // exclusive and 30 frames remain. Index -1 appends, which keeps the clips in the order of
        // these calls.
        track->insertClip(source, -1, 333333, 1333333);
        track->insertClip(source, -1, 2000000, 3000000);
    }

    // The size is the one in which the painted numbers can be read back; a test that changes it
    // can't rely on numbersIn().
    std::shared_ptr<ExportSetting> setting(const std::string& name) {
        auto result = std::make_shared<ExportSetting>();
        result->path = temporaryFile(name);
        result->vsetting.width = 320;
        result->vsetting.height = 180;
        // A file left by an earlier run could pass for the result of an export that wrote nothing.
        // It is no error if there is none.
        std::filesystem::remove(result->path);
        return result;
    }

    // The last word of the export: "AVMuxerEnd" or its error.
    std::string run(const std::shared_ptr<ExportSetting>& asked) {
        // Has to come before compile(), as events may arrive from then on, and the count below is
        // meant for this export alone.
        events->clear();
        context.compile(asked);
        std::string end = events->waitForEnd();
        context.stop();
        // Counted after stop(), so that an error followed by an end, or a second error, is noticed
        // too. It is an EXPECT because ASSERT can't be used in a function that returns a value.
        EXPECT_EQ(events->values("error").size() + events->values("notify").size(), 1U);
        return end;
    }

    // One number for each decoded picture, in order: a dropped, doubled or swapped frame changes
    // the list.
    std::vector<int> numbersIn(const std::string& path) {
        std::vector<int> numbers;
        for (const auto& frame : MediaFile(path).decode(AVMEDIA_TYPE_VIDEO))
            numbers.push_back(numbered_video::readNumber(*frame));
        return numbers;
    }

    // Must stay above the context, which is built from it. Members are destroyed in reverse, so
    // the log also outlives the context that reports to it.
    std::shared_ptr<EventLog> events = std::make_shared<EventLog>();
    TimelineContext context{events};
};

}  // namespace

TEST_F(Export, NeverStretchesTheFilm) {
    const auto track = context.timeline()->insertVideoTrack(0, kVideoTrackMain);
    // A tenth of a second is three frames, enough for the look at the second one below.
    track->insertClip(temporaryFile("source.mp4"), -1, 0, 100000);
    struct Case {
        KGL::Extent2D film, asked, written;  // 0 x 0: never set
    };
    // The order matters, since all cases share one timeline and a size once set remains: the first
    // must run while the film has none. A square request yields the film's 320 x 180, no request
    // yields the film's size, and a tiny 16 x 9 film becomes 1280 x 720, 80 times as large in both
    // directions.
    for (const Case& c : {Case{{}, {320, 180}, {320, 180}},
                          {{320, 180}, {320, 320}, {320, 180}},
                          {{320, 180}, {}, {320, 180}},
                          {{16, 9}, {}, {1280, 720}}}) {
        if (c.film.width > 0) context.timeline()->changeTlVideoSize(c.film.width, c.film.height);
        const auto asked = setting("shape.mp4");
        asked->vsetting.width = int(c.asked.width);
        asked->vsetting.height = int(c.asked.height);
        ASSERT_EQ(run(asked), "AVMuxerEnd");
        const auto frames = MediaFile(asked->path).decode(AVMEDIA_TYPE_VIDEO);
        EXPECT_EQ(frames.at(0)->width, int(c.written.width));
        EXPECT_EQ(frames.at(0)->height, int(c.written.height));
        if (c.written.width != 320) continue;  // the numbers' own size
        EXPECT_EQ(numbered_video::readNumber(*frames.at(1)), 1);
    }
}

TEST_F(Export, HasEveryFrameOfEveryClip) {
    fillTimeline();
    std::vector<int> expected(60);
    std::iota(expected.begin(), expected.begin() + 30, 10);
    std::iota(expected.begin() + 30, expected.end(), 60);
    // Crosses the device's encoder and the other one with different codec names, also an empty
    // one. Each combination must deliver the same 60 pictures.
    for (const auto& [device, codec] : {std::pair(false, "h264"), std::pair(true, ""),
                                        std::pair(false, "libx265"), std::pair(true, "libx265")}) {
        const auto asked = setting("cut.mp4");
        asked->vsetting.hwencoder = device;
        asked->vsetting.codecname = codec;
        asked->vsetting.rcmode = kRateConstantQuality;
        asked->vsetting.crf = 0;  // the engine's choice
        ASSERT_EQ(run(asked), "AVMuxerEnd");
        EXPECT_EQ(numbersIn(asked->path), expected);
        const MediaFile file(asked->path);
        ASSERT_TRUE(file.opened());
        // 60 frames at 30 a second. The tolerance is far below a frame's 33 ms, so a wrong
        // duration of the last frame shows as well.
        EXPECT_NEAR(file.seconds(AVMEDIA_TYPE_VIDEO), 2.0, 0.001);
        // This is the BT.601 matrix; the export from RGBA further down names BT.709 instead.
        EXPECT_EQ(file.stream(AVMEDIA_TYPE_VIDEO)->codecpar->color_space, AVCOL_SPC_SMPTE170M);
        const auto positions = events->numbers(1);
        ASSERT_FALSE(positions.empty());
        // The last report has to reach the full 2 s and not stop at the beginning of the last
        // frame, 59/30 = 1.966667 s.
        EXPECT_EQ(positions.back().first, 2000000);
        EXPECT_EQ(positions.back().second, 2000000);
    }
}

// Cuts leave clips of a few milliseconds, also where only the sound goes on.
TEST_F(Export, HasThePictureOfTheShortestClips) {
    // 112 frames end at 3.733 s while the sound runs to 4.2 s, so a clip from 4 s on has no
    // picture of its own and must show the last one, 111. With open groups, frames shown before a
    // key frame may also depend on it.
    const std::string film =
        makeMedia("open.mp4", "-i " + temporaryFile("source.mp4") +
                                  " -f lavfi -t 4.2 -i sine -frames:v 112 -c:v libx264 "
                                  "-preset ultrafast -bf 3 -g 10 -x264-params open-gop=1");
    // Its first key frame lies before its beginning.
    const std::string cut = makeMedia("cut.mp4", "-ss 0.4 -i " + film + " -t 1 -c copy");
    context.timeline()->changeTlVideoSize(320, 180);
    const auto track = context.timeline()->insertVideoTrack(0, kVideoTrackMain);
    struct Case {
        // A part of the film in microseconds, and the one picture that should fill the whole clip.
        int64_t in, out;
        int number;
    };
    std::vector<int> expected;
    // For example, 3.715 s times 30 is 111.45, which lies within frame 111. The shortest clip
    // lasts a single microsecond.
    for (const Case& c : {Case{4190000, 4200000, 111},
                          {3715000, 3720000, 111},
                          {2332900, 2333333, 69},  // right before a key frame
                          {4000000, 4000001, 111},
                          {1000000, 1001000, 30}}) {
        // Stretched to 0.1 s, each clip covers three frames of the export, hence three equal
        // numbers. At its own length it could fall between two frames and leave nothing to check.
        track->insertClip(film, -1, c.in, c.out)->setTrackDuration(100000, true);
        expected.insert(expected.end(), 3, c.number);
    }
    // The cut starts at 0.4 s, which is frame 12, and 10 ms later that frame is still showing. The
    // earlier pictures that decoding starts from must not appear.
    track->insertClip(cut, -1, 10000, 15000)->setTrackDuration(100000, true);
    expected.insert(expected.end(), 3, 12);
    // Behind its first key frame, the picture is renewed in stripes.
    const std::string stream = makeMedia(
        "stream.ts", "-i " + temporaryFile("source.mp4") +
                         " -c:v libx264 -preset veryfast -g 30 -x264-params intra-refresh=1");
    // Starts on exact frames, such as 70 at 2.333333 s, and lasts three. Decoding has to begin
    // well ahead of these places for the picture to be whole there.
    for (const int first : {33, 70, 100, 114}) {
        track->insertClip(stream, -1, first * 100000 / 3, (first + 3) * 100000 / 3);
        for (int i = 0; i < 3; ++i) expected.push_back(first + i);
    }
    // A recording that begins in its midst is without a whole picture up to frame 95.
    const std::string joined =
        makeMedia("joined.ts", "-i " + stream + " -ss 1.5 -copyinkf -c copy");
    // No whole picture exists within this first tenth of a second, so the first one to come, 95,
    // stands in for all three frames.
    track->insertClip(joined, -1, 0, 100000);
    expected.insert(expected.end(), 3, 95);
    const auto asked = setting("short.mp4");
    ASSERT_EQ(run(asked), "AVMuxerEnd");
    EXPECT_EQ(numbersIn(asked->path), expected);
}

// The film beeps on each of its seconds.
TEST_F(Export, KeepsSoundInStepWithThePicture) {
    const auto track = context.timeline()->insertVideoTrack(0, kVideoTrackMain);
    // Both clips begin and end on whole seconds, so the beeps are due at 0, 1, 2 and 3 s of the
    // export, with the cut at 2 s.
    track->insertClip(fixture("bars.mp4"), -1, 1000000, 3000000);
    track->insertClip(fixture("bars.mp4"), -1, 10000000, 12000000);
    const auto asked = setting("sound.mp4");
    // The film's own rate: second 1 is its frame 25 and second 10 its frame 250, which is picture
    // 50 of the export, the first behind the cut.
    asked->vsetting.framerate = 25;
    ASSERT_EQ(run(asked), "AVMuxerEnd");

    const std::vector<int> numbers = numbersIn(asked->path);
    ASSERT_EQ(numbers.size(), 100U);
    EXPECT_EQ(numbers[0], 25);
    EXPECT_EQ(numbers[50], 250);
    MediaFile file(asked->path);
    EXPECT_EQ(file.stream(AVMEDIA_TYPE_VIDEO)->index, 0);
    EXPECT_NEAR(file.seconds(AVMEDIA_TYPE_AUDIO), 4, 0.05);

    std::vector<float> samples;
    int rate = 0;
    for (const auto& frame : file.decode(AVMEDIA_TYPE_AUDIO)) {
        // Takes the first channel only, and relies on the decoder delivering planar floats.
        const auto* left = reinterpret_cast<const float*>(frame->data[0]);
        samples.insert(samples.end(), left, left + frame->nb_samples);
        rate = frame->sample_rate;
    }
    for (int second = 0; second < 4; ++second) {
        const auto loud = [](float sample) { return std::abs(sample) > 0.02F; };
        // Searches from half a second early, so that a beep that comes too soon is found and not
        // skipped. For second 0 that would lie before the samples, hence the limit.
        const auto from = samples.begin() + std::max(second * rate - rate / 2, 0);
        const auto onset = std::find_if(from, samples.end(), loud) - samples.begin();
        EXPECT_NEAR(double(onset) / rate, second, 0.02);
        // From 0.2 to 0.7 s after each beep's time there must be silence, for second 3 from 3.2 to
        // 3.7 s. This catches doubled beeps and remains of the other clip.
        const auto quiet = samples.begin() + second * rate + rate / 5;
        EXPECT_TRUE(std::none_of(quiet, quiet + rate / 2, loud)) << second;
    }
}

// The encoder then converts the colours itself, by the matrix that the file names.
TEST_F(Export, CanFeedTheDevicesEncoderRgba) {
    const auto track = context.timeline()->insertVideoTrack(0, kVideoTrackMain);
    track->insertClip(temporaryFile("source.mp4"), -1, 333333, 433333);
    track->insertClip(fixture("red.mp4"), -1, 0, 100000);
    const auto asked = setting("rgba.mp4");
    asked->vsetting.hwencoder = asked->vsetting.rgbaformat = true;
    ASSERT_EQ(run(asked), "AVMuxerEnd");
    const auto frames = MediaFile(asked->path).decode(AVMEDIA_TYPE_VIDEO);
    ASSERT_EQ(frames.size(), 6U);
    EXPECT_EQ(numbered_video::readNumber(*frames[1]), 11);
    // Frames 0 to 2 come from the numbered film and 3 to 5 from the red one, so this is the last.
    const AVFrame& red = *frames[5];
    EXPECT_EQ(red.colorspace, AVCOL_SPC_BT709);
    // Pure red in BT.709 has a luma of 16 + 219 * 0.2126, about 63.
    const int wanted[] = {63, 102, 240};  // Y, Cb, Cr; by BT.601 it would be 81, 90, 240
    // Chroma planes have half the height, so row 85 there matches row 170 of luma. The tolerance
    // of 4 is well below the distance between the two matrices, 18 in Y and 12 in Cb.
    for (int plane = 0; plane < 3; ++plane)
        EXPECT_NEAR(red.data[plane][(plane ? 85 : 170) * red.linesize[plane] + 10], wanted[plane],
                    4);
}

// Loudness normalisation lags 3 s behind its input, and the next clip's sound waits for the
// picture: at a cut each stream needs the other to get ahead.
TEST_F(Export, GetsOverACutWithLoudnessNormalisation) {
    const auto track = context.timeline()->insertVideoTrack(0, kVideoTrackMain);
    for (int i = 0; i < 3; ++i) track->insertClip(fixture("bars.mp4"), -1, 0, 5000000);
    const auto asked = setting("loud.mp4");
    asked->vsetting.framerate = 60;
    asked->asetting.agctype = "loudnorm";
    ASSERT_EQ(run(asked), "AVMuxerEnd");
    EXPECT_NEAR(MediaFile(asked->path).seconds(AVMEDIA_TYPE_AUDIO), 15, 0.1);
    // Three clips of 5 s. The limit is less than one frame at 60 a second, so not even one may be
    // missing at the end.
    EXPECT_NEAR(MediaFile(asked->path).seconds(AVMEDIA_TYPE_VIDEO), 15, 0.01);
}

// Nothing but the extension of the path asks for an animation or a still here.
TEST_F(Export, WritesAnimationsAndStills) {
    fillTimeline();
    const auto gif = setting("cut.gif");
    // A third of the film's rate, so every third picture remains: ten from each clip, with the
    // count starting anew at the cut.
    gif->vsetting.framerate = 10;
    ASSERT_EQ(run(gif), "AVMuxerEnd");
    EXPECT_EQ(numbersIn(gif->path), (std::vector{10, 13, 16, 19, 22, 25, 28, 31, 34, 37,  //
                                                 60, 63, 66, 69, 72, 75, 78, 81, 84, 87}));
    const auto still = setting("cut.jpg");
    // Added only after setting() has removed the old file, as std::filesystem takes plain paths
    // and no URLs.
    still->path = "file://" + still->path;
    ASSERT_EQ(run(still), "AVMuxerEnd");
    EXPECT_EQ(numbersIn(still->path), std::vector{10});
    const MediaFile picture(still->path);
    EXPECT_EQ(picture.stream(AVMEDIA_TYPE_VIDEO)->codecpar->width, 320);
    EXPECT_EQ(picture.stream(AVMEDIA_TYPE_VIDEO)->codecpar->height, 180);
}

// Whatever goes wrong is said once, never called an end, and leaves the next export alone.
TEST_F(Export, FailsHonestly) {
    fillTimeline();
    // Each case spoils one thing in an otherwise valid request and names the word that run() must
    // return. All use one context, so a failure that left something behind would disturb the case
    // after it.
    struct Case {
        const char* error;
        std::function<void(ExportSetting&)> spoil;
    };
    const std::vector<Case> cases{
        {"AVMuxerStartError", [](auto& s) { s.path = "/nowhere/film.mp4"; }},
        {"AVMuxerStartError", [](auto& s) { s.path = temporaryFile("film.unknown"); }},
        {"writeToFileFailed", [](auto& s) { s.path = "/nowhere/picture.jpg"; }},
        {"startEncoding", [](auto& s) { s.exportType = 7; }},
        {"startEncoding", [](auto& s) { s.vsetting.preset = "none of them"; }},
    };
    for (const Case& c : cases) {
        const auto asked = setting("failing.mp4");
        asked->vsetting.hwencoder = false;
        // Comes last, so that a case can override what was set above.
        c.spoil(*asked);
        EXPECT_EQ(run(asked), c.error) << asked->path;
    }

    // This holds for the whole process, so it must be set back before the test ends. Hence no
    // ASSERT in between, which would return early and leave it off for later tests.
    platform::VideoEncoder::setAvailable(false);
    const auto asked = setting("fallback.mp4");
    EXPECT_EQ(run(asked), "AVMuxerEnd");
    platform::VideoEncoder::setAvailable(true);
    EXPECT_EQ(numbersIn(asked->path).size(), 60U);
}

// Nobody goes on working for a file that can't be written.
TEST_F(Export, EndsWithAFullDisk) {
    fillTimeline();
    // By default this signal kills the process when a file grows beyond the limit. Ignored, it
    // lets the write fail with an error that the export can report.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    // Only the soft limit is lowered: without privileges, a lowered hard limit could not be raised
    // again afterwards.
    const rlimit small{3000, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    // Not by run(), since its stop() could end the threads that are expected to end on their own.
    context.compile(setting("full.mp4"));
    EXPECT_EQ(events->waitForEnd(), "AVMuxerWriteError");
    // Linux lists each thread of the process here with its name. One that ends between the listing
    // and the reading yields an empty name and counts as gone.
    const auto works = [] {
        return std::ranges::any_of(
            std::filesystem::directory_iterator("/proc/self/task"), [](const auto& task) {
                std::string name;
                std::ifstream(task.path() / "comm") >> name;
                return name == "videoencoder" || name == "audioencoder" || name == "avmuxer";
            });
    };
    // Gives the threads up to 5 s.
    for (int i = 0; i < 500 && works(); ++i) std::this_thread::sleep_for(10ms);
    EXPECT_FALSE(works());
    context.stop();
    setrlimit(RLIMIT_FSIZE, &old);
}

TEST_F(Export, ReportsASourceThatVanished) {
    const std::string source = temporaryFile("vanishing.mp4");
    std::filesystem::copy_file(temporaryFile("source.mp4"), source,
                               std::filesystem::copy_options::overwrite_existing);
    // The clip is inserted while the file is still whole, so the damage is met only by the export.
    fillTimeline(source);
    std::filesystem::resize_file(source, 3000);
    EXPECT_EQ(run(setting("vanished.mp4")), source + ": breaks off after 0.0 of 4 seconds");
    // The timeline still holds the clip, so the second export has to notice by itself that the
    // file is gone.
    std::filesystem::remove(source);
    EXPECT_EQ(run(setting("vanished.mp4")), source + ": there is no such file");
}

// In a film of very short clips, only the next ones are decoded ahead.
TEST_F(Export, OpensFewClipsAtOnce) {
    const auto track = context.timeline()->insertVideoTrack(0, kVideoTrackMain);
    // Forty clips of 0.1 s, each starting 50 ms further into the source than the one before.
    for (int i = 0; i < 40; ++i)
        track->insertClip(temporaryFile("source.mp4"), -1, i * 50000, i * 50000 + 100000);
    context.compile(setting("clips.mp4"));
    long most = 0;
    std::string end;
    // Asks without waiting, so that the threads can be counted every 10 ms while the export runs.
    while ((end = events->waitForEnd(0)).empty()) {
        const std::filesystem::directory_iterator tasks("/proc/self/task");
        most = std::max(most, std::ranges::count_if(tasks, [](const auto& task) {
                            std::string name;
                            std::ifstream(task.path() / "comm") >> name;
                            return name.ends_with("_vhandle");
                        }));
        std::this_thread::sleep_for(10ms);
    }
    EXPECT_EQ(end, "AVMuxerEnd");
    // Without this, a changed thread name would let the limit below pass with nothing counted.
    EXPECT_GT(most, 0);
    // That allows ten clips at a time; all forty together would have 160 threads.
    EXPECT_LE(most, 40);  // each has four threads
}

// Memory and threads are given back, however often a person exports.
TEST_F(Export, CanBeRepeated) {
    context.timeline()
        ->insertVideoTrack(0, kVideoTrackMain)
        ->insertClip(temporaryFile("source.mp4"), 0, 0, 200000);
    const auto threads = [] {
        const std::filesystem::directory_iterator tasks("/proc/self/task");
        return std::distance(begin(tasks), end(tasks));
    };
    const auto exportTimes = [&](int times) {
        // A failed ASSERT leaves only this lambda, and the test goes on to its comparisons.
        for (int i = 0; i < times; ++i) ASSERT_EQ(run(setting("again.mp4")), "AVMuxerEnd");
    };
    // What is set up once and then kept belongs to the baseline, so some exports come before
    // measuring.
    exportTimes(5);
    std::this_thread::sleep_for(500ms);  // decoders that were let go of end on their own
    const auto threadsBefore = threads();
    const size_t bytesBefore = mallinfo2().uordblks;
    exportTimes(20);
    // Threads may take up to 5 s to end. Memory is compared after that, as they may still hold
    // some until then.
    for (int i = 0; i < 500 && threads() > threadsBefore; ++i) std::this_thread::sleep_for(10ms);
    EXPECT_LE(threads(), threadsBefore);
    // Over 20 exports this leaves room for less than 100 kB each, so a single picture kept per
    // export, 86400 bytes in 4:2:0, could still go unnoticed.
    EXPECT_LT(mallinfo2().uordblks, bytesBefore + 2000000) << bytesBefore;
}
