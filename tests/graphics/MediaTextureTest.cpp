/*
 * Checks that decoded frames are drawn in the right colours and the right way round, by the GPU as
 * well as by the CPU converter. Most cases turn one RGBA pattern into the format under test with
 * swscale, draw it into an off-screen target, read it back and compare it with a reference. The
 * references come from swscale, from another drawing of the same content or from the input
 * colours. The last test checks the colour matrices by themselves, without drawing.
 */
#include "kestrom/graphics/MediaTexture.h"

#include <Eigen/LU>
#include <cstring>
#include <tuple>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PixelBufferFrame.h"
#include "kestrom/graphics/CpuPictureConverter.h"
#include "kestrom/graphics/ImageIO.h"
#include "tests/graphics/OffScreen.h"

extern "C" {
#include <libswscale/swscale.h>
}

namespace duzevuzuve {
namespace {

constexpr int kWidth = 92, kHeight = 60;  // no multiple of 8, so that rows have padding

// Colours that change smoothly, with a few hard edges between them.
AVFramePtr makePattern() {
    AVFramePtr frame = newAVFrame();
    avframe_get_video_buffer(frame.get(), kWidth, kHeight, AV_PIX_FMT_RGBA);
    for (int y = 0; y < kHeight; ++y) {
        uint8_t* row = frame->data[0] + frame->linesize[0] * y;
        for (int x = 0; x < kWidth; ++x, row += 4) {
            // The bar gives two hard edges in red and blue. Outside it the values stay within a
            // byte: red ends at 20 + 2 * 91 = 202, green at 20 + 3 * 59 = 197 and blue at 210 - 91
            // - 59 = 60.
            const bool bar = x >= 64 && x < 80;
            row[0] = uint8_t(bar ? 230 : 20 + 2 * x);
            row[1] = uint8_t(20 + 3 * y);
            row[2] = uint8_t(bar ? 20 : 210 - x - y);
            row[3] = 255;
        }
    }
    return frame;
}

// How a frame stores its colours. The defaults are BT.709 in limited range, so that the lists
// below name just what differs.
struct Coding {
    AVPixelFormat format;
    AVColorSpace space = AVCOL_SPC_BT709;
    AVColorRange range = AVCOL_RANGE_MPEG;
};

AVFramePtr convert(const AVFrame& from, AVPixelFormat format, AVColorSpace space,
                   AVColorRange range) {
    AVFramePtr to = newAVFrame();
    avframe_get_video_buffer(to.get(), from.width, from.height, format);
    // The size stays the same, so only the format changes. The flags ask for exact rounding and
    // full chroma resolution in the horizontal direction, to keep the reference's own error small.
    SwsContext* scaler = sws_getContext(
        from.width, from.height, AVPixelFormat(from.format), from.width, from.height, format,
        SWS_BILINEAR | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT | SWS_FULL_CHR_H_INP, nullptr, nullptr,
        nullptr);
    const int* table = sws_getCoefficients(space);
    const int full = range == AVCOL_RANGE_JPEG;
    // Both sides get the same matrix and range; 0 and the two values of 1 << 16 leave brightness,
    // contrast and saturation as they are.
    sws_setColorspaceDetails(scaler, table, full, table, full, 0, 1 << 16, 1 << 16);
    sws_scale(scaler, from.data, from.linesize, 0, from.height, to->data, to->linesize);
    sws_freeContext(scaler);
    // swscale sees bare planes and never touches the frame's fields, so the colour tags must be
    // set by hand. The drawing code has nothing else to tell it how to read the samples.
    to->colorspace = space;
    to->color_range = range;
    return to;
}

class MediaTextureTest : public OffScreen {
protected:
    platform::Image draw(const AVFrame& frame, VideoOrientation turn = kOrientation0,
                         bool mirrorX = false, bool mirrorY = false) {
        MediaTexture texture;
        // The clone is a new reference to the same samples, so the caller keeps its own frame.
        const Oriel::UxAVFrameImage image(av_frame_clone(&frame));
        EXPECT_TRUE(texture.update(image));
        KGL::Extent2D size{uint32_t(frame.width), uint32_t(frame.height)};
        // After a quarter turn 92 x 60 becomes 60 x 92, and the target has to match, or the
        // picture would be scaled and no longer comparable pixel by pixel.
        if (isQuarterTurned(turn)) std::swap(size.width, size.height);
        const auto target = gpu()->createRenderTarget(size);
        texture.renderToTarget(&graphic, target.get(), turn, mirrorX, mirrorY);
        return read(target.get());
    }

    // Reads a target back as RGBA. The capture takes no target, so it has to run inside drawInto,
    // while the target is the one being drawn into.
    platform::Image read(KGLRenderTarget* target) {
        std::optional<platform::Image> image;
        gpu()->drawInto(target, [&](auto&) {
            image = captureFrameToUIImage(0, 0, int(target->size.width), int(target->size.height));
        });
        return *image;
    }

    // The difference that 98 of 100 values keep to.
    static int difference(const platform::Image& drawn, const AVFrame& reference) {
        return difference(drawn, reference.data[0], reference.linesize[0]);
    }
    // The stride is separate from the width because a frame's rows may have padding, which is left
    // out of the comparison.
    static int difference(const platform::Image& drawn, const uint8_t* reference, int stride) {
        std::vector<int> differences;
        for (int y = 0; y < drawn.height; ++y) {
            for (int x = 0; x < drawn.width * 4; ++x) {
                differences.push_back(std::abs(drawn.rgba[size_t(drawn.width) * 4 * y + x] -
                                               reference[ptrdiff_t(stride) * y + x]));
            }
        }
        // For 92 x 60 pixels there are 22080 values and the place is 21638, so the 441 largest
        // differences are ignored. That leaves room for the hard edges, where two ways of
        // smoothing chroma disagree, while a wrong matrix or range would shift far more values.
        const auto place = differences.begin() + ptrdiff_t(differences.size() * 98 / 100);
        std::nth_element(differences.begin(), place, differences.end());
        return *place;
    }
};

TEST_F(MediaTextureTest, DrawsTheColoursThatTheFrameMeans) {
    const AVFramePtr pattern = makePattern();
    const Coding codings[] = {
        {AV_PIX_FMT_YUV420P},
        {AV_PIX_FMT_YUV420P, AVCOL_SPC_SMPTE170M},
        {AV_PIX_FMT_YUV420P, AVCOL_SPC_BT709, AVCOL_RANGE_JPEG},
        {AV_PIX_FMT_YUVA420P},
        {AV_PIX_FMT_NV12},
        {AV_PIX_FMT_NV12, AVCOL_SPC_SMPTE170M, AVCOL_RANGE_JPEG},
        {AV_PIX_FMT_NV21},
        {AV_PIX_FMT_YUV420P10LE},
        {AV_PIX_FMT_YUV420P10LE, AVCOL_SPC_BT2020_NCL, AVCOL_RANGE_JPEG},
        {AV_PIX_FMT_P010LE},
        {AV_PIX_FMT_RGB24},
        {AV_PIX_FMT_BGR24},
        {AV_PIX_FMT_RGBA},
        {AV_PIX_FMT_BGRA},
    };
    for (const Coding& c : codings) {
        const AVFramePtr frame = convert(*pattern, c.format, c.space, c.range);
        // The reference is made from the converted frame, not from the pattern, so what the format
        // itself loses, such as chroma resolution, is missing on both sides.
        const AVFramePtr reference = convert(*frame, AV_PIX_FMT_RGBA, c.space, c.range);
        EXPECT_LE(difference(draw(*frame), *reference), 3)
            << av_get_pix_fmt_name(c.format) << " space " << c.space << " range " << c.range;
    }
}

// OpenGL ES 3.0 has no normalised 16-bit textures. Mesa reads once which extensions to hide, so
// this takes a new process.
TEST_F(MediaTextureTest, DrawsTenBitsWithoutExtensions) {
    // Tells whether a ten-bit format is drawn within the usual tolerance of 3. It is called in the
    // child process, which reports through its exit code.
    const auto drawsRight = [this](AVPixelFormat format) {
        const AVFramePtr frame = convert(*makePattern(), format, AVCOL_SPC_BT709, AVCOL_RANGE_MPEG);
        const AVFramePtr rgba = convert(*frame, AV_PIX_FMT_RGBA, AVCOL_SPC_BT709, AVCOL_RANGE_MPEG);
        return difference(draw(*frame), *rgba) <= 3;
    };
    // In this style the child runs the test program anew instead of going on from a fork, so Mesa
    // starts afresh there and sees the variable. It has to be set before the child starts and is
    // removed afterwards, so that later tests have the extension again.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    setenv("MESA_EXTENSION_OVERRIDE", "-GL_EXT_texture_norm16", 1);
    EXPECT_EXIT(
        std::_Exit(drawsRight(AV_PIX_FMT_YUV420P10LE) && drawsRight(AV_PIX_FMT_P010LE) ? 0 : 1),
        testing::ExitedWithCode(0), "");
    unsetenv("MESA_EXTENSION_OVERRIDE");
}

TEST_F(MediaTextureTest, TakesRowsAsTheyLie) {
    const AVFramePtr pattern = makePattern();
    const AVFramePtr planar =
        convert(*pattern, AV_PIX_FMT_YUV420P, AVCOL_SPC_BT709, AVCOL_RANGE_MPEG);
    const AVFramePtr bottomUp(av_frame_clone(planar.get()));
    // Each plane now starts at its last row and steps backwards, as frames stored from the bottom
    // up do. The clone shares the samples, so only its pointers and strides change. Luma has 60
    // rows and each chroma plane 30, hence steps of 59 and 29 rows.
    for (int i = 0; i < 3; ++i) {
        const int rows = i == 0 ? kHeight : kHeight / 2;
        bottomUp->data[i] += ptrdiff_t(bottomUp->linesize[i]) * (rows - 1);
        bottomUp->linesize[i] *= -1;
    }
    // Read this way the picture is upside down, and mirroring it vertically must give back exactly
    // the planar one.
    EXPECT_EQ(draw(*bottomUp, kOrientation0, false, true).rgba, draw(*planar).rgba);

    // Rows that don't hold a whole number of pixels.
    const AVFramePtr packed =
        convert(*pattern, AV_PIX_FMT_RGB24, AVCOL_SPC_BT709, AVCOL_RANGE_MPEG);
    const AVFramePtr odd(av_frame_clone(packed.get()));
    // 92 * 3 + 1 = 277 bytes are not divisible by 3, so the stride can't be expressed as a number
    // of pixels.
    const int stride = kWidth * 3 + 1;
    // This gives up the clone's reference and leaves the packed frame's own one alone. The data
    // pointer still leads to the old samples until it is set below.
    av_buffer_unref(&odd->buf[0]);
    odd->buf[0] = av_buffer_allocz(stride * kHeight);
    for (int y = 0; y < kHeight; ++y) {
        std::memcpy(odd->buf[0]->data + stride * y, packed->data[0] + packed->linesize[0] * y,
                    kWidth * 3);
    }
    odd->data[0] = odd->buf[0]->data;
    odd->linesize[0] = stride;
    EXPECT_EQ(draw(*odd).rgba, draw(*packed).rgba);
}

TEST_F(MediaTextureTest, ShowsPixelBuffersLikeFrames) {
    const AVFramePtr pattern = makePattern();
    for (const auto& [format, code] : {std::pair{AV_PIX_FMT_NV12, platform::PixelFormat::nv12Video},
                                       {AV_PIX_FMT_P010LE, platform::PixelFormat::p010Video},
                                       {AV_PIX_FMT_BGRA, platform::PixelFormat::bgra}}) {
        const AVFramePtr frame = convert(*pattern, format, AVCOL_SPC_BT709, AVCOL_RANGE_MPEG);
        auto buffer = platform::PixelBuffer::create(code, kWidth, kHeight);
        for (int i = 0; i < buffer->planeCount(); ++i) {
            // The buffer and the frame may pad their rows differently, so each plane is copied row
            // by row with both strides and the number of bytes that hold pixels.
            av_image_copy_plane(buffer->data(i), int(buffer->bytesPerRow(i)), frame->data[i],
                                frame->linesize[i], av_image_get_linesize(format, kWidth, i),
                                buffer->planeHeight(i));
        }
        const AVFramePtr wrapped = newAVFrame();
        ASSERT_GE(avframe_set_pixel_buffer(wrapped.get(), std::move(buffer)), 0);
        // The wrapped frame is a new one and has no colour tags yet. Without them the YUV formats
        // could be read with another matrix or range than the frame they are compared with.
        wrapped->colorspace = frame->colorspace;
        wrapped->color_range = frame->color_range;
        EXPECT_EQ(draw(*wrapped).rgba, draw(*frame).rgba) << av_get_pix_fmt_name(format);
    }
}

TEST_F(MediaTextureTest, TurnsClockwiseThenMirrors) {
    const AVFramePtr pattern = makePattern();
    const platform::Image upright = draw(*pattern);
    // Alpha is left out, as the pattern is opaque throughout.
    const auto pixel = [](const platform::Image& image, int x, int y) {
        const uint8_t* rgba = &image.rgba[(size_t(image.width) * y + x) * 4];
        return std::array{rgba[0], rgba[1], rgba[2]};
    };
    for (int turn = 0; turn < 4; ++turn) {
        for (const bool mirrored : {false, true}) {
            const platform::Image turned = draw(*pattern, VideoOrientation(turn), mirrored);
            // Where the stored picture's pixel (10, 5) went.
            int x = 10, y = 5, width = kWidth, height = kHeight;
            // A clockwise quarter turn takes (x, y) to (height - 1 - y, x). So (10, 5) in 92 x 60
            // goes to (54, 10) in 60 x 92, and a second turn takes it to (81, 54) in 92 x 60.
            for (int i = 0; i < turn; ++i) {
                std::tie(x, y) = std::pair(height - 1 - y, x);
                std::swap(width, height);
            }
            // Mirroring comes after the turn and so uses the turned width: after one quarter turn,
            // x = 54 becomes 60 - 1 - 54 = 5.
            if (mirrored) x = width - 1 - x;
            ASSERT_EQ(turned.width, width);
            EXPECT_EQ(pixel(turned, x, y), pixel(upright, 10, 5))
                << turn << " quarter turns, mirrored " << mirrored;
        }
    }
}

TEST_F(MediaTextureTest, TheCpuConvertsAlike) {
    const AVFramePtr pattern = makePattern();
    const Coding codings[] = {
        {AV_PIX_FMT_YUV420P},
        {AV_PIX_FMT_YUV420P, AVCOL_SPC_SMPTE170M, AVCOL_RANGE_JPEG},
        {AV_PIX_FMT_NV12, AVCOL_SPC_BT2020_NCL},
    };
    CpuPictureConverter converter;
    for (const Coding& c : codings) {
        const AVFramePtr frame = convert(*pattern, c.format, c.space, c.range);
        const Oriel::UxAVFrameImage image(av_frame_clone(frame.get()));
        for (int turn = 0; turn < 4; ++turn) {
            const platform::Image drawn = draw(*frame, VideoOrientation(turn));
            const auto target =
                gpu()->createRenderTarget({uint32_t(drawn.width), uint32_t(drawn.height)});
            // The converter writes straight into the target's texture, so its result can be read
            // back in the same way as a drawn one.
            ASSERT_TRUE(converter.convert(image, VideoOrientation(turn), *target->colorTexture));
            // Drawing smooths the colour between neighbours that share it.
            EXPECT_LE(difference(read(target.get()), drawn.rgba.data(), drawn.width * 4), 8)
                << av_get_pix_fmt_name(c.format) << ", " << turn << " quarter turns";
        }
        const auto half = gpu()->createRenderTarget({kWidth / 2, kHeight / 2});
        ASSERT_TRUE(converter.convert(image, kOrientation0, *half->colorTexture));
        // Red rises by 2 from column to column, so the first pixel at half size lies close to the
        // first one at full size, whether columns are averaged or picked.
        EXPECT_NEAR(read(half.get()).rgba[0], draw(*frame).rgba[0], 4);

        // An enlarged one is as smooth as a texture that is drawn larger.
        const auto large = gpu()->createRenderTarget({kWidth * 3 / 2, kHeight * 3 / 2});
        const auto reference = gpu()->createRenderTarget(large->size);
        MediaTexture texture;
        ASSERT_TRUE(texture.update(image));
        texture.renderToTarget(&graphic, reference.get(), kOrientation0, false, false);
        ASSERT_TRUE(converter.convert(image, kOrientation0, *large->colorTexture));
        const platform::Image drawn = read(reference.get());
        EXPECT_LE(difference(read(large.get()), drawn.rgba.data(), drawn.width * 4), 16)
            << av_get_pix_fmt_name(c.format);
    }

    // What it doesn't know is left to the GPU.
    const auto target = gpu()->createRenderTarget({kWidth, kHeight});
    // An alpha plane and the YCgCo matrix are two things it declines. It reports false then, and
    // the caller has to draw the frame instead.
    for (const Coding& c : {Coding{AV_PIX_FMT_YUVA420P}, {AV_PIX_FMT_YUV420P, AVCOL_SPC_YCGCO}}) {
        const AVFramePtr frame = convert(*pattern, c.format, c.space, c.range);
        EXPECT_FALSE(converter.convert(Oriel::UxAVFrameImage(av_frame_clone(frame.get())),
                                       kOrientation0, *target->colorTexture));
    }
}

// How a film of high dynamic range stores light, in units of 100 cd/m2 (ITU-R BT.2100).
float signalOf(float light, int transfer) {
    // Here the scale ends at 10000 cd/m2: a light of 100 gives x = 1 and a signal of 19.6875 /
    // 19.6875 = 1.
    if (transfer == AVCOL_TRC_SMPTE2084) {
        const float x = std::pow(light / 100, 0.1593017578125f);
        return std::pow((0.8359375f + 18.8515625f * x) / (1 + 18.6875f * x), 78.84375f);
    }
    // Here a light of 10, or 1000 cd/m2, is full signal. The exponent 1 / 1.2 undoes the display's
    // gamma to get back to the light of the scene. The two branches meet at a scene light of 1 /
    // 12, where both give 0.5.
    const float scene = std::pow(light / 10, 1 / 1.2f);
    return scene <= 1.f / 12 ? std::sqrt(3 * scene)
                             : 0.17883277f * std::log(12 * scene - 0.28466892f) + 0.55991073f;
}

// One colour, given as ordinary video has it, in the wide colours of such a film.
AVFramePtr makeHighDynamicRange(const Eigen::Vector3f& colour, int transfer) {
    // Ordinary white is placed at 203 cd/m2, in the units of signalOf.
    constexpr float kPaperWhite = 2.03f;
    const Eigen::Vector3f light =
        kPaperWhite * colour.unaryExpr([](float x) { return std::pow(x, 2.4f); });
    // The change of primaries is a linear mix of light, so it has to come before the transfer
    // curve. Values below zero are cut off, because a fractional power of a negative number is not
    // a number.
    const Eigen::Vector3f signal =
        (gamut_color_matrix(AVCOL_PRI_BT709, AVCOL_PRI_BT2020) * light).unaryExpr([=](float x) {
            return signalOf(std::max(x, 0.f), transfer);
        });
    // The tested matrix is inverted here to get from RGB to YUV. An error in it would partly
    // cancel out, which is why the matrices are also checked against fixed numbers further down.
    const Eigen::Vector3f yuv = yuv_to_rgb_matrix(AVCOL_SPC_BT2020_NCL).inverse() * signal;

    AVFramePtr frame = newAVFrame();
    avframe_get_video_buffer(frame.get(), 16, 16, AV_PIX_FMT_YUV420P10LE);
    for (int plane = 0; plane < 3; ++plane) {
        // Ten-bit limited range: luma runs from 64 to 64 + 876 = 940, and chroma, from -0.5 to
        // 0.5, lies around 512 between 64 and 960.
        const float code = plane == 0 ? 64 + 876 * yuv[0] : 512 + 896 * yuv[plane];
        auto* samples = reinterpret_cast<uint16_t*>(frame->data[plane]);
        // The stride is in bytes and a sample takes two, so half of it is the samples in a row,
        // padding included. Luma has 16 rows, chroma 8.
        std::fill_n(samples, frame->linesize[plane] / 2 * (plane ? 8 : 16), std::lround(code));
    }
    frame->colorspace = AVCOL_SPC_BT2020_NCL;
    frame->color_primaries = AVCOL_PRI_BT2020;
    frame->color_trc = AVColorTransferCharacteristic(transfer);
    frame->color_range = AVCOL_RANGE_MPEG;
    return frame;
}

TEST_F(MediaTextureTest, ShowsHighDynamicRangeLikeOrdinaryFilms) {
    for (const int transfer : {AVCOL_TRC_ARIB_STD_B67, AVCOL_TRC_SMPTE2084}) {
        SCOPED_TRACE(transfer);
        // Paper, dark grey, and colours of things that don't shine.
        for (const Eigen::Vector3f& colour :
             {Eigen::Vector3f(0.75f, 0.75f, 0.75f), Eigen::Vector3f(0.2f, 0.2f, 0.2f),
              Eigen::Vector3f(0.7f, 0.2f, 0.15f), Eigen::Vector3f(0.1f, 0.4f, 0.7f)}) {
            const platform::Image shown = draw(*makeHighDynamicRange(colour, transfer));
            for (int c = 0; c < 3; ++c)
                EXPECT_NEAR(shown.rgba[c], colour[c] * 255, 3) << colour.transpose();
        }
        // What shines is brighter than white paper in full light, and still has its shades.
        const auto grey = [&](float level) {
            const Eigen::Vector3f colour = Eigen::Vector3f::Constant(level);
            return draw(*makeHighDynamicRange(colour, transfer)).rgba[0];
        };
        EXPECT_GT(grey(1), 220);
        // If bright light were simply cut off, these levels would all be 255 and the checks would
        // fail. The smaller step at the top allows for highlights being compressed more the
        // brighter they are.
        EXPECT_GT(grey(1.4f), grey(1) + 8);
        EXPECT_GT(grey(1.8f), grey(1.4f) + 3);
    }
}

TEST(ColourSpaceMatrixGen, MatchesPublishedValues) {
    // Compares the largest deviation of any element, so that one wrong entry can't hide among good
    // ones.
    const auto expectNear = [](const Eigen::Matrix3f& actual, const Eigen::Matrix3f& expected) {
        EXPECT_LT((actual - expected).cwiseAbs().maxCoeff(), 1e-3f) << actual;
    };
    Eigen::Matrix3f bt601, bt709, bt2020, gamut;
    // Rows are red, green and blue, columns are Y, U and V. The first column is all ones because a
    // colour without chroma is grey.
    bt601 << 1, 0, 1.402f, 1, -0.344136f, -0.714136f, 1, 1.772f, 0;
    bt709 << 1, 0, 1.5748f, 1, -0.187324f, -0.468124f, 1, 1.8556f, 0;
    bt2020 << 1, 0, 1.4746f, 1, -0.164553f, -0.571353f, 1, 1.8814f, 0;
    expectNear(yuv_to_rgb_matrix(AVCOL_SPC_SMPTE170M), bt601);
    expectNear(yuv_to_rgb_matrix(AVCOL_SPC_BT709), bt709);
    expectNear(yuv_to_rgb_matrix(AVCOL_SPC_BT2020_NCL), bt2020);
    // Spaces that are unspecified, or that have no matrix of their own here, are treated as
    // BT.601.
    for (const auto space :
         {AVCOL_SPC_UNSPECIFIED, AVCOL_SPC_CHROMA_DERIVED_NCL, AVCOL_SPC_ICTCP}) {
        expectNear(yuv_to_rgb_matrix(space), bt601);
    }
    gamut << 1.6605f, -0.5876f, -0.0728f, -0.1246f, 1.1329f, -0.0083f, -0.0182f, -0.1006f, 1.1187f;
    expectNear(gamut_color_matrix(AVCOL_PRI_BT2020, AVCOL_PRI_BT709), gamut);
    // Primaries that aren't specified are taken as BT.709, so nothing is converted.
    expectNear(gamut_color_matrix(AVCOL_PRI_UNSPECIFIED, AVCOL_PRI_BT709),
               Eigen::Matrix3f::Identity());
    // White stays white, whatever the reference white of the film was.
    const Eigen::Vector3f white(1, 1, 1);
    // Multiplying by (1, 1, 1) adds up each row, and each sum must be 1. In the matrix above the
    // first row gives 1.6605 - 0.5876 - 0.0728 = 1.0001. BT.470 M has another white point than
    // BT.709, so this holds only if the white is adapted.
    EXPECT_TRUE(
        (gamut_color_matrix(AVCOL_PRI_BT470M, AVCOL_PRI_BT709) * white).isApprox(white, 1e-3f));
}

}  // namespace
}  // namespace duzevuzuve
