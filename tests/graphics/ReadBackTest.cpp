#include "kestrom/core/PixelBufferFrame.h"
#include "kestrom/graphics/StandardPainter.h"
#include "kestrom/graphics/Yuv420PMediaConverter.h"
#include "tests/graphics/OffScreen.h"

using namespace duzevuzuve;

namespace {

// The top half white, the bottom half black but for a red corner on the right.
std::array<uint8_t, 4> flag(int x, int y) {
    if (y >= 16) return {255, 255, 255, 255};
    if (x >= 48 && y < 8) return {255, 0, 0, 255};
    return {0, 0, 0, 255};
}

}  // namespace

class ReadBackTest : public OffScreen {
protected:
    std::shared_ptr<KGLRenderTarget> targetOf(KGL::Extent2D size) {
        auto target = gpu()->createRenderTarget(size);
        auto picture = texture({64, 32}, flag);
        graphic.getStandardPainter()->draw(graphic.getStandardVertexBuffer(), picture.get(),
                                           target.get(), nullptr, 0);
        return target;
    }
};

TEST_F(ReadBackTest, FramesComeUprightInEveryLayout) {
    // The last source must be scaled first.
    for (const KGL::Extent2D size : {KGL::Extent2D{64, 32}, KGL::Extent2D{128, 64}}) {
        auto source = targetOf(size);
        Yuv420PMediaConverter* converter = graphic.getyuv420Converter(64, 32);

        struct Sample {
            int x, y;
            int yuv[3];
            uint8_t rgb[3];
        };
        const Sample samples[] = {{5, 5, {235, 128, 128}, {255, 255, 255}},
                                  {5, 28, {16, 128, 128}, {0, 0, 0}},
                                  {60, 28, {82, 90, 240}, {255, 0, 0}}};

        AVFramePtr yuv = converter->getYuvFrame(source.get());
        AVFramePtr rgba = converter->getRGBAFrame(source.get());
        AVFramePtr wrapped = converter->getPixelBufferYuvFrame(source.get());
        auto nv12 = avframe_get_pixel_buffer(wrapped.get());
        auto bgra = converter->getRGBAPixelBuffer(source.get());
        ASSERT_TRUE(yuv && rgba && nv12 && bgra);
        ASSERT_EQ(yuv->width, 64);
        ASSERT_EQ(nv12->height(), 32);

        for (const auto& [x, y, expected, rgb] : samples) {
            const int cx = x / 2, cy = y / 2;
            EXPECT_NEAR(yuv->data[0][y * yuv->linesize[0] + x], expected[0], 1);
            EXPECT_NEAR(yuv->data[1][cy * yuv->linesize[1] + cx], expected[1], 1);
            EXPECT_NEAR(yuv->data[2][cy * yuv->linesize[2] + cx], expected[2], 1);
            const uint8_t* chroma = nv12->data(1) + cy * nv12->bytesPerRow(1) + 2 * cx;
            EXPECT_NEAR(nv12->data(0)[y * nv12->bytesPerRow(0) + x], expected[0], 1);
            EXPECT_NEAR(chroma[0], expected[1], 1);
            EXPECT_NEAR(chroma[1], expected[2], 1);
            for (int c = 0; c < 3; ++c) {
                EXPECT_EQ(rgba->data[0][y * rgba->linesize[0] + x * 4 + c], rgb[c]);
                EXPECT_EQ(bgra->data(0)[y * bgra->bytesPerRow(0) + x * 4 + 2 - c], rgb[c]);
            }
        }
    }
}

TEST_F(ReadBackTest, AnotherSizeGetsAnotherConverter) {
    auto source = targetOf({64, 32});
    EXPECT_EQ(graphic.getyuv420Converter(64, 32)->getYuvFrame(source.get())->width, 64);
    EXPECT_EQ(graphic.getyuv420Converter(128, 64)->getYuvFrame(source.get())->width, 128);
}
