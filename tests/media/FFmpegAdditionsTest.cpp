/*
 * Checks what this build of FFmpeg can do beyond the usual: options of amix and fps, the libyuv
 * and blurdetect filters, and facts that the MP4 reader passes on. The filter tests feed generated
 * tones and pictures through a filter line and measure the outcome. For the reader,
 * describeFurther() writes extra boxes into a copy of a film, which is then opened and decoded
 * like any other.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <iterator>
#include <set>
#include <string>

#include "tests/support/Fixtures.h"
#include "tests/support/MediaFile.h"
#include "tests/support/TemporaryFile.h"
#include "tests/support/Tones.h"

TEST(FFmpegAdditions, MixKeepsLevelsWhenAsked) {
    // Two tones of different pitch add by power, not by height, so at full level the sum is √2
    // times as loud as one tone.
    const std::string tones =
        "sine=300:d=1,aformat=flt[a];sine=900:d=1,aformat=flt[b];[a][b]amix=inputs=2";
    const double one = loudness(Sound("sine=300:d=1,aformat=s16").wave);
    EXPECT_NEAR(loudness(Sound(tones + ":normal=0,aformat=s16").wave) / one, std::sqrt(2), 0.02);
    // Halving both tones gives √2 / 2, which is √0.5, or about 0.71.
    EXPECT_NEAR(loudness(Sound(tones + ":normal=0:fix_scale=0.5,aformat=s16").wave) / one,
                std::sqrt(0.5), 0.02);
    // Without the option, amix divides by its two inputs, which comes to the same level.
    EXPECT_NEAR(loudness(Sound(tones + ",aformat=s16").wave) / one, std::sqrt(0.5), 0.02);
}

TEST(FFmpegAdditions, FrameRatesOnlyDropFramesWhenAsked) {
    struct Case {
        int input;
        int64_t step;  // us from one frame to the next
        size_t frames;
    };
    // Two seconds at 15 frames a second are 30 frames, which must stay 30 and 66667 us apart
    // instead of being doubled to 60. The 120 frames of the faster input are thinned out to 60.
    for (const auto& [input, step, frames] : {Case{15, 66667, 30}, Case{60, 33333, 60}}) {
        std::set<int64_t> times;
        const double written = frameRateOut(
            "testsrc=s=32x32:d=2:r=" + std::to_string(input) + ",fps=fps=30:noneed_dup=1", times);
        // The set drops equal times, so an equal count means that no time was written twice.
        EXPECT_EQ(times.size(), written);
        EXPECT_NEAR(times.size(), frames, 1) << input;
        // The second time equals the step because the first is 0.
        EXPECT_NEAR(double(*std::next(times.begin())), double(step), 1) << input;
    }
}

TEST(FFmpegAdditions, ScalesFastAndRefusesEmptySizes) {
    LavfiSource scaled("testsrc=s=320x240:d=0.1,format=nv12,libyuv=w=160:h=90", true);
    const AVFramePtr frame = scaled.next();
    ASSERT_TRUE(frame);
    EXPECT_EQ(frame->width, 160);
    EXPECT_EQ(frame->height, 90);
    EXPECT_EQ(frame->format, AV_PIX_FMT_NV12);
    // FFmpeg's own scale filter reads a width of 0 as the input's width; this one gives no frame.
    EXPECT_FALSE(LavfiSource("testsrc=s=320x240:d=0.1,format=nv12,libyuv=w=0:h=90", true).next());
}

TEST(FFmpegAdditions, ABlurredPictureScoresHigher) {
    const auto score = [](const std::string& blur) {
        // The blur text goes straight before the next filter, so it has to be empty or end in a
        // comma.
        LavfiSource source("testsrc2=s=640x360:d=0.1," + blur +
                               "blurdetect=block_width=32:block_height=32:block_pct=80",
                           true);
        const AVFramePtr frame = source.next();
        return std::stod(av_dict_get(frame->metadata, "lavfi.blur", nullptr, 0)->value);
    };
    const double sharp = score(""), soft = score("gblur=2,"), softest = score("gblur=5,");
    // Together the two limits ask that the strongest blur scores at least 1.95 times the sharp
    // picture.
    EXPECT_GT(soft, 1.5 * sharp);
    EXPECT_GT(softest, 1.3 * soft);
}

// Puts boxes into the picture track's description, behind the box "avcC", as phones write them.
static std::string describeFurther(std::string movie, const std::string& boxes) {
    const auto sizeAt = [&](size_t box) {
        uint32_t size = 0;
        // Sizes are stored with the highest byte first. The cast keeps a byte above 127 from
        // becoming negative: 00 00 01 2C reads as 300.
        for (int i = 0; i < 4; ++i) size = size << 8 | uint8_t(movie[box + i]);
        return size;
    };
    // A box begins with four bytes of size, followed by its type, hence the 4 taken off.
    size_t from = movie.rfind("moov") - 4;  // it lies behind the samples, so nothing else moves
    // The boxes lie inside each other in this order, and each search starts inside the one found
    // before. The first track is the one changed, so it has to be the picture track.
    for (const char* type : {"moov", "trak", "mdia", "minf", "stbl", "stsd", "avc1", "avcC"}) {
        const size_t box = movie.find(type, from) - 4;
        from = box + 4;
        // The new boxes become neighbours of "avcC", not its content, so its own size stays as it
        // is.
        if (std::string(type) == "avcC") return movie.insert(box + sizeAt(box), boxes);
        // Every box around the new ones has to grow by their length. With 48 bytes added, a size
        // of 300 becomes 348.
        const uint32_t size = sizeAt(box) + uint32_t(boxes.size());
        for (int i = 0; i < 4; ++i) movie[box + i] = char(size >> (24 - 8 * i));
    }
    return movie;
}

TEST(FFmpegAdditions, TheReaderKeepsWhatPhonesSayOfTheirPictures) {
    // The length 8 is given because the text starts with a zero byte, which would otherwise end it
    // at once.
    const std::string vision(24, '\x01'), ambience("\0\1\2\3\4\5\6\7", 8);
    std::ifstream in(fixture("numbers.mp4"), std::ios::binary);
    const std::string path = temporaryFile("phone.mp4");
    // A box counts its own 8 bytes of head: 24 + 8 is 0x20 and 8 + 8 is 0x10. The types stand in
    // separate literals because "d" and "a" are hex digits, which \x20 and \x10 would swallow.
    std::ofstream(path, std::ios::binary)
        << describeFurther({std::istreambuf_iterator<char>(in), {}}, std::string("\0\0\0\x20"
                                                                                 "dvcC",
                                                                                 8) +
                                                                         vision +
                                                                         std::string("\0\0\0\x10"
                                                                                     "amve",
                                                                                     8) +
                                                                         ambience);
    MediaFile file(path);
    const auto sideData = [&](int type) {
        int size = 0;
        const uint8_t* data = av_stream_get_side_data(file.stream(AVMEDIA_TYPE_VIDEO),
                                                      AVPacketSideDataType(type), &size);
        return std::string(data, data + size);
    };
    EXPECT_EQ(sideData(30), vision);
    EXPECT_EQ(sideData(32), ambience);
    // The samples were not moved, so all frames must still decode.
    EXPECT_EQ(file.decode(AVMEDIA_TYPE_VIDEO).size(), 300U);
}

TEST(FFmpegAdditions, TheReaderTellsATracksLengthAndKeyFrames) {
    const MediaFile file(fixture("numbers.mp4"));
    const AVDictionary* facts = file.stream(AVMEDIA_TYPE_VIDEO)->metadata;
    // Both facts are stored as text. Ten key frames among the 300 frames decoded above make one in
    // 30.
    EXPECT_STREQ(av_dict_get(facts, "mov_s_duration", nullptr, 0)->value, "10000");
    EXPECT_STREQ(av_dict_get(facts, "mov_s_keyframes", nullptr, 0)->value, "10");
}
