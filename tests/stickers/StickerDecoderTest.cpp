/*
 * Holds the sticker decoder to pictures that were made without it: those that play() draws for
 * generated animations, and those of other decoders for the fixtures. A generated animation goes
 * through encode() into a temporary file, which a StickerDecoder opens; decode() brings its images
 * into one pixel order and difference() compares them. Further tests count the frames drawn on the
 * way to a picture, bound the memory, and check times and the answers to cut, damaged or lying
 * files.
 */
#include "kestrom/stickers/StickerDecoder.h"

#include <gtest/gtest.h>
#include <malloc.h>
#include <webp/decode.h>
#include <webp/demux.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <numeric>
#include <random>

#include "tests/stickers/Animation.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MediaFile.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;
using XvSkia::DisposalMethod;

namespace {

constexpr Format kFormats[] = {Format::gif, Format::apng, Format::webp};

// A file for as long as its decoder needs it.
class StickerFile {
public:
    StickerFile(Format format, const std::string& bytes)
        : path_(temporaryFile("sticker")), format_(format) {
        // The stream is a temporary and closes at the end of this statement, so the bytes are
        // written before open() is called.
        std::ofstream(path_, std::ios::binary) << bytes;
    }
    ~StickerFile() { std::filesystem::remove(path_); }

    StickerDecoder open() const {
        // Indexed by Format, so the order must be that of its values.
        constexpr SourceType kTypes[] = {kSourceGif, kSourceApng, kSourceWebp};
        return StickerDecoder(path_, kTypes[int(format_)]);
    }

private:
    std::string path_;
    Format format_;
};

// The file is removed as this returns, so the decoder must by then have read it or hold it open.
StickerDecoder open(Format format, const std::string& bytes) {
    return StickerFile(format, bytes).open();
}

using Pixels = std::vector<uint32_t>;

// Brings RGB24, RGBA and BGRA into the order of Animation, red lowest. Rows are found by linesize,
// as they may be longer than their pixels.
Pixels pixelsOf(const AVFrame& image) {
    const int size = image.format == AV_PIX_FMT_RGB24 ? 3 : 4;
    const int red = image.format == AV_PIX_FMT_BGRA ? 2 : 0;
    Pixels pixels;
    for (int y = 0; y < image.height; ++y) {
        const uint8_t* p = image.data[0] + ptrdiff_t(image.linesize[0]) * y;
        for (int x = 0; x < image.width; ++x, p += size) {
            const uint32_t alpha = size == 4 ? p[3] : 255;
            // Red and blue lie at 0 and 2 or the other way round, so 2 - red is the place of blue.
            pixels.push_back(p[red] | p[1] << 8 | p[2 - red] << 16 | alpha << 24);
        }
    }
    return pixels;
}

// The largest difference of a channel, colours weighted by their alpha.
double difference(const Pixels& a, const Pixels& b) {
    // More than the tolerance of the tests, so a frame that couldn't be decoded, and is empty,
    // counts as wrong.
    if (a.size() != b.size()) return 255;
    double largest = 0;
    for (size_t i = 0; i < a.size(); ++i) {
        const double alphaA = a[i] >> 24, alphaB = b[i] >> 24;
        largest = std::max(largest, std::abs(alphaA - alphaB));
        for (int shift = 0; shift < 24; shift += 8) {
            // The fainter a pixel, the less its colour matters: 200 against 100 at alpha 10 is a
            // difference of 1000 / 255, about 3.9.
            const double weighted = (a[i] >> shift & 255) * alphaA - (b[i] >> shift & 255) * alphaB;
            largest = std::max(largest, std::abs(weighted) / 255);
        }
    }
    return largest;
}

// Empty when the frame can't be decoded.
Pixels decode(StickerDecoder& decoder, int index) {
    std::shared_ptr<AVFrame> image;
    return decoder.decodeAnimaImage(image, index) == 0 ? pixelsOf(*image) : Pixels{};
}

// A square that moves over a white ground: each frame builds on the one before.
Animation movingSquare(int frameCount) {
    Animation animation{64, 48, {}};
    for (int i = 0; i < frameCount; ++i) {
        // Even, as WebP needs it, and at most 54, so the square of 8 pixels stays within the 64 of
        // the canvas.
        const int x = i * 2 % 56;
        // The shift takes low bits from red alone: frame 3 has red 248, with green and blue at
        // 255.
        animation.frames.push_back(
            {.rect = i ? XvSkia::SkIRect{x, 8, x + 8, 16} : XvSkia::SkIRect{0, 0, 64, 48},
             .pixels = std::vector<uint32_t>(i ? 64 : 64 * 48, ~0u << (i % 8)),
             .ms = 100});
        for (uint32_t& pixel : animation.frames.back().pixels) pixel |= 255u << 24;
    }
    return animation;
}

TEST(StickerDecoder, ShowsEveryFrameInOrderAndAtRandom) {
    for (const Format format : kFormats) {
        // Blended colours are rounded at each step.
        const double tolerance = format == Format::gif ? 0 : 4;
        for (unsigned seed = 0; seed < 60; ++seed) {
            SCOPED_TRACE(testing::Message() << "format " << int(format) << " seed " << seed);
            const Animation animation = randomAnimation(format, seed, 12);
            const auto pictures = play(animation);
            // Odd seeds interlace, and seeds with a remainder of 0 or 1 by 4 may have half
            // see-through pixels in APNG and WebP, so four seeds in a row cover the combinations.
            StickerDecoder decoder = open(format, encode(format, animation, seed % 2));
            ASSERT_EQ(decoder.getFrameCount(), 12);

            std::vector<int> order(12);
            std::iota(order.begin(), order.end(), 0);
            std::mt19937 random(seed);
            // The first round goes in order and the other two are shuffled. The decoder stays the
            // same, so what it kept from earlier pictures must not spoil later ones.
            for (int round = 0; round < 3; ++round) {
                for (const int i : order) {
                    ASSERT_LE(difference(decode(decoder, i), pictures[i]), tolerance)
                        << "frame " << i;
                }
                std::ranges::shuffle(order, random);
            }
        }
    }
}

TEST(StickerDecoder, ShowsWhatOtherDecodersShow) {
    for (const auto& [name, type] : {std::pair{"animated.gif", kSourceGif},
                                     {"animated.png", kSourceApng},
                                     {"still.png", kSourceApng}}) {
        StickerDecoder decoder(fixture(name), type);
        const std::vector<AVFramePtr> frames = MediaFile(fixture(name)).decode(AVMEDIA_TYPE_VIDEO);
        ASSERT_EQ(decoder.getFrameCount(), int(frames.size())) << name;
        for (int i = 0; i < decoder.getFrameCount(); ++i) {
            EXPECT_EQ(difference(decode(decoder, i), pixelsOf(*frames[i])), 0) << name << i;
        }
    }
    for (const char* name : {"animated.webp", "still.webp"}) {
        std::ifstream in(fixture(name), std::ios::binary);
        const std::string file(std::istreambuf_iterator<char>(in), {});
        // Refers to the bytes without copying them, so the string has to outlive the reference
        // decoder.
        const WebPData data{reinterpret_cast<const uint8_t*>(file.data()), file.size()};
        WebPAnimDecoder* reference = WebPAnimDecoderNew(&data, nullptr);
        StickerDecoder decoder(fixture(name), kSourceWebp);
        for (int i = 0; i < decoder.getFrameCount(); ++i) {
            // Belongs to the reference decoder and holds until its next call, so each picture is
            // compared at once.
            uint8_t* pixels;
            int end;
            ASSERT_TRUE(WebPAnimDecoderGetNext(reference, &pixels, &end));
            const Pixels decoded = decode(decoder, i);
            const auto* first = reinterpret_cast<uint32_t*>(pixels);
            EXPECT_EQ(difference(decoded, {first, first + decoded.size()}), 0) << name << i;
        }
        // The reference must be at its end as well, else the sticker decoder counted too few
        // frames.
        EXPECT_FALSE(WebPAnimDecoderHasMoreFrames(reference));
        WebPAnimDecoderDelete(reference);
    }
}

TEST(StickerDecoder, KeepsWhatTheNextFramesNeed) {
    for (const Format format : kFormats) {
        StickerDecoder decoder = open(format, encode(format, movingSquare(100)));
        int drawnBefore = 0;
        // Called before each frame that is drawn on the way to the wanted one; false lets the
        // decoder go on. It counts through a reference, so a copy of it counts as well.
        auto count = [&] { return ++drawnBefore, false; };
        auto framesDrawnFor = [&](int index) {
            drawnBefore = 0;
            std::shared_ptr<AVFrame> image;
            EXPECT_EQ(decoder.decodeAnimaImage(image, index, count), 0);
            return drawnBefore;
        };
        // Frames 0 to 69 come before 70, which isn't counted itself. Then 71 follows directly, 60
        // needs 51 to 59, and 71 again needs 67 to 70.
        EXPECT_EQ(framesDrawnFor(70), 70);
        EXPECT_EQ(framesDrawnFor(71), 0);
        EXPECT_EQ(framesDrawnFor(60), 9);  // from the seek point at 50
        EXPECT_EQ(framesDrawnFor(71), 4);  // from that at 66

        std::shared_ptr<AVFrame> image;
        // A callback that returns true breaks off, which is told apart from an index past the last
        // frame, 99.
        EXPECT_EQ(decoder.decodeAnimaImage(image, 40, [] { return true; }), AVERROR_EXIT);
        EXPECT_EQ(decoder.decodeAnimaImage(image, 100), AVERROR_EXTERNAL);
    }
}

TEST(StickerDecoder, KeepsLittleOfLargePictures) {
    std::string gif = encode(Format::gif, movingSquare(200));
    gif.replace(6, 4, std::string("\0\x10\0\x10", 4));  // a canvas of 4096 x 4096: 64 MB a frame
    StickerDecoder decoder = open(Format::gif, gif);
    // Counts the bytes in blocks that malloc maps singly, as glibc does with ones as large as a
    // canvas.
    const size_t before = mallinfo2().hblkhd;
    for (const int index : {199, 120, 121}) {
        std::shared_ptr<AVFrame> image;
        ASSERT_EQ(decoder.decodeAnimaImage(image, index), 0);
    }
    // Room for four canvases of 67108864 bytes, 268435456 together, but not for a fifth. The
    // images handed out are already released here.
    EXPECT_LT(mallinfo2().hblkhd - before, size_t(300'000'000));
}

TEST(StickerDecoder, TellsTimes) {
    Animation animation = movingSquare(3);
    animation.frames[0].ms = 0;  // taken as 50
    animation.frames[1].ms = 10;
    animation.frames[2].ms = 0;
    for (const Format format : kFormats) {
        const StickerDecoder decoder = open(format, encode(format, animation));
        // 50 + 10 + 50 ms. Just the zeros are replaced; a short delay of 10 ms stays as it is.
        EXPECT_EQ(decoder.getDuration(), 110'000);
        EXPECT_DOUBLE_EQ(decoder.getFps(), 3 / 0.11);
        EXPECT_EQ(decoder.getVideoInfo(), "duration:110;framecount:3;height:48;width:64");
        // An index outside of the frames is taken as the nearest one.
        EXPECT_EQ(decoder.getFrameTimeStamp(-1), 0);
        EXPECT_EQ(decoder.getFrameTimeStamp(2), 60'000);
        EXPECT_EQ(decoder.getFrameTimeStamp(9), 60'000);
        // The frames start at 0, 50'000 and 60'000, and a start already belongs to its frame.
        // Times before the first or behind the last give the nearest frame.
        constexpr std::pair<int64_t, int> kIndexAt[] = {
            {-5, 0}, {49'999, 0}, {50'000, 1}, {60'000, 2}, {INT64_MAX, 2}};
        for (const auto& [time, index] : kIndexAt) {
            EXPECT_EQ(decoder.findFrameIndexByTimeStamp(time), index);
        }
    }
}

TEST(StickerDecoder, ShowsStillPicturesAgainAndAgain) {
    for (const auto& [name, type] :
         {std::pair{"still.png", kSourceApng}, {"still.webp", kSourceWebp}}) {
        StickerDecoder decoder(fixture(name), type);
        const Pixels first = decode(decoder, 0);
        EXPECT_FALSE(first.empty());
        EXPECT_EQ(decode(decoder, 0), first);
    }
}

TEST(StickerDecoder, KeepsTheWholeFramesOfACutFile) {
    for (const Format format : kFormats) {
        std::string file = encode(format, randomAnimation(format, 1, 5));
        // This reaches into the last frame: of an APNG go the 12 bytes of IEND and the last 8 of
        // the chunk before it.
        file.resize(file.size() - 20);
        StickerDecoder decoder = open(format, file);
        // The cut frame may be counted or not. If it is, asking for it must give the picture of
        // frame 3.
        ASSERT_GE(decoder.getFrameCount(), 4);
        const Pixels last = decode(decoder, 3);
        EXPECT_FALSE(last.empty());
        EXPECT_EQ(decode(decoder, decoder.getFrameCount() - 1), last);
    }
}

// Makes the beginning of a frame's data impossible.
std::string damageFrame(Format format, std::string file, int index) {
    const auto find = [&](const std::string& start, int count) {
        size_t at = file.find(start);
        while (count-- > 0) at = file.find(start, at + 1);
        return at;
    };
    if (format == Format::gif) {
        // The code size follows 8 bytes of extension and 10 of description. That holds because
        // movingSquare has even left edges, for which encodeGif writes no colour table into the
        // frame. GIF allows at most 8 there.
        file[find(std::string("\x21\xF9\x04", 3), index) + 18] = 15;
    } else {
        // Frame 0 is in IDAT, and frame 1 in the first fdAT, hence index - 1. In fdAT a sequence
        // number of 4 bytes precedes the data. The zero replaces the first byte of the zlib
        // header, and the chunk's checksum no longer fits either.
        file[index == 0 ? find("IDAT", 0) + 4 : find("fdAT", index - 1) + 8] = 0;
    }
    return file;
}

TEST(StickerDecoder, DoesWithoutADamagedFrame) {
    for (const Format format : {Format::gif, Format::apng}) {
        SCOPED_TRACE(testing::Message() << "format " << int(format));
        constexpr int kDamaged = 3;
        Animation animation = movingSquare(8);
        const std::string file = encode(format, animation);
        animation.frames.erase(animation.frames.begin() + kDamaged);
        StickerDecoder without = open(format, encode(format, animation));

        StickerDecoder decoder = open(format, damageFrame(format, file, kDamaged));
        // Frame 3 must show what frame 2 left, and frame 5 what is frame 4 without the damaged
        // one. The end of the list returns to 3 after 7 was drawn.
        for (const int i : {0, 1, 2, 3, 4, 5, 7, 3, 6})
            EXPECT_EQ(decode(decoder, i), decode(without, i < kDamaged ? i : i - 1)) << i;

        StickerDecoder headless = open(format, damageFrame(format, file, 0));
        EXPECT_TRUE(decode(headless, 0).empty());
        EXPECT_FALSE(decode(headless, 1).empty());
    }
}

// It was cut while it was copied, but all of its pixels are there.
TEST(StickerDecoder, NeedsNoEndOfAGif) {
    const std::string file = encode(Format::gif, movingSquare(3));
    StickerDecoder whole = open(Format::gif, file);
    // Takes off the empty block that ends the frame's data and the trailer of the file.
    StickerDecoder cut = open(Format::gif, file.substr(0, file.size() - 2));
    EXPECT_EQ(decode(cut, 2), decode(whole, 2));
    // Makes sure that the last frame was really drawn and that the one before it didn't just stay.
    EXPECT_NE(decode(cut, 2), decode(whole, 1));
}

// Changes the bytes at a place, for files that lie about themselves.
std::string patched(std::string file, size_t at, const std::string& bytes) {
    // Replaces as many bytes as it puts in, so the places of everything behind them stay the same.
    return file.replace(at, bytes.size(), bytes);
}

TEST(StickerDecoder, RefusesWhatItCantShow) {
    const std::string gif = encode(Format::gif, movingSquare(2));
    const std::string png = encode(Format::apng, movingSquare(2));
    const std::string webp = encode(Format::webp, movingSquare(2));
    const std::string huge = "\x7F\xFF\xFF\xFF";
    // The sides of the canvas are at 6 in a GIF, at 16 in a PNG, and at 24 in a WebP, there less
    // one in 3 bytes: FF 3F 00 is 16383. The GIF is one pixel wider than the largest canvas used
    // above. Renaming fdAT leaves a chunk that readers skip, so one frame remains of the two
    // announced.
    const struct {
        const char* what;
        Format format;
        std::string file;
    } kFiles[] = {
        {"empty", Format::gif, ""},
        {"another format", Format::gif, png},
        {"another version", Format::gif, patched(gif, 0, "GIF88a")},
        {"a canvas of 4097 x 4096", Format::gif, patched(gif, 6, std::string("\1\x10\0\x10", 4))},
        {"another format", Format::apng, webp},
        {"a canvas of 2147483647 pixels a side", Format::apng, patched(png, 16, huge + huge)},
        {"fewer frames than announced", Format::apng, patched(png, png.find("fdAT"), "skIp")},
        {"another format", Format::webp, gif},
        {"a cut header", Format::webp, webp.substr(0, 20)},
        {"a canvas of 16384 x 16384", Format::webp,
         patched(webp, 24, "\xFF\x3F" + std::string(1, 0) + "\xFF\x3F")},
    };
    for (const auto& [what, format, file] : kFiles) {
        SCOPED_TRACE(testing::Message() << "format " << int(format) << ": " << what);
        StickerDecoder decoder = open(format, file);
        // A refused file still leaves an object that can be asked, and that answers with zero, an
        // empty text or an error.
        EXPECT_FALSE(decoder.valid());
        EXPECT_EQ(decoder.getDuration(), 0);
        EXPECT_EQ(decoder.getVideoInfo(), "");
        std::shared_ptr<AVFrame> image;
        EXPECT_EQ(decoder.decodeAnimaImage(image, 0), AVERROR_EXTERNAL);
    }
}

// For the sanitisers.
TEST(StickerDecoder, SurvivesDamagedFiles) {
    for (const Format format : kFormats) {
        const std::string sound = encode(format, randomAnimation(format, 7, 6), true);
        // A third of the seeds cut the file, and up to 7 random bytes are changed. The check for
        // an empty file keeps the remainder from dividing by zero after a cut to nothing.
        for (unsigned seed = 0; seed < 300; ++seed) {
            std::mt19937 random(seed);
            std::string file = sound;
            if (seed % 3 == 0) file.resize(random() % file.size());
            for (unsigned i = seed % 8; i > 0 && !file.empty(); --i) {
                file[random() % file.size()] = char(random());
            }
            StickerDecoder decoder = open(format, file);
            // Backwards, so that the decoder has to go back for each further frame. The results
            // don't matter, as a damaged frame may fail or not.
            for (int i = decoder.getFrameCount(); i-- > 0;) {
                std::shared_ptr<AVFrame> image;
                decoder.decodeAnimaImage(image, i);
            }
        }
    }
}

}  // namespace
