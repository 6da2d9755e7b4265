/*
 * Checks the layout of pixel buffers with odd sizes, and that a pool hands a released buffer out
 * again. A buffer may outlive its pool.
 */
#include "platform/PixelBuffer.h"

#include <gtest/gtest.h>

#include <cstring>

#include "platform/PixelBufferPool.h"

using namespace platform;

TEST(PixelBuffer, PlanesHoldEveryRowOfOddSizes) {
    // Chroma has half the width and height, rounded up: 37 by 19 gives 19 by 10. Two samples for
    // each position make 38 bytes a row, or 76 with the two-byte samples of p010.
    const struct {
        PixelFormat format;
        int planes;
        size_t chromaRowBytes;
    } cases[] = {{PixelFormat::nv12Video, 2, 38},
                 {PixelFormat::nv12Full, 2, 38},
                 {PixelFormat::p010Video, 2, 76},
                 {PixelFormat::bgra, 1, 0}};
    for (const auto& c : cases) {
        auto buffer = PixelBuffer::create(c.format, 37, 19, 16);
        ASSERT_TRUE(buffer);
        ASSERT_EQ(buffer->planeCount(), c.planes);
        if (c.planes == 2) {
            EXPECT_EQ(buffer->planeHeight(1), 10);
            EXPECT_GE(buffer->bytesPerRow(1), c.chromaRowBytes);
            // The chroma plane must not begin before all 19 rows of the first plane have ended.
            EXPECT_GE(buffer->data(1), buffer->data(0) + buffer->bytesPerRow(0) * 19);
        }
        for (int p = 0; p < c.planes; ++p) {
            EXPECT_EQ(buffer->bytesPerRow(p) % 16, 0u);
            // Writes whole rows, padding included, so that memory too small for a plane would be
            // overrun here.
            std::memset(buffer->data(p), 1, buffer->bytesPerRow(p) * buffer->planeHeight(p));
        }
    }
    EXPECT_FALSE(PixelBuffer::create(PixelFormat::bgra, 0, 10));
}

TEST(PixelBufferPool, ReturnsReleasedBuffersAndOutlivesItself) {
    auto pool = std::make_unique<PixelBufferPool>(PixelFormat::nv12Video, 64, 64);
    auto first = pool->createPixelBuffer();
    auto second = pool->createPixelBuffer();
    ASSERT_TRUE(first && second);
    EXPECT_NE(first, second);

    // Kept only to compare addresses; it doesn't hold the buffer.
    PixelBuffer* released = first.get();
    first.reset();
    first = pool->createPixelBuffer();
    EXPECT_EQ(first.get(), released);

    pool.reset();
    std::memset(second->data(0), 7, 64);
    // Releasing has to work although the pool that would take the buffer back is gone.
    second.reset();
}
