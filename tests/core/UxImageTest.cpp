/*
 * Builds images on AVFrames and checks what they say about planes, colours, times and alpha.
 * Software frames answer with plane data and sizes, hardware frames with their pixel buffer and no
 * planes. The tests change the frame before or after the image takes it over, so they also fix
 * which changes an image still has to notice.
 */
#include "kestrom/core/UxImage.h"

#include <gtest/gtest.h>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PixelBufferFrame.h"

using Oriel::UxAVFrameImage;

// The frame isn't freed here, as the image takes it over.
static UxAVFrameImage imageOf(AVPixelFormat format, int width, int height) {
    AVFrame* frame = av_frame_alloc();
    avframe_get_video_buffer(frame, width, height, format);
    return UxAVFrameImage(frame);
}

TEST(UxImage, KnowsItsPlanes) {
    struct Case {
        AVPixelFormat format;
        int width, height, plane;
        int planes, planeWidth, planeHeight, bpp, components;
        int64_t bytes;
    };
    // Odd sizes round chroma up: 1919 x 1079 gives 960 x 540. Bytes are counted without the
    // padding of rows. A chroma pair of P010 takes 4 bytes, as each sample is stored in 16 bits.
    for (const Case& c : {
             Case{AV_PIX_FMT_YUV420P, 1919, 1079, 1, 3, 960, 540, 1, 1,
                  1919 * 1079 + 2 * 960 * 540},
             Case{AV_PIX_FMT_YUVA420P, 64, 48, 3, 4, 64, 48, 1, 1, 64 * 48 * 5 / 2},
             Case{AV_PIX_FMT_NV12, 64, 48, 1, 2, 32, 24, 2, 2, 64 * 48 * 3 / 2},
             Case{AV_PIX_FMT_P010LE, 64, 48, 1, 2, 32, 24, 4, 2, 64 * 48 * 3},
             Case{AV_PIX_FMT_RGBA, 64, 48, 0, 1, 64, 48, 4, 4, 64 * 48 * 4},
         }) {
        SCOPED_TRACE(av_get_pix_fmt_name(c.format));
        const UxAVFrameImage image = imageOf(c.format, c.width, c.height);
        EXPECT_EQ(image.getPlaneCount(), c.planes);
        EXPECT_EQ(image.getPlaneWidth(c.plane), c.planeWidth);
        EXPECT_EQ(image.getPlaneHeight(c.plane), c.planeHeight);
        EXPECT_EQ(image.getPlaneBpp(c.plane), c.bpp);
        EXPECT_EQ(image.getPlaneCompCount(c.plane), c.components);
        EXPECT_EQ(image.getByteCount(), c.bytes);
    }
}

TEST(UxImage, BecomesPlanarWithItsTimesAndColours) {
    UxAVFrameImage image = imageOf(AV_PIX_FMT_NV12, 4, 2);
    AVFrame* frame = image.getAVFrame().get();
    std::fill_n(frame->data[0], 2 * frame->linesize[0], uint8_t(1));
    // The pairs are 10 11 and 12 13, so the second U is 12 and the first V is 11.
    for (int i = 0; i < 4; i++) frame->data[1][i] = uint8_t(10 + i);
    frame->pts = 40;
    frame->color_trc = AVCOL_TRC_ARIB_STD_B67;
    avframe_set_raw_pts(frame, 20);
    image.nv12ToYuv420p();
    EXPECT_EQ(image.pixelFormat, AV_PIX_FMT_YUV420P);
    EXPECT_EQ(image.getPlaneData(1)[1], 12);
    EXPECT_EQ(image.getPlaneData(2)[0], 11);
    EXPECT_EQ(image.pts, 40);
    EXPECT_EQ(image.rawPts, 20);
    EXPECT_EQ(image.colorTransfer, AVCOL_TRC_ARIB_STD_B67);
}

TEST(UxImage, TurnsBottomUpPicturesUpright) {
    AVFrame* frame = av_frame_alloc();
    ASSERT_GE(avframe_get_video_buffer(frame, 4, 3, AV_PIX_FMT_RGBA), 0);
    for (int row = 0; row < 3; row++) frame->data[0][row * frame->linesize[0]] = uint8_t(row);
    // The first row is now the last one in memory. The pointer has to move before the stride
    // changes sign, or it would end up in front of the buffer.
    frame->data[0] += 2 * frame->linesize[0];
    frame->linesize[0] *= -1;
    const UxAVFrameImage image(frame);
    ASSERT_GT(image.getPlaneStrideByte(0), 0);
    for (int row = 0; row < 3; row++)
        EXPECT_EQ(image.getPlaneData(0)[row * image.getPlaneStrideByte(0)], 2 - row);
}

TEST(UxImage, HardwarePicturesHaveNoPlanesButTheirBuffer) {
    const auto buffer = platform::PixelBuffer::create(platform::PixelFormat::nv12Full, 64, 48);
    AVFrame* frame = av_frame_alloc();
    ASSERT_EQ(avframe_set_pixel_buffer(frame, buffer), 0);
    const UxAVFrameImage image(frame);
    // One reference is held here and one by the frame; the image adds none of its own.
    EXPECT_EQ(buffer.use_count(), 2);
    EXPECT_FALSE(image.getPlaneData(0));
    EXPECT_TRUE(image.getPlaneData(3, true));
    EXPECT_EQ(image.getPixelBuffer(), buffer);
    EXPECT_EQ(image.getPlaneCount(), 0);
    EXPECT_EQ(image.getByteCount(), 0);
}

TEST(UxImage, OnlyRgbWithTheMarkIsPremultiplied) {
    for (const auto format : {AV_PIX_FMT_RGBA, AV_PIX_FMT_YUVA420P}) {
        const UxAVFrameImage image = imageOf(format, 8, 8);
        EXPECT_FALSE(image.isPremultiplied());
        // The mark is set after construction, so the image has to look it up when asked. The YUV
        // picture has alpha too, but there the mark is ignored.
        av_dict_set(&image.getAVFrame()->metadata, "premultiplied", "1", 0);
        EXPECT_EQ(image.isPremultiplied(), format == AV_PIX_FMT_RGBA);
    }
}
