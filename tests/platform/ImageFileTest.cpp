/*
 * Writes pictures, reads them back with readImage() and readImageInfo(), and compares them by
 * their mean difference. The pictures come from makePicture(), from fixtures, or from files that
 * the tests put together out of bytes, with helpers for lengths and colour profiles. Pixels are
 * 8-bit RGBA, their colours multiplied by alpha. Sizes are those of the stored picture: its
 * orientation is reported, but the pixels aren't turned.
 */
#include "platform/ImageFile.h"

#include <gtest/gtest.h>
#include <lcms2.h>
#include <libheif/heif.h>
#include <turbojpeg.h>
#include <webp/encode.h>
#include <zlib.h>

#include <cmath>
#include <filesystem>
#include <iterator>
#include <random>

#include "tests/support/FileContent.h"
#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

namespace platform {
namespace {

// A folder of its own for each test.
class ImageFileTest : public testing::Test {
protected:
    void SetUp() override {
        const auto* info = testing::UnitTest::GetInstance()->current_test_info();
        folder_ = temporaryFile(info->name());
        std::filesystem::create_directories(folder_);
    }
    // This runs after a failed ASSERT too, as that only leaves the body of the test.
    void TearDown() override { std::filesystem::remove_all(folder_); }

    std::string path(const std::string& name) const { return folder_ / name; }

    std::filesystem::path folder_;
};

// Red grows to the right, green downwards; alpha falls to the right.
Image makePicture(int width, int height, bool transparent) {
    // Rows run from the top. The divisions round down from left to right: at width 60, x = 59
    // gives alpha 255 - 196 = 59, and red 250 * 59 / 255 = 57.
    Image image{width, height, {}};
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const int alpha = transparent ? 255 - 200 * x / width : 255;
            image.rgba.push_back(uint8_t(255 * x / width * alpha / 255));
            image.rgba.push_back(uint8_t(255 * y / height * alpha / 255));
            image.rgba.push_back(uint8_t(60 * alpha / 255));
            image.rgba.push_back(uint8_t(alpha));
        }
    }
    return image;
}

// The mean is taken over all four channels, so a single channel that is off by 4 everywhere counts
// as 1.
double meanDifference(const Image& a, const Image& b) {
    EXPECT_EQ(a.rgba.size(), b.rgba.size());
    double sum = 0;
    for (size_t i = 0; i < a.rgba.size(); ++i) sum += std::abs(a.rgba[i] - b.rgba[i]);
    return sum / double(a.rgba.size());
}

TEST_F(ImageFileTest, WrittenPicturesComeBack) {
    const Image transparent = makePicture(60, 40, true);
    ASSERT_TRUE(writePng(path("a.png"), transparent));
    // PNG holds colours that aren't multiplied by alpha, so they are rounded on the way there and
    // back. Opaque pictures don't lose anything by that, hence the limit of 0.1 further down.
    EXPECT_LT(meanDifference(*readImage(path("a.png")), transparent), 0.6);

    const Image opaque = makePicture(60, 40, false);
    ASSERT_TRUE(writeJpeg(path("a.jpg"), opaque));
    EXPECT_LT(meanDifference(*readImage(path("a.jpg")), opaque), 3);

    // Rows from the GPU come bottom first.
    const ptrdiff_t row = 60 * 4;
    Image flipped{60, 40, {}};
    for (int y = 39; y >= 0; --y) {
        flipped.rgba.insert(flipped.rgba.end(), &opaque.rgba[row * y], &opaque.rgba[row * y] + row);
    }
    // The top row is the last one in memory, at byte 240 * 39 = 9360. The view starts there and
    // steps back by 240 bytes for each row.
    const ImageView upright(&flipped.rgba[row * 39], 60, 40, -row);
    ASSERT_TRUE(writePng(path("b.png"), upright));
    ASSERT_TRUE(writeJpeg(path("b.jpg"), upright));
    EXPECT_LT(meanDifference(*readImage(path("b.png")), opaque), 0.1);
    EXPECT_LT(meanDifference(*readImage(path("b.jpg")), opaque), 3);

    // Nothing but the files themselves stays behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder_), {}), 4);
}

TEST_F(ImageFileTest, ReducedPicturesAreLargeEnough) {
    ASSERT_TRUE(writeJpeg(path("large.jpg"), makePicture(800, 600, false)));
    // JPEG pictures can be scaled by eighths while they are decoded, and the result must not be
    // smaller than asked for. A third of 800 is 267, so 2/8 with 200 would be too small and 3/8
    // with 300 is taken. 1/8 is the smallest there is, so a reduction of 100 still gives 100 by
    // 75.
    const struct {
        int reduction, width, height;
    } cases[] = {{1, 800, 600}, {2, 400, 300}, {3, 300, 225}, {4, 200, 150}, {100, 100, 75}};
    for (const auto& c : cases) {
        const Image image = *readImage(path("large.jpg"), c.reduction);
        EXPECT_EQ(image.width, c.width) << c.reduction;
        EXPECT_EQ(image.height, c.height) << c.reduction;
    }
}

TEST_F(ImageFileTest, ExifSaysHowToHoldAPhoto) {
    ASSERT_TRUE(writeJpeg(path("photo.jpg"), makePicture(80, 60, false)));
    const std::string jpeg = contentOf(path("photo.jpg"));
    constexpr struct {
        int turns;
        bool mirrored;
    } kExpected[] = {{0, false}, {0, true},  {2, false}, {2, true},
                     {1, true},  {1, false}, {3, true},  {3, false}};
    // The table starts at tag 1, hence the index tag - 1. Tag 6, for example, is one quarter turn
    // without mirroring.
    for (int tag = 1; tag <= 8; ++tag) {
        // A big-endian directory with this one entry, right after the file's first marker.
        std::string exif(
            "\xFF\xE1\0\x22"
            "Exif\0\0MM\0\x2A\0\0\0\x08"
            "\0\x01\x01\x12\0\x03\0\0\0\x01\0",
            29);
        // The 29 bytes above, this one and six zeros make 36: two for the marker and the 34 (0x22)
        // that the length field announces. The length is passed to the string because the text
        // contains zero bytes, and the literal is split after \x22 because the E of Exif would
        // count as a further hex digit.
        exif += char(tag);
        exif += std::string(6, '\0');
        writeFile(path("turned.jpg"), jpeg.substr(0, 2) + exif + jpeg.substr(2));
        const auto info = readImageInfo(path("turned.jpg"));
        ASSERT_TRUE(info);
        EXPECT_EQ(info->width, 80);
        EXPECT_EQ(info->quarterTurns, kExpected[tag - 1].turns) << tag;
        EXPECT_EQ(info->mirrored, kExpected[tag - 1].mirrored) << tag;
        // A quarter turn doesn't swap width and height here; whoever shows the picture has to
        // apply it.
        EXPECT_EQ(readImage(path("turned.jpg"))->width, 80);
    }
}

// The notes of some programs come last. They are found without reading the picture.
TEST_F(ImageFileTest, FindsNotesBehindThePicture) {
    Image noise = makePicture(900, 600, false);
    std::minstd_rand random;
    // Random low bits keep PNG from compressing the picture well, so the file gets large enough
    // for the note to lie far from its start. Alpha stays 255, as setting bits can't change it.
    // The generator has its default seed, so each run makes the same picture.
    for (uint8_t& value : noise.rgba) value |= random() & 0x7F;
    ASSERT_TRUE(writePng(path("large.png"), noise));
    std::string png = contentOf(path("large.png"));
    ASSERT_GT(png.size(), 600000U);
    // A chunk is a length, a type, the data and a checksum: 4 + 4 + 26 + 4 = 38 bytes, where 26 is
    // the 0x1A in front.
    const std::string note(
        "\0\0\0\x1A"
        "eXIfMM\0\x2A\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0"
        "crc.",
        38);
    // The last 12 bytes are the empty chunk that ends a PNG, and the note has to come before it.
    png.insert(png.size() - 12, note);
    writeFile(path("large.png"), png);
    const auto info = readImageInfo(path("large.png"));
    ASSERT_TRUE(info);
    EXPECT_EQ(info->width, 900);
    EXPECT_EQ(info->quarterTurns, 1);
}

TEST_F(ImageFileTest, FineShadesDontChangeTheColours) {
    const auto fine = readImage(fixture("fine.png")), usual = readImage(fixture("still.png"));
    ASSERT_TRUE(fine && usual);
    EXPECT_LT(meanDifference(*fine, *usual), 1);
}

TEST_F(ImageFileTest, ReadsWebp) {
    const Image opaque = makePicture(64, 48, false);
    uint8_t* data = nullptr;
    const size_t size = WebPEncodeLosslessRGBA(opaque.rgba.data(), 64, 48, 64 * 4, &data);
    writeFile(path("a.webp"), std::string(reinterpret_cast<char*>(data), size));
    WebPFree(data);
    // The encoding is lossless and the picture opaque, so neither compression nor alpha may change
    // a single byte.
    EXPECT_EQ(readImage(path("a.webp"))->rgba, opaque.rgba);
    EXPECT_EQ(readImage(path("a.webp"), 2)->width, 32);

    // Of an animation the first picture, which may be the only one.
    const auto first = readImage(fixture("animated.webp")),
               still = readImage(fixture("still.webp"));
    ASSERT_TRUE(first && still);
    EXPECT_LT(meanDifference(*first, *still), 8);
}

// False without an encoder for it.
bool writeHeic(const std::string& path, const Image& picture, heif_orientation orientation,
               const std::string& profile = {}) {
    heif_context* context = heif_context_alloc();
    heif_encoder* encoder = nullptr;
    if (heif_context_get_encoder_for_format(context, heif_compression_HEVC, &encoder).code) {
        heif_context_free(context);
        return false;
    }
    const int width = picture.width, height = picture.height;
    heif_image* image = nullptr;
    heif_image_create(width, height, heif_colorspace_RGB, heif_chroma_interleaved_RGB, &image);
    heif_image_add_plane(image, heif_channel_interleaved, width, height, 8);
    int stride = 0;
    uint8_t* rows = heif_image_get_plane(image, heif_channel_interleaved, &stride);
    for (int i = 0; i < width * height; ++i) {
        // Copies three of four bytes, leaving alpha out. The encoder's rows may be longer than
        // width * 3, so row and column are worked out apart: at width 128, pixel 130 goes to row
        // 1, byte 6.
        std::copy_n(&picture.rgba[i * 4], 3, rows + stride * (i / width) + i % width * 3);
    }
    if (!profile.empty())
        heif_image_set_raw_color_profile(image, "prof", profile.data(), profile.size());
    heif_encoding_options* options = heif_encoding_options_alloc();
    options->image_orientation = orientation;
    heif_context_encode_image(context, image, encoder, options, nullptr);
    heif_context_write_to_file(context, path.c_str());
    heif_encoding_options_free(options);
    heif_image_release(image);
    heif_encoder_release(encoder);
    heif_context_free(context);
    return true;
}

TEST_F(ImageFileTest, ReadsHeicWithoutTurningIt) {
    const Image picture = makePicture(128, 64, false);
    // The orientation is stored beside the pixels and matches Exif tag 5 above: one quarter turn,
    // mirrored. The width therefore stays 128.
    if (!writeHeic(path("a.heic"), picture, heif_orientation_rotate_90_cw_then_flip_horizontally))
        GTEST_SKIP() << "no HEVC encoder";
    const auto info = readImageInfo(path("a.heic"));
    ASSERT_TRUE(info);
    EXPECT_EQ(info->width, 128);
    EXPECT_EQ(info->quarterTurns, 1);
    EXPECT_TRUE(info->mirrored);
    EXPECT_LT(meanDifference(*readImage(path("a.heic")), picture), 6);
}

// Takes the profile over and closes it. The first call has no buffer and only finds the size, the
// second one fills the string.
std::string saveProfile(cmsHPROFILE profile) {
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::string content(size, '\0');
    cmsSaveProfileToMem(profile, content.data(), &size);
    cmsCloseProfile(profile);
    return content;
}

// Display P3, which phones use: wider than sRGB, with the same curve.
std::string makeWideProfile() {
    const cmsCIExyY white{0.3127, 0.3290, 1};
    const cmsCIExyYTRIPLE primaries{{0.680, 0.320, 1}, {0.265, 0.690, 1}, {0.150, 0.060, 1}};
    // These are the exponent, slope and offset of the curved part, the slope of the straight part
    // near black, and the value where the two meet, in the order that type 4 of Little CMS
    // expects.
    const double numbers[] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
    cmsToneCurve* curve = cmsBuildParametricToneCurve(nullptr, 4, numbers);
    cmsToneCurve* const curves[] = {curve, curve, curve};
    const cmsHPROFILE profile = cmsCreateRGBProfile(&white, &primaries, curves);
    // The profile has its own copies of the curve by now, so it can still be saved afterwards.
    cmsFreeToneCurve(curve);
    return saveProfile(profile);
}

// A press whose cyan looks as it does on paper, and whose other inks are black.
std::string makePressProfile() {
    const cmsHPROFILE profile = cmsCreateProfilePlaceholder(nullptr);
    cmsSetDeviceClass(profile, cmsSigOutputClass);
    cmsSetColorSpace(profile, cmsSigCmykData);
    cmsSetPCS(profile, cmsSigLabData);
    // Called for each corner of the table, where an ink is either absent or full. Any ink besides
    // cyan gives black, cyan alone gives cyan, and no ink gives paper. Returning 1 lets the
    // sampling go on.
    const auto look = [](const cmsUInt16Number inks[], cmsUInt16Number out[], void*) {
        const cmsCIELab paper{100, 0, 0}, cyan{55, -37, -50}, black{0, 0, 0};
        const bool others = inks[1] || inks[2] || inks[3];
        cmsFloat2LabEncoded(out, others ? &black : inks[0] ? &cyan : &paper);
        return 1;
    };
    // Two steps for each of four inks make 16 corners with three Lab values each; colours in
    // between are interpolated.
    cmsStage* const table = cmsStageAllocCLut16bit(nullptr, 2, 4, 3, nullptr);
    cmsStageSampleCLut16bit(table, look, nullptr, 0);
    cmsPipeline* const pipeline = cmsPipelineAlloc(nullptr, 4, 3);
    // The stage belongs to the pipeline from here on and is freed with it. The tag gets a copy, so
    // the pipeline can go before the profile is saved.
    cmsPipelineInsertStage(pipeline, cmsAT_BEGIN, table);
    cmsWriteTag(profile, cmsSigAToB0Tag, pipeline);
    cmsPipelineFree(pipeline);
    return saveProfile(profile);
}

// Writes the lowest bytes of the value, highest first, as JPEG and PNG want them. For 0x1234 and
// two bytes, the loop sees bytes as 1 and then 0, and appends 0x12 and 0x34.
std::string number(size_t value, int bytes) {
    std::string text;
    while (bytes-- > 0) text += char(value >> 8 * bytes);
    return text;
}

// In two pieces, of which the second one comes first.
std::string addProfile(std::string jpeg, const std::string& profile) {
    const size_t half = profile.size() / 2;
    const auto segment = [](int index, const std::string& piece) {
        // The length counts itself, the name, the index and the number of pieces, but not the
        // marker: 2 + 12 + 1 + 1 = 16 bytes besides the piece. It has two bytes, so a piece can't
        // be longer than 65519.
        return "\xFF\xE2" + number(piece.size() + 16, 2) + std::string("ICC_PROFILE\0", 12) +
               char(index) + char(2) + piece;
    };
    // Both pieces go behind the two bytes that open a JPEG. As piece 2 precedes piece 1, a reader
    // has to go by the index to join them.
    return jpeg.insert(2, segment(2, profile.substr(half)) + segment(1, profile.substr(0, half)));
}

TEST_F(ImageFileTest, BringsTheColoursOfPhonesToOurs) {
    Image skin{64, 48, {}};
    for (int i = 0; i < 64 * 48; ++i) skin.rgba.insert(skin.rgba.end(), {200, 120, 90, 255});
    const std::string profile = makeWideProfile();

    ASSERT_TRUE(writeJpeg(path("a.jpg"), skin, 1));
    writeFile(path("a.jpg"), addProfile(contentOf(path("a.jpg")), profile));

    ASSERT_TRUE(writePng(path("a.png"), skin));
    // compressBound() is the most that compressing can need; compress() then sets size to what it
    // used, and the rest is cut off.
    std::string packed(compressBound(profile.size()), '\0');
    uLongf size = packed.size();
    compress(reinterpret_cast<Bytef*>(packed.data()), &size,
             reinterpret_cast<const Bytef*>(profile.data()), profile.size());
    packed = std::string("iCCPphone\0\0", 11) + packed.substr(0, size);
    // The checksum covers the chunk's type and its data. The length below covers the data alone,
    // hence the 4 that is taken off.
    const uLong sum = crc32(0, reinterpret_cast<const Bytef*>(packed.data()), packed.size());
    std::string png = contentOf(path("a.png"));
    // The signature has 8 bytes and the header chunk 4 + 4 + 13 + 4 = 25, together 33. The profile
    // has to come before the picture's data.
    png.insert(33, number(packed.size() - 4, 4) + packed + number(sum, 4));  // behind the header
    writeFile(path("a.png"), png);

    uint8_t* data = nullptr;
    size = WebPEncodeLosslessRGBA(skin.rgba.data(), 64, 48, 64 * 4, &data);
    const std::string webp(reinterpret_cast<char*>(data), size);
    WebPFree(data);
    // Chunks of a RIFF file start at even offsets. An odd profile gets a zero byte behind it,
    // which its length field doesn't count.
    const std::string padded = profile + std::string(profile.size() & 1, '\0');
    const auto little = [](size_t value) {
        const std::string text = number(value, 4);
        return std::string(text.rbegin(), text.rend());
    };
    // The extended header holds width and height less one: 0x3F is 63 for 64, 0x2F is 47 for 48.
    // Of the plain file, the first 12 bytes are dropped, as the new RIFF header replaces them.
    const std::string rest = std::string("WEBPVP8X\x0A\0\0\0\x20\0\0\0\x3F\0\0\x2F\0\0", 22) +
                             "ICCP" + little(profile.size()) + padded + webp.substr(12);
    writeFile(path("a.webp"), "RIFF" + little(rest.size()) + rest);

    std::vector<std::string> names{"a.jpg", "a.png", "a.webp"};
    if (writeHeic(path("a.heic"), skin, heif_orientation_normal, profile))
        names.push_back("a.heic");
    for (const std::string& name : names) {
        const auto image = readImage(path(name));
        ASSERT_TRUE(image) << name;
        // In the wide colour space, 200, 120, 90 is a stronger colour than in sRGB, so red rises
        // and the others fall. A reader that ignores the profile returns red as 200, which is 13
        // off and fails.
        constexpr int kExpected[] = {213, 115, 83};
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(image->rgba[i], kExpected[i], 3) << name << i;
    }
}

TEST_F(ImageFileTest, ShowsInksAsTheyLookOnPaper) {
    std::vector<uint8_t> cyan;  // 255 is no ink
    for (int i = 0; i < 64 * 48; ++i) cyan.insert(cyan.end(), {0, 255, 255, 255});
    const tjhandle encoder = tjInitCompress();
    unsigned char* data = nullptr;
    unsigned long size = 0;
    tjCompress2(encoder, cyan.data(), 64, 0, 48, TJPF_CMYK, &data, &size, TJSAMP_444, 95, 0);
    const std::string jpeg(reinterpret_cast<char*>(data), size);
    tjFree(data);
    tjDestroy(encoder);

    writeFile(path("a.jpg"), addProfile(jpeg, makePressProfile()));
    const auto image = readImage(path("a.jpg"));
    ASSERT_TRUE(image);
    // This is the cyan of the profile, in sRGB and opaque. If the inverted values were taken as
    // they are, the three other inks would be full and the picture black.
    constexpr int kExpected[] = {0, 151, 217, 255};
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(image->rgba[i], kExpected[i], 5) << i;

    writeFile(path("plain.jpg"), jpeg);
    EXPECT_FALSE(readImage(path("plain.jpg"))) << "it is for FFmpeg";
}

TEST_F(ImageFileTest, BrokenFilesGiveNothing) {
    EXPECT_FALSE(readImage(path("missing.jpg")));
    EXPECT_FALSE(readImageInfo(path("")));  // a folder
    writeFile(path("text.png"), "no picture at all");
    EXPECT_FALSE(readImageInfo(path("text.png")));
    ASSERT_TRUE(writePng(path("a.png"), makePicture(60, 40, false)));
    // At 100 bytes the header is still whole, but the picture's data is cut off.
    writeFile(path("cut.png"), contentOf(path("a.png")).substr(0, 100));
    EXPECT_FALSE(readImage(path("cut.png")));
    // The file still starts with a complete picture and is only extended, to 1 TiB, so its size
    // alone is the reason to refuse it.
    std::filesystem::resize_file(path("a.png"), uintmax_t(1) << 40);  // more than any memory
    EXPECT_FALSE(readImage(path("a.png")));
    EXPECT_FALSE(writePng(path("no/such/folder.png"), makePicture(6, 4, false)));
}

}  // namespace
}  // namespace platform
