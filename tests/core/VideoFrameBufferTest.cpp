/*
 * Wraps raw memory and platform pixel buffers in AVFrames and checks that turning a picture
 * upright changes its pixels, size and format but keeps its time.
 */
#include "kestrom/core/VideoFrameBuffer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <utility>

#include "kestrom/core/PixelBufferFrame.h"

using duzevuzuve::VideoFrameBuffer;

namespace {

// 32 x 16, black, with a white corner at the top left.
VideoFrameBuffer rgbaPicture() {
    VideoFrameBuffer buffer;
    std::fill_n(buffer.resize(32 * 16 * 4, false), 32 * 16 * 4, uint8_t{0});
    for (int y = 0; y < 8; ++y) std::fill_n(buffer.data() + y * 32 * 4, 8 * 4, uint8_t{255});
    // The frame points into the buffer's own memory, so resize has to come first.
    buffer.encapRgbaToAVFrame(AV_PIX_FMT_RGBA, 32, 16, 0, 32 * 4);
    buffer.frame()->pts = 7;
    return buffer;
}

int lumaAt(const AVFrame& frame, int x, int y) {
    return frame.data[0][y * frame.linesize[0] + x];
}

TEST(VideoFrameBuffer, TurnsAPictureThatLiesOnItsSideUpright) {
    VideoFrameBuffer first = rgbaPicture();
    first.rotation = kOrientation90;
    // The frame, its time and the rotation have to survive the move.
    VideoFrameBuffer picture = std::move(first);
    ASSERT_TRUE(picture.rotateToZero());

    const AVFrame& frame = *picture.frame();
    EXPECT_EQ(frame.format, AV_PIX_FMT_YUV420P);
    EXPECT_EQ(frame.width, 16);
    EXPECT_EQ(frame.height, 32);
    EXPECT_EQ(frame.pts, 7);
    EXPECT_EQ(picture.rotation, kOrientation0);
    // The pixel at x, y lands at y, 31 - x, so the white at 2, 2 goes to 2, 29. The bounds leave
    // room for limited-range luma, which runs from 16 to 235.
    EXPECT_GT(lumaAt(frame, 2, 29), 200);  // a quarter turn to the left
    EXPECT_LT(lumaAt(frame, 2, 2), 30);
    EXPECT_LT(lumaAt(frame, 13, 29), 30);
}

TEST(VideoFrameBuffer, DescribesPlanesAndPlatformPictures) {
    VideoFrameBuffer picture;
    picture.resize(16 * 16 * 3 / 2, false);
    // U starts after 16 * 16 = 256 bytes and V another 8 * 8 = 64 later, at 320.
    picture.encapYuvToAVFrame(16, 16, 0, 256, 320, 16, 8, 8);
    EXPECT_EQ(picture.frame()->data[2], picture.data() + 320);
    EXPECT_TRUE(picture.rotateToZero());  // nothing to do
    EXPECT_EQ(picture.frame()->data[0], picture.data());

    const auto pixels = platform::PixelBuffer::create(platform::PixelFormat::bgra, 16, 16);
    picture.encapPixelBufferToAVFrame(pixels, 16, 16);
    EXPECT_EQ(avframe_get_pixel_buffer(picture.frame()), pixels);
}

}  // namespace
