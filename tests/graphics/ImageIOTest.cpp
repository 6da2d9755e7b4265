/*
 * Checks how still pictures are decoded to RGBA at a reduced size, measured and described. Most
 * pictures are written to temporary files first, so that the expected sizes and colours can be
 * worked out from the input; the GIF and the audio file are fixtures. The last case covers the
 * table that maps picture ids to filter names.
 */
#include "kestrom/graphics/ImageIO.h"

#include <algorithm>
#include <filesystem>

#include "kestrom/core/AVPtr.h"
#include "platform/Bundle.h"
#include "tests/graphics/OffScreen.h"
#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

namespace duzevuzuve {
namespace {

platform::Image plainImage(int width, int height) {
    return {width, height, std::vector<uint8_t>(size_t(width) * height * 4, 255)};
}

TEST(ImageIO, DecodesNearTheSizeThatIsNeeded) {
    const std::filesystem::path folder = temporaryFile("pictures");
    std::filesystem::create_directories(folder);
    const std::string photo = folder / "photo.jpg", dot = folder / "dot.png";
    ASSERT_TRUE(platform::writeJpeg(photo, plainImage(400, 300)));
    const std::string line = folder / "line.png", icon = folder / "icon.png";
    ASSERT_TRUE(platform::writePng(dot, plainImage(2, 2)));
    ASSERT_TRUE(platform::writePng(line, plainImage(1920, 1)));
    ASSERT_TRUE(platform::writePng(icon, plainImage(48, 24)));

    // Each side is divided by the sample size, rounded down, and then raised to a multiple of 4,
    // with 4 as the least. So 300 / 2 = 150 becomes 152, 400 / 3 = 133 becomes 136, 24 / 5 = 4
    // stays, and 1 / 3 = 0 becomes 4.
    const struct {
        std::string path;
        int sampleSize, width, height;
    } cases[] = {{photo, 1, 400, 300}, {photo, 2, 200, 152}, {photo, 3, 136, 100},
                 {dot, 1, 4, 4},       {line, 3, 640, 4},    {icon, 5, 12, 4}};
    for (const auto& c : cases) {
        const AVFramePtr frame = newAVFrame();
        ASSERT_TRUE(decodeImage(frame.get(), "file://" + c.path, c.sampleSize));
        EXPECT_EQ(frame->width, c.width) << c.path << " " << c.sampleSize;
        EXPECT_EQ(frame->height, c.height) << c.path << " " << c.sampleSize;
        EXPECT_EQ(frame->format, AV_PIX_FMT_RGBA);
        EXPECT_TRUE(av_dict_get(frame->metadata, "premultiplied", nullptr, 0));
        // The first row is checked over its full rounded width, so columns added by the rounding
        // must be white and opaque too.
        const uint8_t* pixels = frame->data[0];
        EXPECT_EQ(*std::min_element(pixels, pixels + c.width * 4), 255) << "no longer white";
    }

    platform::Bundle::main().setFolder(folder);
    // The name is given without its extension; a picture that isn't found has an empty size.
    EXPECT_EQ(getResImageSize("photo"), (KGL::Extent2D{400, 300}));
    EXPECT_EQ(getResImageSize("missing"), KGL::Extent2D());
    EXPECT_EQ(getResImageSize(std::string(300, 'a')), KGL::Extent2D())
        << "longer than a name can be";
}

// Thin lines in both directions, one to each pixel of the result, which must be of one even colour.
TEST(ImageIO, ReducesByTheMeanOfAllPixels) {
    for (const int sampleSize : {2, 3, 5, 8}) {
        const int side = 16 * sampleSize;
        platform::Image grid = plainImage(side, side);
        for (int i = 0; i < side * side; ++i) {
            // Red is 0 in the first column of each block and blue in its first row. A decoder that
            // merely picked pixels would return 0 or 255 here.
            if (i % side % sampleSize == 0) grid.rgba[i * 4] = 0;
            if (i / side % sampleSize == 0) grid.rgba[i * 4 + 2] = 0;
        }
        const std::string path = temporaryFile("grid.png");
        ASSERT_TRUE(platform::writePng(path, grid));
        const AVFramePtr frame = newAVFrame();
        ASSERT_TRUE(decodeImage(frame.get(), path, sampleSize));
        // One of sampleSize lines is dark, so the mean for 3 is 255 - 85 = 170. The integer
        // division can be off by a fraction, which the tolerance of 1 covers.
        const int mean = 255 - 255 / sampleSize, expected[] = {mean, 255, mean, 255};
        const uint8_t* row = frame->data[0] + 8 * frame->linesize[0];
        for (int i = 0; i < 16 * 4; ++i) ASSERT_NEAR(row[i], expected[i % 4], 1) << sampleSize;
    }
}

TEST(ImageIO, FallsBackToFFmpeg) {
    SourceVideoRawAttribute attribute;
    EXPECT_TRUE(FoundImageExifInfo(fixture("animated.gif"), attribute));
    EXPECT_EQ(attribute.size, (KGL::Extent2D{320, 240}));
    const AVFramePtr frame = newAVFrame();
    EXPECT_TRUE(decodeImage(frame.get(), fixture("animated.gif"), 2));
    // The sample size of 2 has no effect on this path: the frame keeps the full width of 320.
    EXPECT_EQ(frame->width, 320);

    EXPECT_FALSE(FoundImageExifInfo(fixture("audio_only.m4a"), attribute));
    EXPECT_FALSE(decodeImage(frame.get(), "/no/such/file.png", 1));
}

TEST(ImageIO, KnowsTheFiltersPictures) {
    EXPECT_EQ(getFilterNameFromFilterImageId(16), "lookup_quillane");
    // Two ids may share one name, and ids outside the table give an empty name.
    EXPECT_EQ(getFilterNameFromFilterImageId(1), getFilterNameFromFilterImageId(13));
    EXPECT_EQ(getFilterNameFromFilterImageId(35), "");
    EXPECT_EQ(getFilterNameFromFilterImageId(-1), "");
}

}  // namespace
}  // namespace duzevuzuve
