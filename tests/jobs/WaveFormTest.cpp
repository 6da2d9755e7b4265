/*
 * Builds waveforms from sounds and checks their points, their cache and how the work ends. A
 * WaveFormContext starts its work on construction and reports to an EventLog, so the tests wait
 * for "complete" before they ask for points. Ranges are given in seconds, durations come in
 * microseconds, and the waveform holds 100 points a second. With a cache directory, a later
 * context for the same unchanged file answers at once.
 */
#include <gtest/gtest.h>
#include <pthread.h>

#include <chrono>
#include <filesystem>
#include <fstream>

#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/waveform/WaveFormContext.h"
#include "tests/support/EventLog.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MadeMedia.h"

using namespace duzevuzuve;
namespace fs = std::filesystem;

namespace {

// A tone with silence from 2.34 s to 5.67 s, in 8 s.
std::string toneSilenceTone(const std::string& name) {
    return makeMedia(name,
                     "-f lavfi -i \"aevalsrc=if(between(t\\,2.34\\,5.67)\\,0\\,"
                     "0.5*sin(2*PI*1000*t)):s=44100:d=8\"");
}

// The range ends far behind any sound here, and the buffer has room for 100 s. The answer is the
// number of points written, to which the vector is cut.
std::vector<int16_t> wholeWave(WaveFormContext& wave) {
    std::vector<int16_t> points(10000);
    points.resize(wave.seekGetSampleData(0, 1e9, points.data(), int(points.size())));
    return points;
}

}  // namespace

TEST(WaveForm, HasItsStepsInTheRightPlace) {
    for (const char* name : {"steps.wav", "steps.mp3", "steps.m4a", "steps.ts", "steps.ogg"}) {
        SCOPED_TRACE(name);
        const auto events = std::make_shared<EventLog>();
        WaveFormContext wave(events, toneSilenceTone(name), "");
        ASSERT_TRUE(events->waitFor("notify", "complete"));
        const std::vector<int16_t> points = wholeWave(wave);
        // At least 795 points are sure after this, so the loop below stays within them.
        ASSERT_NEAR(int(points.size()), 800, 5);
        // A sine's absolute value has a mean of 2 / pi of its peak. The peak is half of 32768,
        // which gives 16384 * 2 / 3.1416 = 10430.
        const int loud = 32768 / 2 * 2 / 3.1416;  // a sine's mean
        for (int i = 5; i < 795; ++i) {
            // The steps at 2.34 s and 5.67 s are points 234 and 567. Lossy codecs blur them, so a
            // point on either side is left out too.
            if (std::abs(i - 234) < 2 || std::abs(i - 567) < 2) continue;
            EXPECT_NEAR(points[i], i < 234 || i > 567 ? loud : 0, loud / 5) << i;
        }
    }
}

TEST(WaveForm, AnswersWithAsManyPointsAsCanBeDrawn) {
    const auto events = std::make_shared<EventLog>();
    WaveFormContext wave(events, fixture("long_sound.wav"), "");  // 70 s, louder and louder
    ASSERT_TRUE(events->waitFor("notify", "complete"));
    EXPECT_NEAR(double(wave.getDuration()), 70e6, 2e4);
    // This is the maximum of the whole sound, before a range is asked for.
    const int max = wave.getMaxValue();
    int16_t points[100];
    // 50 s in 100 points make half a second each, so many stored points are joined into one. As
    // the sound grows louder, each has to exceed the one before.
    EXPECT_EQ(wave.seekGetSampleData(10, 60, points, 100), 100);
    for (int i = 1; i < 100; ++i) EXPECT_GT(points[i], points[i - 1]);
    // The maximum now belongs to the range last asked for, which ends before the loudest part.
    EXPECT_EQ(wave.getMaxValue(), points[99]);
    EXPECT_LT(wave.getMaxValue(), max);
    // An empty range, no room for points, and a range behind the end all give 0.
    EXPECT_EQ(wave.seekGetSampleData(4, 4, points, 1), 0);
    EXPECT_EQ(wave.seekGetSampleData(-5, 1e9, points, 0), 0);
    EXPECT_EQ(wave.seekGetSampleData(100, 200, points, 100), 0);
}

TEST(WaveForm, KeepsAWaveformForAsLongAsTheFileIsTheSame) {
    const std::string cacheDir = temporaryFile("waves/");
    fs::create_directories(cacheDir);
    const std::string sound = temporaryFile("song.wav");
    fs::copy(fixture("sound.wav"), sound);
    const std::string cache = cacheDir + calMd5String(sound) + "_100_file.0";
    // Whether the cache knows the file.
    const auto isKnown = [&] {
        const auto events = std::make_shared<EventLog>();
        WaveFormContext wave(events, sound, cacheDir);
        // This must be read before waiting: with a cached waveform, the constructor has already
        // reported and no work goes on.
        const bool atOnce = !events->values("notify").empty() && wave.isQuit();
        EXPECT_TRUE(events->waitFor("notify", "complete"));
        EXPECT_NEAR(double(wave.getDuration()), 3e6, 2e4);
        return atOnce;
    };
    EXPECT_FALSE(isKnown());
    EXPECT_TRUE(isKnown());
    // A header of 24 bytes, then 301 points of two bytes for 3 s.
    EXPECT_EQ(fs::file_size(cache), 24 + 2 * 301U);

    // An older recording takes its place.
    fs::copy(fixture("sound.wav"), sound + ".old");
    // Path, size and content stay the same and the time goes backwards, so looking only for a
    // newer file would miss the change.
    fs::last_write_time(sound + ".old", fs::last_write_time(sound) - std::chrono::hours(1));
    fs::rename(sound + ".old", sound);
    EXPECT_FALSE(isKnown());
    EXPECT_TRUE(isKnown());

    // The version, the rate, the count.
    for (const int offset : {0, 4, 16}) {
        std::fstream file(cache, std::ios::in | std::ios::out | std::ios::binary);
        file.seekp(offset);
        // The length is given because the text begins with zero bytes, where a C string would end.
        file.write("\0\0\0\x70", 4);
        file.close();
        // A spoilt cache is refused and written anew, so the next context knows the file again.
        EXPECT_FALSE(isKnown()) << offset;
        EXPECT_TRUE(isKnown()) << offset;
    }
}

TEST(WaveForm, EndsOnce) {
    // No path, a film without sound, and a file that doesn't exist.
    for (const std::string& path : {std::string(), fixture("video_only.mp4"), std::string("no")}) {
        const auto events = std::make_shared<EventLog>();
        WaveFormContext wave(events, path, temporaryFile(""));
        wave.waitThreadExit();
        EXPECT_EQ(events->values("error").size(), 1U) << path;
        EXPECT_TRUE(events->values("notify").empty()) << path;
        EXPECT_EQ(wave.getDuration(), 0);
    }
    const auto events = std::make_shared<EventLog>();
    WaveFormContext wave(events, fixture("long_sound.wav"), "");
    // Giving up in the middle of the work is no error.
    wave.releaseHandleThread();
    EXPECT_TRUE(events->values("error").empty());

    // The system has no room for another thread.
    pthread_attr_t usual, huge;
    pthread_getattr_default_np(&usual);
    pthread_attr_init(&huge);
    // 64 TiB of stack can't be had, so creating a thread with the default attributes fails.
    pthread_attr_setstacksize(&huge, size_t{1} << 46);
    pthread_setattr_default_np(&huge);
    const WaveFormContext none(events, fixture("long_sound.wav"), "");
    // The usual attributes return before anything else needs a thread.
    pthread_setattr_default_np(&usual);
    // The log is shared with the context above, which left no error, so this one comes from the
    // failed start.
    EXPECT_EQ(events->values("error").size(), 1U);
}
