/*
 * Checks what is read from media files and what is worked out from it: stream facts, key frame
 * times, size estimates, encoder limits and speed curves. Units differ between calls, with
 * durations and size ranges in milliseconds and key frame times in microseconds.
 */
#include "kestrom/app/OrielMediaInfo.h"

#include <gtest/gtest.h>

#include "kestrom/app/OrielVariantSpeed.h"
#include "kestrom/jobs/EncSettingFromMedia.h"
#include "tests/support/Fixtures.h"

TEST(OrielMediaInfo, DescribesFilms) {
    const auto info = OrielMediaInfo::init(fixture("numbers.mp4"), true);
    EXPECT_TRUE(info->hasStream(true));
    EXPECT_TRUE(info->hasStream(false));
    EXPECT_EQ(info->durationMs(), 10000);
    EXPECT_EQ(info->width(), 320);
    EXPECT_EQ(info->displayHeight(), 240);
    EXPECT_EQ(info->frameRate(), 30);
    // Measured in seconds: 30 frames between key frames at 30 frames a second make 1.
    EXPECT_NEAR(info->gopSize(), 1, 0.05);
    EXPECT_EQ(info->getCodecName(false), "h264");
    EXPECT_EQ(info->getCodecName(true), "aac");
    EXPECT_EQ(info->sampleRate(), 44100);
    EXPECT_EQ(OrielMediaInfo::init(fixture("rotated.mp4"), false)->rotation(), 90);

    // There is a key frame every second.
    for (const auto& [time, type, found] :
         {std::tuple{1.2, 0, 1}, {1.2, 1, 2}, {1.2, 2, 1}, {1.8, 2, 2}, {1.5, 2, 2}, {9.5, 1, 9}})
        EXPECT_EQ(info->getSpotTimeUs(int64_t(time * 1e6), type), found * 1000000) << time;
    // Opened with false, the info returns the time as it was given.
    EXPECT_EQ(OrielMediaInfo::init(fixture("numbers.mp4"), false)->getSpotTimeUs(7, 0), 7);
}

TEST(OrielMediaInfo, EstimatesCompressedSizes) {
    const auto info = OrielMediaInfo::init(fixture("numbers.mp4"), false);
    const int64_t second = info->getLosslessCompressedSize(0, 1000);
    EXPECT_GT(second, 150000 / 8);  // a quarter of the usual rate for so small a film
    // The end is held to the film's 10 s, so 4 to 99 s counts as 6 s. A range wholly past the end
    // gives 0.
    EXPECT_NEAR(info->getLosslessCompressedSize(4000, 99000), 6 * second, second / 10);
    EXPECT_EQ(info->getLosslessCompressedSize(20000, 30000), 0);

    MediaInfo media;
    media.width = 1280;
    media.height = 720;
    media.frameRate = 30;
    // The source's rate is kept between 500000 and 2000000: 1500000 passes unchanged.
    for (const auto& [source, used] :
         {std::pair{9000000, 2000000}, {1500000, 1500000}, {1, 500000}}) {
        media.videoBitRate = source;
        EXPECT_EQ(duzevuzuve::video_compress_get_bitrate(media), used);
    }
    VideoEncSetting setting;
    setting.width = 4000;
    setting.height = 301;
    media.frameRate = 5;
    // The odd height 301 becomes 302, the width follows the film's 16:9 shape, and 5 frames a
    // second are raised to 8.
    duzevuzuve::checkVideoEncSizeFPSFromMediaInfo(setting, media, 60);
    EXPECT_EQ(setting.width, 536) << "as wide as the film is at that height";
    EXPECT_EQ(setting.height, 302);
    EXPECT_EQ(setting.framerate, 8);
}

TEST(OrielMediaInfo, DescribesPicturesAndWhatIsNone) {
    const auto still = OrielMediaInfo::init(fixture("still.jpg"), false);
    EXPECT_TRUE(still->hasStream(false));
    EXPECT_FALSE(still->hasStream(true));
    EXPECT_EQ(still->displayWidth(), 320);
    EXPECT_EQ(still->frameRate(), 0);
    EXPECT_EQ(still->gopSize(), 0);
    // A file that isn't there and one that isn't media both give a usable object with zeros, not
    // null.
    for (const char* path : {"/nowhere.mp4", "/nowhere.jpg", "", "/etc/passwd"}) {
        const auto nothing = OrielMediaInfo::init(path, true);
        EXPECT_FALSE(nothing->hasStream(false)) << path;
        EXPECT_EQ(nothing->width(), 0) << path;
        EXPECT_EQ(nothing->durationMs(), 0) << path;
        EXPECT_EQ(nothing->getSpotTimeUs(5, 1), 5) << path;
    }
}

TEST(OrielVariantSpeed, MapsTimesWithoutAClip) {
    const auto curve = OrielVariantSpeed::create();
    EXPECT_EQ(curve->getTotalRealDurationMs(), 0);
    // The ratios are places within 1000 to 3000 ms, so the middle point lies at 2000 ms, which
    // getPointPtsMs returns as 2000000. At speed 2 the 2000 ms last 1000.
    curve->setRatioPoints({0, 0.5, 1}, {2, 2, 2}, 1000, 3000);
    EXPECT_EQ(curve->getPointPtsMs(1), 2000000);
    // An index past the last point gives normal speed.
    EXPECT_EQ(curve->getPointSpeed(5), 1);
    EXPECT_NEAR(double(curve->getTotalRealDurationMs()), 1000, 1);
    const auto copy = OrielVariantSpeed::create();
    copy->setPointsStr(curve->getPointStr());
    EXPECT_EQ(copy->getPointNum(), 3);
    EXPECT_NEAR(double(copy->trimRangeMs(1000, 2000)->getTotalRealDurationMs()), 500, 1);
    // A range that misses the curve gives null, so callers have to check.
    EXPECT_EQ(copy->trimRangeMs(5000, 6000), nullptr);
    copy->setPointsStr("");
    EXPECT_EQ(copy->getPointNum(), 0);
}
