/*
 * Runs the audio merge and the mux job on real files and listens to the results. Test tones of
 * known pitch and level show which clip sounds when and how loudly, and numbered pictures show
 * which frame is on screen. Each job runs on its own thread and is waited for before its event log
 * is read. Ranges are in microseconds.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <span>

#include "kestrom/app/Registrations.h"
#include "kestrom/core/PlainText.h"
#include "kestrom/jobs/merge/AVMuxFFmpegRunner.h"
#include "kestrom/jobs/merge/AudioMergeFFmpegRunner.h"
#include "tests/support/EventLog.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/NumberedVideo.h"
#include "tests/support/TemporaryFile.h"
#include "tests/support/Watched.h"

using namespace duzevuzuve;

namespace {

// Gives the first error if there is one, otherwise the first notice, so "complete" means that no
// error was logged. A job that reports neither makes at(0) throw, which fails the test.
template <class Job, class Desc>
std::string run(std::shared_ptr<Desc> desc) {
    const auto events = std::make_shared<EventLog>();
    Job job(events, desc);
    job.startThread();
    job.waitThreadExit();
    const auto errors = events->values("error");
    return errors.empty() ? events->values("notify").at(0) : errors[0];
}

AVClipItem clip(const std::string& path, int64_t start, int64_t end) {
    AVClipItem item;
    item.path = path;
    item.timelineRange.setRange(start, end);
    return item;
}

}  // namespace

TEST(Merge, PlaysEachClipWhenAndAsLoudAsAsked) {
    registerEngine();  // for the speed curve
    const auto desc = std::make_shared<AudioMergeTaskDescriptor>();
    desc->outFile = temporaryFile("merged.m4a");
    desc->tmpDir = temporaryFile("");
    // Longer than any clip reaches, so the end of the file has to be filled with silence.
    desc->duration = 10'000'000;
    // Tones of 0.125 and 2 s.
    AVClipItem looped = clip(fixture("red.mp4"), 0, 5'000'000);  // 500 Hz
    // Looping repeats the 2 s tone until its place of 5 s is full, and volume 2 raises 0.125 to
    // 0.25.
    looped.loopMode = 1;
    looped.volume = 2;
    AVClipItem delayed = clip(fixture("lime.mp4"), 7'000'000, 9'000'000);  // 1000 Hz
    delayed.fadeInDur = delayed.fadeOutDur = 500'000;
    AVClipItem curved = clip(fixture("blue.mp4"), 0, INT64_MAX);  // 2000 Hz, at half the speed
    // At half speed the 2 s tone lasts 4 s: it is still heard at 3.5 s and gone by 4.8 s, although
    // its place has no end.
    curved.varSpeedCurve = "ver=1;unit=ms;0=500;2000=500";
    // Clips of one track follow each other, and the tracks are mixed, so red and blue sound
    // together at first.
    desc->tracks = {{looped, delayed}, {curved}};
    ASSERT_EQ(run<AudioMergeFFmpegRunner>(desc), "complete");

    const auto film = std::make_shared<AVMuxTaskDescriptor>();
    film->outFile = temporaryFile("muxed.mp4");
    film->duration = 10'000'000;
    film->audio = std::make_shared<AVClipItem>(clip(desc->outFile, 0, 10'000'000));
    const std::string recording =  // its clock begins at 1.4 s
        makeMedia("recording.ts", "-i '" + fixture("bars.mp4") + "' -c copy");
    film->video = std::make_shared<AVClipItem>(clip(recording, 0, 9'000'000));
    ASSERT_EQ(run<AVMuxFFmpegRunner>(film), "complete");
    const auto pictures = watched::pictures(film->outFile);
    // 9 s at 25 pictures a second. Picture 200 must show 200, which fails if the recording's late
    // clock shifts the film.
    ASSERT_EQ(pictures.size(), 225U);
    EXPECT_EQ(numbered_video::readNumber(*pictures[200]), 200);

    // Both files are held to the same table, since muxing must neither shift the sound nor change
    // its level.
    for (const std::string& path : {desc->outFile, film->outFile}) {
        SCOPED_TRACE(path);
        const auto sound = watched::sound(path);
        // 10 s at 44100 samples. The slack covers a couple of AAC frames of 1024 samples.
        EXPECT_NEAR(double(sound.size()), 441000, 2500);
        const struct {
            double second, red, lime, blue;
        } expected[] = {
            {0.3, 0.25, 0, 0.125},  {1.6, 0.25, 0, 0.125}, {3.5, 0.25, 0, 0.125},
            {4.8, 0.25, 0, 0},      {5.2, 0, 0, 0},        {6.8, 0, 0, 0},
            {7.2, 0, 0.125 / 2, 0}, {8, 0, 0.125, 0},      {8.7, 0, 0.125 / 2, 0},
            {9.2, 0, 0, 0},
        };
        // At 7.2 and 8.7 s the 1000 Hz tone is inside its half-second fades. Straight fades would
        // stand at 0.4 and 0.6 there, or 0.05 and 0.075, both within 0.02 of the expected 0.0625.
        for (const auto& [second, red, lime, blue] : expected) {
            EXPECT_NEAR(watched::tone(sound, second, 500), red, 0.02) << second;
            EXPECT_NEAR(watched::tone(sound, second, 1000), lime, 0.02) << second;
            EXPECT_NEAR(watched::tone(sound, second, 2000), blue, 0.02) << second;
        }
    }
}

// Every clip gets its own track and its own second or more of the timeline, with silence between,
// so a clip that ends early, runs over or starts late shows up at a known time.
TEST(Merge, FillsEachPlaceAndNoMore) {
    registerEngine();
    const auto film = [](const char* name, double pictures, double sound) {
        return makeMedia(name, "-f lavfi -i color=s=64x64:d=" + plain::toText(pictures) +
                                   " -f lavfi -i \"aevalsrc=0.4*sin(2*PI*500*t):s=44100:d=" +
                                   plain::toText(sound) + "\" -c:v libx264 -c:a aac");
    };
    // Sound and pictures differ in length on purpose: a job that took the file's length for the
    // sound's would loop or stop at the wrong moment.
    const std::string longSound = film("long_sound.mp4", 1, 8), longFilm = film("film.mkv", 6, 1);
    const std::string song = makeMedia("song.mp3", "-i '" + longSound + "' -vn");
    // The tone is on the third channel of 5.1, the centre, and must still come out at its full
    // 0.4.
    const std::string voice = makeMedia(
        "voice.wav", "-f lavfi -i \"aevalsrc=0|0|0.4*sin(2*PI*500*t)|0|0|0:c=5.1:s=44100:d=2\"");
    // The sound begins 1 s after the pictures, and that delay has to be kept: silence at 23.8 s,
    // tone at 24.1 s.
    const std::string late = makeMedia(
        "late.mp4", "-i '" + longFilm + "' -itsoffset 1 -i '" + longSound + "' -map 0:v -map 1:a");
    const auto desc = std::make_shared<AudioMergeTaskDescriptor>();
    desc->outFile = temporaryFile("places.flac");
    desc->tmpDir = temporaryFile("");
    desc->duration = 26'000'000;
    // The reference points into desc->tracks, so the caller finishes with it before placing the
    // next clip.
    const auto place = [&](const std::string& path, int start, int end) -> AVClipItem& {
        desc->tracks.push_back({clip(path, start * 1'000'000, end * 1'000'000)});
        return desc->tracks.back()[0];
    };
    place(longSound, 0, 2);
    // The fade belongs to the end of the place, not to that of the 8 s sound: at 5.45 s it is
    // about halfway down.
    place(longSound, 3, 6).fadeOutDur = 1'000'000;
    // One second of sound in a place of two, without a loop, leaves silence at 8.2 s.
    place(longSound, 7, 9).trimRange.setRange(5'000'000, 6'000'000);
    // The loop has to repeat the 1 s of sound, not the 6 s of film, or there would be nothing to
    // hear at 12.7 s.
    place(longFilm, 10, 13).loopMode = 1;
    AVClipItem& fast = place(longSound, 14, 16);
    // 3 s at double speed make rounds of 1.5 s, so the tone at 15.8 s comes from the second round.
    fast.trimRange.setRange(0, 3'000'000);
    fast.speed = 2;
    fast.loopMode = 1;
    // Slowed to half, the sound would last 16 s, and it is cut to its place of 1 s.
    place(longSound, 17, 18).varSpeedCurve = "ver=1;unit=ms;0=500;8000=500";
    place(song, 19, 20).trimRange.setRange(3'000'000, INT64_MAX);
    place(voice, 21, 22);
    place(late, 23, 25);
    ASSERT_EQ(run<AudioMergeFFmpegRunner>(desc), "complete");

    const auto sound = watched::sound(desc->outFile);
    for (const auto& [second, level] : std::initializer_list<std::pair<double, double>>{
             {0.1, 0.4},  {1.8, 0.4},   {2.1, 0},    {3.1, 0.4},  {4.8, 0.4},  {5.45, 0.2},
             {6.1, 0},    {7.1, 0.4},   {7.8, 0.4},  {8.2, 0},    {10.1, 0.4}, {12.7, 0.4},
             {13.1, 0},   {14.2, 0.4},  {15.8, 0.4}, {16.2, 0},   {17.2, 0.4}, {17.8, 0.4},
             {18.2, 0},   {19.02, 0.4}, {20.1, 0},   {21.2, 0.4}, {22.1, 0},   {23.8, 0},
             {24.1, 0.4}, {24.9, 0.4},  {25.1, 0}})
        EXPECT_NEAR(watched::tone(sound, second, 500), level, 0.03) << second;
}

TEST(Mux, WritesWhatEachFormatTakes) {
    // The camera's own stream: 20 s at 25 pictures a second, without any times.
    const std::string raw = makeMedia("bars.h264", "-i '" + fixture("bars.mp4") + "' -c copy");
    for (const char* name : {"mux.mp4", "mux.webm", "mux.mpg", "mux.divx", "mux.m4a"}) {
        SCOPED_TRACE(name);
        const bool hasPictures = !std::string(name).ends_with("m4a");
        const auto film = std::make_shared<AVMuxTaskDescriptor>();
        film->outFile = temporaryFile(name);
        film->duration = 2'000'000;
        film->audio = std::make_shared<AVClipItem>(clip(fixture("red.mp4"), 0, 1'000'000));
        if (hasPictures) {
            film->video = std::make_shared<AVClipItem>(clip(raw, 1'000'000, 2'000'000));
            film->video->trimRange.setRange(3'000'000, INT64_MAX);
            // The raw stream has no times, so the rate has to come from here.
            film->video->fps = 25;
            film->video->speed = 2;
        }
        ASSERT_EQ(run<AVMuxFFmpegRunner>(film), "complete");
        const auto sound = watched::sound(film->outFile);
        // The tone fills the first second and silence the second, so the sound is as long as the
        // whole film.
        EXPECT_NEAR(double(sound.size()), 2 * 44100, 4000);
        EXPECT_NEAR(watched::tone(sound, 0.5, 500), 0.125, 0.02);
        EXPECT_NEAR(watched::tone(sound, 1.5, 500), 0, 0.02);
        if (!hasPictures) continue;
        const auto pictures = watched::pictures(film->outFile);
        ASSERT_GE(pictures.size(), 25U);  // some formats show the first one until then
        // Counts from the end, since what comes before the film's place differs by format.
        // Trimming 3 s at 25 a second starts at picture 75, and double speed takes every other
        // one: 75, 77, 79. Each is due 40 ms after the last, and the tolerance stays below that.
        for (int i = 0; i < 25; ++i) {
            const AVFrame& picture = *pictures[pictures.size() - 25 + i];
            EXPECT_EQ(numbered_video::readNumber(picture), 75 + 2 * i);
            EXPECT_NEAR(double(picture.pts), 1e6 + 4e4 * i, 3e4);
        }
    }
}

// One description is reused and changed from case to case, so each case inherits what the one
// before it set. Errors that concern a file name it.
TEST(Merge, TellsWhatItCantRead) {
    const auto desc = std::make_shared<AudioMergeTaskDescriptor>();
    desc->duration = 1'000'000;
    desc->outFile = temporaryFile("song.xyz");
    EXPECT_EQ(run<AudioMergeFFmpegRunner>(desc), "output format is not supported");
    desc->outFile = temporaryFile("song.mp3");
    desc->tracks = {{clip("missing.mp3", 0, 1'000'000)}};
    EXPECT_EQ(run<AudioMergeFFmpegRunner>(desc), "missing.mp3 can't be read");
    // Silence would take the place of what isn't there.
    const std::string half = temporaryFile("half.flac");
    std::filesystem::copy(fixture("sound.flac"), half);
    std::filesystem::resize_file(half, std::filesystem::file_size(half) / 2);
    desc->duration = 10'000'000;
    desc->tracks = {{clip(half, 0, INT64_MAX)}, {clip(fixture("red.mp4"), 0, INT64_MAX)}};
    EXPECT_EQ(run<AudioMergeFFmpegRunner>(desc), half + " breaks off");

    // It takes no sound from a mute film, and leaves it whole.
    const std::string mute = temporaryFile("mute.mp4");
    std::filesystem::copy(fixture("video_only.mp4"), mute);
    desc->outFile = mute;
    desc->tracks = {{clip(fixture("red.mp4"), 0, INT64_MAX), clip(mute, 0, INT64_MAX)}};
    EXPECT_EQ(run<AudioMergeFFmpegRunner>(desc), mute + ": this is the input");

    const auto film = std::make_shared<AVMuxTaskDescriptor>();
    film->outFile = temporaryFile("film.mp4");
    film->duration = 1'000'000;
    film->video = std::make_shared<AVClipItem>(clip(fixture("upright.mp4"), 0, INT64_MAX));
    // No picture can be taken from this stretch of the film, and that is an error, not an empty
    // result.
    film->video->trimRange.setRange(5'000'000, 6'000'000);
    EXPECT_EQ(run<AVMuxFFmpegRunner>(film), fixture("upright.mp4") + ": there is no film to show");

    // Music for as long as the film, which has no sound.
    film->outFile = temporaryFile("turned.mkv");
    film->tmpDir = temporaryFile("");
    film->duration = 2'000'000;
    film->audio = std::make_shared<AVClipItem>(clip(fixture("red.mp4"), 0, INT64_MAX));
    // Half a second repeated four times fills the 2 s, so 1.6 s lies in the fourth round.
    film->audio->trimRange.setRange(500'000, 1'000'000);
    film->audio->loopMode = 1;
    film->video = std::make_shared<AVClipItem>(clip(fixture("rotated.mp4"), 0, INT64_MAX));
    ASSERT_EQ(run<AVMuxFFmpegRunner>(film), "complete");
    EXPECT_NEAR(double(watched::sound(film->outFile).size()), 2 * 44100, 2500);
    const std::vector<float> sound = watched::sound(film->outFile);
    EXPECT_NEAR(watched::tone(sound, 1.6, 500), 0.125, 0.02);
    int quiet = 0, hole = 0;  // samples
    // Looks for the longest run of near silence. A 500 Hz wave at 0.125 stays below 0.03 for about
    // 7 samples at each crossing, so a run of 44, about 1 ms, would be a gap between rounds. 85000
    // samples are about 1.9 s, which leaves out the end of the file.
    for (const float value : std::span(sound).first(85000)) {
        quiet = std::abs(value) < 0.03F ? quiet + 1 : 0;
        hole = std::max(hole, quiet);
    }
    EXPECT_LT(hole, 44) << "between two rounds";
    // The same picture of source and result must look alike, which would fail if the rotation got
    // lost.
    EXPECT_LT(watched::difference(*watched::pictures(film->outFile).at(30),
                                  *watched::pictures(fixture("rotated.mp4")).at(30)),
              12);
}
