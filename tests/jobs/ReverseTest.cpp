/*
 * Runs the jobs that turn a film round or encode it anew and compares their output with the input,
 * picture by picture. A test describes input, output and range, starts the job on its own thread,
 * waits for that thread to end and then reads from the shared EventLog how it went. Many films
 * carry a number in each picture, so order and losses can be read from the decoded output. The
 * order in which a film is read backwards and the stack that holds its pictures are also tested
 * alone.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "kestrom/jobs/recodec/VideoRecodecCommon.h"
#include "kestrom/jobs/reverse/AVReverser.h"
#include "kestrom/jobs/reverse/FrameStack.h"
#include "kestrom/jobs/reverse/ReversalPlan.h"
#include "tests/support/EventLog.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/MediaFile.h"
#include "tests/support/NumberedVideo.h"
#include "tests/support/Watched.h"

using namespace duzevuzuve;
namespace fs = std::filesystem;

namespace {

JobDesc describe(const std::string& input, const std::string& output,
                 const AVTimeRange& trim = {}) {
    // An empty trim stands for the whole film, and times are in microseconds. The folder for parts
    // is left as it is; tests that want the film turned round in parts set tmpDir afterwards.
    JobDesc desc;
    desc.inputs.emplace_back(input);
    desc.inputs[0].trim = trim;
    desc.outFile = output;
    return desc;
}

// The last word of the job, which it says once.
std::string waitForEnd(CustomThread& job, const EventLog& events) {
    // The log is read only once the thread has ended, so nothing can still be added to it.
    job.waitThreadExit();
    return events.words();
}

// More than two segments: numbers from 0 to 499, and again from 0 on.
std::string longFilm() {
    // The 20 s film is played twice and cut at 25 s: 625 pictures, of which the second round gives
    // numbers 0 to 124.
    return makeMedia("25s.mp4", "-stream_loop 1 -i " + fixture("bars.mp4") + " -t 25 -c copy");
}

std::string reverse(const JobDesc& desc, const VideoEncSetting& setting = plainVideoEncSetting()) {
    const auto events = std::make_shared<EventLog>();
    AVReverser job(desc, events, setting);
    if (!job.startReverser()) return "not started";
    const std::string end = waitForEnd(job, *events);
    const auto progress = events->numbers(kPlayPosition);
    if (end == "complete") {
        // The last report must have reached the full length. A job that completes without any
        // report breaks this helper, as back() needs an entry.
        EXPECT_EQ(progress.back().first, progress.back().second);
    }
    return end;
}

// Each picture begins where the one that follows it in the film began.
template <class Film, class Reversed>
void expectSameLengths(const Film& film, const Reversed& reversed, double tolerance) {
    // Counting starts at the second picture, because its time depends on how long the film's last
    // one stood, which its pts doesn't tell. With a film at 0, 100 and 400, the third reversed
    // picture must come 300 after the second, just as 400 - 100.
    for (size_t i = 1; i < film.size(); ++i)
        ASSERT_NEAR(double(reversed[i]->pts - reversed[1]->pts),
                    double(film.back()->pts - film[film.size() - i]->pts), tolerance)
            << i;
}

// The settings are optional because not each of these jobs takes one: the transparency job is made
// without. Unlike the reverser, these are started with startThread, which gives no answer to check
// here.
template <class Job, class... Setting>
std::string encodeAnew(const JobDesc& desc, const Setting&... setting) {
    const auto events = std::make_shared<EventLog>();
    Job job(desc, events, setting...);
    job.startThread();
    return waitForEnd(job, *events);
}

}  // namespace

TEST(Reverser, TurnsLongFilmsRoundInOneOrTwoParts) {
    const std::string film = longFilm();
    const auto before = watched::pictures(film);
    const std::string parts = temporaryFile("parts");
    fs::create_directories(parts);
    // B-frames make packets leave the encoder in another order than they are shown, which puts the
    // time stamps to a harder test than the plain setting does.
    VideoEncSetting reordering = plainVideoEncSetting();
    reordering.hwencoder = false;
    reordering.preset = "medium";
    reordering.profile = "high";
    reordering.maxbframes = 3;
    reordering.gopsec = 2.5F;
    // Four runs: each setting once without a folder and once with one, where the job may lay down
    // parts of the film.
    for (const VideoEncSetting& setting : {plainVideoEncSetting(), reordering})
        for (const std::string& folder : {std::string(), parts}) {
            SCOPED_TRACE(folder + setting.preset);
            JobDesc desc = describe(film, temporaryFile("backwards.mp4"));
            desc.tmpDir = folder;
            ASSERT_EQ(reverse(desc, setting), "complete");
            MediaFile file(desc.outFile);
            EXPECT_EQ(file.streamCount(), 1);
            const auto frames = file.decode(AVMEDIA_TYPE_VIDEO);
            ASSERT_EQ(frames.size(), before.size());
            for (size_t i = 0; i < frames.size(); ++i) {
                // Picture 0 of the output belongs to the last one of the film, picture 1 to the
                // one before it. Numbers occur twice in this film, so the right one is looked up
                // by place and not worked out.
                const AVFrame& source = *before[before.size() - 1 - i];
                ASSERT_EQ(numbered_video::readNumber(*frames[i]),
                          numbered_video::readNumber(source));
            }
            expectSameLengths(before, frames, 100);
            // Whatever was laid down on the way must be cleared away once the job is complete.
            EXPECT_TRUE(fs::is_empty(parts));
        }
}

TEST(Reverser, KeepsShapeColoursAndRhythm) {
    const std::string odd = makeMedia("odd.mkv", "-i " + fixture("numbers.mp4") +
                                                     " -t 1 -an -vf format=yuv444p,crop=317:179 "
                                                     "-c:v libx264 -preset ultrafast");
    const std::string fullRange =
        makeMedia("full_range.mp4", "-i " + fixture("bars.mp4") +
                                        " -t 1 -an -vf scale=out_range=full,format=yuvj420p "
                                        "-c:v libx264 -preset ultrafast");
    const std::string ntsc =
        makeMedia("ntsc.mp4", "-i " + fixture("bars.mp4") +
                                  " -t 4 -an -vf setpts=N/TB/59.94 -r 60000/1001 "
                                  "-c:v libx264 -preset ultrafast");
    // Each picture says that its pixels are square, and the container knows better.
    const std::string square =
        makeMedia("square.mp4", "-i " + fixture("bars.mp4") + " -t 1 -an -c:v mpeg4 -q:v 2");
    const std::string phone = makeMedia("phone.3gp", "-i " + square + " -c copy -aspect 4:3");
    for (const std::string& film :
         {phone, fixture("rotated.mp4"), fixture("uneven.mp4"), fixture("hlg.mp4"),
          fixture("vp9.webm"), fixture("wide.ts"), fixture("open_gop_hevc.mp4"),
          fixture("film.avi"), ntsc, fullRange, odd}) {
        SCOPED_TRACE(film);
        const std::string out = temporaryFile("turned_round.mp4");
        ASSERT_EQ(reverse(describe(film, out)), "complete");
        const auto before = watched::pictures(film), after = watched::pictures(out);
        ASSERT_EQ(after.size(), before.size());
        for (size_t i = 0; i < after.size(); ++i) {
            const AVFrame& source = *before[before.size() - 1 - i];
            // The film of 317 x 179 in 4:4:4 is left out of the pixel comparison; its picture
            // count, rhythm and shape are still checked.
            if (film != odd) {
                ASSERT_LT(watched::difference(source, *after[i]), 8) << i;
            }
        }
        // The tolerance is just over a millisecond, since containers such as Matroska usually
        // store times in whole milliseconds.
        expectSameLengths(before, after, 1100);
        MediaInfo was, is;
        was.updateInfo(film), is.updateInfo(out);
        // Shapes are compared as they are displayed, so turning and pixel aspect count, while a
        // side may be rounded: 318 x 180 in place of 317 x 179 moves the ratio only from 1.771 to
        // 1.767.
        EXPECT_NEAR(double(was.displayWidth) / was.displayHeight,
                    double(is.displayWidth) / is.displayHeight, 0.02);
    }
}

// Slides of 1, 3 and 0.5 seconds.
TEST(Reverser, LetsEachPictureStandAsLongAsBefore) {
    // Of nine pictures at two a second, numbers 0, 2 and 8 are kept, which begin at 0, 1 and 4 s.
    // Without vfr the gaps could be filled up with repeated pictures.
    const std::string slides = makeMedia(
        "slides.mp4",
        "-f lavfi -i testsrc2=s=160x96:r=2:d=4.5 -vf \"select=eq(n\\,0)+eq(n\\,2)+eq(n\\,8)\" "
        "-vsync vfr -c:v libx264");
    const std::string out = temporaryFile("slides_back.mp4");
    VideoEncSetting reordering = plainVideoEncSetting();
    reordering.hwencoder = false;
    reordering.profile = "high";
    reordering.maxbframes = 3;
    for (const VideoEncSetting& setting : {plainVideoEncSetting(), reordering}) {
        ASSERT_EQ(reverse(describe(slides, out), setting), "complete");
        std::vector<int64_t> times;
        for (const auto& picture : watched::pictures(out)) times.push_back(picture->pts / 10000);
        // In hundredths of a second: the last slide stands for 0.5 s, the middle one for 3 s from
        // 50 on, and the first begins at 350.
        EXPECT_EQ(times, (std::vector<int64_t>{0, 50, 350}));
        EXPECT_NEAR(MediaFile(out).seconds(AVMEDIA_TYPE_VIDEO), 4.5, 0.01);
        // The length follows the range and not the film: an end at 6 s lies past the film's 4.5 s
        // and still gives 5 s.
        for (const int64_t end : {4'200'000, 6'000'000}) {
            ASSERT_EQ(reverse(describe(slides, out, {1'000'000, end}), setting), "complete");
            EXPECT_NEAR(MediaFile(out).seconds(AVMEDIA_TYPE_VIDEO), double(end) / 1e6 - 1, 0.01);
        }
        // From within the second one, and within nothing else.
        const auto before = watched::pictures(slides);
        // The middle slide lasts from 1 to 4 s, so a range from 2 s on begins inside it and must
        // still show it. Up to 4.5 s the last slide comes in as well; up to 3 s there is just the
        // one.
        for (const int64_t end : {4'500'000, 3'000'000}) {
            ASSERT_EQ(reverse(describe(slides, out, {2'000'000, end}), setting), "complete");
            EXPECT_NEAR(MediaFile(out).seconds(AVMEDIA_TYPE_VIDEO), double(end) / 1e6 - 2, 0.01);
            const auto after = watched::pictures(out);
            ASSERT_EQ(after.size(), end > 4'000'000 ? 2U : 1U);
            // Turned round, the slide in which the range begins comes last.
            EXPECT_LT(watched::difference(*before[1], *after.back()), 8);
        }
    }
}

// Whether or not it jumps from key frame to key frame.
TEST(Reverser, TakesEverySecondPictureOfVeryFastFilms) {
    // The film has 500 pictures and a key frame at least every 75. As 75 is odd, a count begun
    // anew at each key frame would slip from odd numbers to even ones.
    const std::string film = makeMedia("fast.mp4", "-i " + fixture("bars.mp4") +
                                                       " -an -vf setpts=N/TB/120 -r 120 -g 75 "
                                                       "-c:v libx264 -preset ultrafast");
    for (const float seconds : {1.0F, 3.0F}) {
        const std::string out = temporaryFile("slower.mp4");
        VideoEncSetting setting = plainVideoEncSetting();
        setting.gopsec = seconds;
        ASSERT_EQ(reverse(describe(film, out), setting), "complete");
        const auto frames = MediaFile(out).decode(AVMEDIA_TYPE_VIDEO);
        // Half of the 500 remain, beginning with the very last: 499, 497 and so on down to 1.
        ASSERT_EQ(frames.size(), 250U);
        for (int i = 0; i < 250; ++i)
            ASSERT_EQ(numbered_video::readNumber(*frames[size_t(i)]), 499 - 2 * i);
    }
}

TEST(Reverser, WaitsForPicturesThatBeginLate) {
    JobDesc desc = describe(
        makeMedia("late.mp4", "-f lavfi -i sine=d=30 -itsoffset 16 -i " + fixture("bars.mp4") +
                                  " -map 0 -map 1:v -t 30 -c:v copy"),
        temporaryFile("early.mp4"));
    const auto before = watched::pictures(desc.inputs[0].path);
    // Makes sure that the film really has the gap. Its middle, at 15 s, lies before the first
    // picture, so half of its time holds no picture at all.
    ASSERT_GT(before.at(0)->pts, 15'900'000);
    for (const std::string& folder : {std::string(), temporaryFile("")}) {
        desc.tmpDir = folder;
        ASSERT_EQ(reverse(desc), "complete") << folder;
        EXPECT_EQ(watched::pictures(desc.outFile).size(), before.size());
    }
}

TEST(Reverser, TurnsAPartRound) {
    const std::string out = temporaryFile("part.mp4");
    // At 25 pictures a second, number 125 begins at 5.00 s, just before the range, and is left
    // out. Number 126 begins at 5.04 s, 174 at 6.96 s, and 175 falls on the end, which doesn't
    // belong to the range: 49 pictures.
    ASSERT_EQ(reverse(describe(fixture("bars.mp4"), out, {5'010'000, 7'000'000})), "complete");
    const auto frames = watched::pictures(out);
    ASSERT_EQ(frames.size(), 49U);
    EXPECT_EQ(numbered_video::readNumber(*frames.front()), 174);
    EXPECT_EQ(numbered_video::readNumber(*frames.back()), 126);
    // A range a microsecond short of a tenth of a second is refused before any work begins.
    EXPECT_EQ(reverse(describe(fixture("bars.mp4"), out, {0, 99'999})), "not started");
}

TEST(Reverser, LeavesNothingThatPretendsToBeWhole) {
    const std::string film = temporaryFile("keep_me.mp4"), full = temporaryFile("full_disk.mp4");
    fs::copy(fixture("bars.mp4"), film);
    // Each write to /dev/full fails for want of space, so the link acts as an output on a full
    // disk.
    fs::create_symlink("/dev/full", full);
    const std::string cutOff = temporaryFile("cut_short.mp4");
    fs::copy(fixture("header_first.mp4"), cutOff);
    // The header stands in front and survives the cut, so the film can be opened but promises
    // samples that are no longer there.
    fs::resize_file(cutOff, fs::file_size(cutOff) / 2);
    const struct {
        std::string input, output, folder;
    } cases[] = {
        {film, film, ""},
        {film, full, ""},
        {longFilm(), full, temporaryFile("")},
        {longFilm(), temporaryFile("bad_reverse.mp4"), temporaryFile("missing")},
        {film, temporaryFile("missing/bad.mp4"), ""},
        {cutOff, temporaryFile("bad_reverse.mp4"), ""},
        {fixture("sound.wav"), temporaryFile("bad_reverse.mp4"), ""},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.input + " to " + each.output);
        JobDesc desc = describe(each.input, each.output);
        desc.tmpDir = each.folder;
        // These jobs do start and fail on their thread, in contrast to a missing input, which
        // startReverser itself turns down.
        EXPECT_EQ(reverse(desc), "reverseError");
        // The cases with a folder are about turning round in parts, so only the others are tried
        // with the plain encoding job too.
        if (each.folder.empty()) {
            EXPECT_NE(encodeAnew<VideoRecodecCommon>(desc), "complete");
        }
        EXPECT_FALSE(fs::exists(temporaryFile("bad_reverse.mp4")));
    }
    // The film was also named as its own output; its size shows that it wasn't overwritten.
    EXPECT_EQ(fs::file_size(film), fs::file_size(fixture("bars.mp4")));
    EXPECT_EQ(reverse(describe(temporaryFile("missing.mp4"), full)), "not started");
}

// Where the film is read from there on, a key frame that is lost takes its GOP with it, but no
// more.
TEST(Reverser, PassesOverDamageWhereItJumps) {
    const std::string damaged = temporaryFile("lost_key.mp4");
    // A key frame each second at least and no B-frames, so a lost key frame costs 25 pictures at
    // most and none before it.
    const std::string film = makeMedia("steady.mp4", "-i " + longFilm() +
                                                         " -an -c:v libx264 -g 25 -bf 0 "
                                                         "-preset ultrafast");
    const int64_t jump = JobInput(film).findNearestKeyFrame(12'500'000);  // where two parts meet
    const auto demuxer = AVDemuxer::createDemuxer(film);
    const AVPacketPtr packet = newAVPacket();
    ASSERT_GE(demuxer->prepare(kDemuxVideo), 0);
    // Reads on to the packet of that key frame, for its place and size in the file.
    while (packet->pts != jump) {
        av_packet_unref(packet.get());
        ASSERT_TRUE(demuxer->read(packet.get(), false));
    }
    fs::copy(film, damaged);
    // Opened for reading and writing, the file isn't cut to nothing. Only the packet's bytes
    // become zeros, so offsets and index still fit and the damage shows only when that picture is
    // decoded.
    std::fstream(damaged, std::ios::in | std::ios::out | std::ios::binary).seekp(packet->pos)
        << std::string(size_t(packet->size), '\0');
    VideoEncSetting setting = plainVideoEncSetting();
    setting.gopsec = 5;
    const auto before = watched::pictures(film);
    for (const std::string& folder : {std::string(), temporaryFile("")}) {
        SCOPED_TRACE(folder);
        JobDesc desc = describe(damaged, temporaryFile("patched.mp4"));
        desc.tmpDir = folder;
        ASSERT_EQ(reverse(desc, setting), "complete");
        const auto pictures = watched::pictures(desc.outFile);
        EXPECT_GE(pictures.size(), before.size() - 25);
        // The lost pictures may leave a gap but must not pull the rest together: the film's first
        // picture still comes last, at its usual time.
        EXPECT_NEAR(double(pictures.back()->pts), double(before.back()->pts), 50'000);
        EXPECT_EQ(numbered_video::readNumber(*pictures.back()), 0);
    }
}

TEST(Reverser, SaysNothingMoreOnceStopped) {
    for (const bool parts : {false, true}) {
        JobDesc desc = describe(fixture("far_key.mp4"), temporaryFile("never.mp4"));
        if (parts) desc.inputs[0].path = fixture("numbers.mp4");
        desc.tmpDir = parts ? temporaryFile("") : "";
        const auto events = std::make_shared<EventLog>();
        AVReverser job(desc, events);
        ASSERT_TRUE(job.startReverser());
        // A second start while the job runs must report success and do no harm.
        EXPECT_TRUE(job.startReverser());
        // Long enough for the work to begin, but the job must still be busy when it is stopped;
        // had it finished, its last word would be in the log.
        std::this_thread::sleep_for(std::chrono::milliseconds(parts ? 20 : 300));
        job.releaseHandleThread();
        EXPECT_TRUE(events->values("notify").empty() && events->values("error").empty());
        EXPECT_FALSE(fs::exists(desc.outFile));
        // The parts are hidden files in the folder that was named, so leftovers are looked for by
        // the beginning of their names.
        for (const auto& file : fs::directory_iterator(temporaryFile("")))
            EXPECT_FALSE(file.path().filename().string().starts_with(".kestrom-part"))
                << file.path();
    }
}

TEST(ReversalPlan, WalksBackwardsWithoutHoldingMuch) {
    constexpr int64_t kSecond = 1'000'000;
    // Writes a plan as text: a new line for each segment, a bar for each batch, and times in
    // hundredths of a second with the rest cut off, so a bound just short of 1 s reads 99. Pieces
    // up to 3 s and then up to 5 s in one line are batches that run forwards, while the pieces
    // inside a batch run backwards.
    const auto plan = [](double end, const std::vector<double>& keys, double batch) {
        std::vector<int64_t> keyTimes;
        for (const double key : keys) keyTimes.push_back(int64_t(key * kSecond));
        std::string text;
        for (const ReversalPiece& piece : planReversal({0, int64_t(end * kSecond)}, keyTimes,
                                                       int64_t(batch * kSecond), kSecond * 5 / 4))
            text += (piece.beginsSegment ? "\n" : "") + std::string(piece.beginsBatch ? "| " : "") +
                    std::to_string(piece.start / 10'000) + "-" +
                    std::to_string(piece.end / 10'000) + " ";
        return text;
    };
    // Short batches are read on from one to the next, wherever the key frames are.
    EXPECT_EQ(plan(2.5, {0, 0.7, 1.4, 2.1}, 1), "\n| 0-99 | 99-199 | 199-250 ");
    // Long ones from key frame to key frame.
    EXPECT_EQ(plan(5, {0, 1, 2, 2.1, 3, 4}, 3), "\n| 210-300 100-210 0-100 | 400-500 300-400 ");
    // Unless there is none.
    EXPECT_EQ(plan(5, {0}, 3), "\n| 0-299 | 299-500 ");
    // The later segment comes first. Its first batch reaches 20 s on from the key frame at 2.5 s,
    // to just under 22.5 s, and is read in two pieces from the key frames at 20 and 2.5 s; what
    // lies before 2.5 s is left for the second segment.
    EXPECT_EQ(plan(23, {0, 2.5, 20}, 20), "\n| 2000-2249 250-2000 | 2249-2300 \n| 0-250 ");
}

TEST(FrameStack, GivesBackWhatWaitedInAFile) {
    const AVFramePtr pictures[] = {numbered_video::drawNumber(0, 1918, 1080),
                                   numbered_video::drawNumber(1, 1918, 1080)};
    constexpr int kCount = 30;
    // A picture of 1918 x 1080 takes about 3.1 million bytes, so 12 fit and a 13th doesn't. Of the
    // 30 pushed, the rest have to go elsewhere.
    std::atomic<int64_t> room = 40'000'000;  // for 12 of them
    // The second folder doesn't exist, so nothing can be laid down there; the pictures must come
    // back all the same.
    for (const std::string& folder : {temporaryFile(""), temporaryFile("no_such_folder")}) {
        FrameStack stack(folder, room);
        for (int round = 0; round < 2; ++round) {
            for (int i = 0; i < kCount; ++i) {
                // A clone shares the pixels but has its own pts, so thirty pictures with different
                // times cost the test just two drawings.
                std::shared_ptr<AVFrame> frame(av_frame_clone(pictures[i % 2].get()),
                                               AVFrameDeleter());
                frame->pts = i;
                stack.push(frame);
            }
            for (int i = kCount - 1; i >= 0; --i) {
                EXPECT_EQ(stack.top().pts, i);
                const auto frame = stack.pop();
                ASSERT_TRUE(frame);
                EXPECT_EQ(frame->pts, i);
                EXPECT_EQ(numbered_video::readNumber(*frame), i % 2);
                // The number is read from the picture as a whole; this byte shows that the third
                // plane came back too.
                EXPECT_EQ(frame->data[2][7], pictures[i % 2]->data[2][7]);
            }
            EXPECT_EQ(stack.size(), 0U);
            // What the pictures took from the shared room must be given back in full, or the
            // second round would begin with less.
            EXPECT_EQ(room, 40'000'000);
        }
    }
}

TEST(Recodec, MakesFilmsUprightAndBt709) {
    const std::string lying = makeMedia(
        "lying.mp4", "-i " + fixture("upright.mp4") +
                         " -an -vf scale=out_color_matrix=bt2020,format=yuv420p10le -c:v libx265 "
                         "-preset ultrafast -x265-params log-level=error -tag:v hvc1 "
                         "-color_primaries bt2020 -color_trc bt2020-10 -colorspace bt2020nc");
    // Only the rotation is added here, without encoding, so the pixels still lie on their side and
    // the job has to turn them itself.
    const std::string wide =
        makeMedia("wide.mp4", "-i " + lying + " -c copy -metadata:s:v rotate=90");
    const std::string out = temporaryFile("ready.mp4");
    VideoEncSetting small = plainVideoEncSetting();
    small.width = small.height = 200;
    for (const std::string& film : {wide, fixture("rotated.mp4")}) {
        const JobDesc desc = describe(film, out, {510'000, 1'500'000});
        ASSERT_EQ(encodeAnew<VideoRecodecCommon>(desc, small), "complete");
        MediaFile file(out);
        EXPECT_EQ(file.streamCount(), 1);
        const auto frames = file.decode(AVMEDIA_TYPE_VIDEO);
        // The pixels have been turned, so a rotation left in the file would make a player turn
        // them again.
        EXPECT_EQ(av_dict_get(file.stream(AVMEDIA_TYPE_VIDEO)->metadata, "rotate", nullptr, 0),
                  nullptr);
        EXPECT_EQ(frames.at(0)->width, 150);
        EXPECT_EQ(frames.at(0)->height, 200);
        if (film == wide) {
            EXPECT_EQ(frames.at(0)->colorspace, AVCOL_SPC_BT709);
        }
        // At 30 pictures a second the range holds those from 533333 to 1466667, which makes 29.
        // The first of them is also shown from 0 on, since it begins 23333 after the range does.
        ASSERT_EQ(frames.size(), 30U);  // the first one twice: once for the time before it
        EXPECT_EQ(frames[0]->pts, 0);
        EXPECT_NEAR(double(frames[1]->pts), 533'333 - 510'000, 100);
        EXPECT_LT(watched::difference(*frames[0], *frames[1]), 3);
    }
}

TEST(Recodec, LetsTheLastPictureStandAsLongAsBefore) {
    for (const char* rate : {"2", "5", "15", "24", "30"}) {
        const std::string film = makeMedia(
            "slow.mp4", std::string("-f lavfi -i testsrc2=d=4:r=") + rate + " -c:v libx264 -bf 2");
        const std::string out = temporaryFile("anew.mp4");
        ASSERT_EQ(encodeAnew<VideoRecodecCommon>(describe(film, out), plainVideoEncSetting()),
                  "complete");
        // If the last picture's length were lost, the film with two pictures a second would end at
        // 3.5 s; the slow rates show this best.
        EXPECT_NEAR(MediaFile(out).seconds(AVMEDIA_TYPE_VIDEO), 4, 0.002) << rate;
    }
}

TEST(Recodec, TakesFilmsWithOddSides) {
    const std::string odd =
        makeMedia("odd.webm", "-i " + fixture("bars.mp4") + " -t 1 -an -vf scale=121:69");
    // The same film goes through both jobs, as each of them has to cope with 121 x 69.
    const std::string anew = temporaryFile("odd_anew.mp4"), back = temporaryFile("odd_back.mp4");
    EXPECT_EQ(encodeAnew<VideoRecodecCommon>(describe(odd, anew), plainVideoEncSetting()),
              "complete");
    EXPECT_EQ(reverse(describe(odd, back)), "complete");
    for (const std::string& path : {anew, back}) EXPECT_EQ(watched::pictures(path).size(), 25U);
}

TEST(Recodec, KeepsItsSizeWhenTheFilmChangesIts) {
    const std::string bars = "-i " + fixture("bars.mp4") + " -t 1 -an -c:v libx264 ";
    const std::string list = temporaryFile("list.txt"), out = temporaryFile("steady.mp4");
    std::ofstream(list) << "file '" << makeMedia("first.ts", bars) << "'\nfile '"
                        << makeMedia("second.ts", bars + "-s 640x360") << "'\n";
    // Two streams of different size are joined without encoding, so the size changes in the middle
    // of the film. The names in the list are full paths, which ffmpeg accepts here only with
    // "-safe 0".
    const std::string film = makeMedia("changing.ts", "-f concat -safe 0 -i " + list + " -c copy");
    ASSERT_EQ(encodeAnew<VideoRecodecCommon>(describe(film, out), plainVideoEncSetting()),
              "complete");
    const auto frames = MediaFile(out).decode(AVMEDIA_TYPE_VIDEO);
    ASSERT_EQ(frames.size(), 50U);
    // Both halves count from 0 to 24, and the numbers must still be readable after the change of
    // size.
    for (int i = 0; i < 50; ++i) ASSERT_EQ(numbered_video::readNumber(*frames[size_t(i)]), i % 25);
}

TEST(Recodec, GivesTransparencyAsAGreyFilm) {
    // The left half is opaque, the upper right quarter clear and the lower right quarter half
    // transparent. The colour is the same everywhere, so differences in the result can come only
    // from the transparency.
    const std::string transparent =
        "-f lavfi -i \"color=red:s=320x180:r=25:d=1,format=yuva420p,geq=lum=90:cb=128:cr=200:"
        "a='if(lt(X,W/2),255,if(lt(Y,H/2),0,128))'\" ";
    const std::string films[] = {
        makeMedia("transparent.webm", transparent + "-c:v libvpx-vp9 -deadline realtime "
                                                    "-cpu-used 8 -auto-alt-ref 0"),
        makeMedia("studio.mov", transparent + "-c:v prores_ks -profile:v 4444"),
    };
    const std::string out = temporaryFile("alpha.mp4");
    for (const std::string& film : films) {
        SCOPED_TRACE(film);
        EXPECT_TRUE(VideoAlphaRecodec::needRecodecAlpha(film));
        ASSERT_EQ(encodeAnew<VideoAlphaRecodec>(describe(film, out)), "complete");
        // The grey film carries no transparency of its own, so it must not be sent through the job
        // again.
        EXPECT_FALSE(VideoAlphaRecodec::needRecodecAlpha(out));
        const auto frames = MediaFile(out).decode(AVMEDIA_TYPE_VIDEO);
        ASSERT_EQ(frames.size(), 25U);
        const AVFrame& frame = *frames[10];
        // 128 is the neutral value of a colour plane, which makes the picture grey.
        EXPECT_EQ(frame.data[1][frame.linesize[1] * 20 + 20], 128);
        const auto at = [&frame](int x, int y) {
            return int(frame.data[0][y * frame.linesize[0] + x]);
        };
        // One point in each of the three areas. Transparency has to use the full range of
        // brightness: squeezed into 16 to 235, the opaque half would give 235 and miss the 255 by
        // far.
        EXPECT_NEAR(at(80, 90), 255, 4);
        EXPECT_NEAR(at(240, 45), 0, 4);
        EXPECT_NEAR(at(240, 135), 128, 4);
    }
}
