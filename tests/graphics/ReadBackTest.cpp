/*
 * Draws known pictures into render targets and reads them back as planar YUV, NV12, RGBA and BGRA
 * frames. The tests check single pixels, compare conversion on the GPU with that on the CPU, and
 * make sure a read sees the latest drawing. A frame is fetched at once with the get calls, or
 * begun first and fetched later by calling the returned function. The last test also sends frames
 * through an encoder and a decoder and compares what comes out with the source.
 */
#include "kestrom/core/PixelBufferFrame.h"
#include "kestrom/graphics/MediaTexture.h"
#include "kestrom/graphics/StandardPainter.h"
#include "kestrom/graphics/Yuv420PMediaConverter.h"
#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "kestrom/media/encode/LibX2645Encoder.h"
#include "tests/graphics/OffScreen.h"
#include "tests/support/LavfiSource.h"

using namespace duzevuzuve;

namespace {

// The top half white, the bottom half black but for a red corner on the right.
std::array<uint8_t, 4> flag(int x, int y) {
    // Row 0 of the texture is the bottom of the picture, while row 0 of a frame is its top. Frame
    // pixel (60, 28) is therefore texture row 31 - 28 = 3, inside the red corner.
    if (y >= 16) return {255, 255, 255, 255};
    if (x >= 48 && y < 8) return {255, 0, 0, 255};
    return {0, 0, 0, 255};
}

// Structural similarity of two planar frames: the mean over all blocks of 8 x 8.
double similarity(const AVFrame& a, const AVFrame& b) {
    double sum = 0;
    int blocks = 0;
    for (int plane = 0; plane < 3; ++plane) {
        // The chroma planes have half the size, so the frames must be 8-bit 4:2:0. At 320 x 240
        // there are 1200 luma and twice 300 chroma blocks. Borders narrower than a block are left
        // out.
        const int width = plane ? a.width / 2 : a.width, height = plane ? a.height / 2 : a.height;
        for (int top = 0; top + 8 <= height; top += 8) {
            for (int left = 0; left + 8 <= width; left += 8, ++blocks) {
                double sa = 0, sb = 0, saa = 0, sbb = 0, sab = 0;
                for (int i = 0; i < 64; ++i) {
                    const int y = top + i / 8, x = left + i % 8;
                    const double pa = a.data[plane][y * a.linesize[plane] + x];
                    const double pb = b.data[plane][y * b.linesize[plane] + x];
                    // These sums become the means and the mean products. Subtracting the product
                    // of the means then gives the variances and the covariance.
                    sa += pa / 64, sb += pb / 64;
                    saa += pa * pa / 64, sbb += pb * pb / 64, sab += pa * pb / 64;
                }
                // Equal blocks give 1. The constants keep flat or black blocks from dividing by
                // zero.
                sum += (2 * sa * sb + 6.5) * (2 * (sab - sa * sb) + 58.5) /
                       ((sa * sa + sb * sb + 6.5) * (saa - sa * sa + sbb - sb * sb + 58.5));
            }
        }
    }
    return sum / blocks;
}

// Decodes what an encoder gives, and keeps the last frame.
class Loop : public AVEncodedDataReceiver, public AVDecodedDataReceiver {
public:
    // The encoder must be open already, as the decoder is set up from its stream parameters.
    explicit Loop(const AVStreamEncoder& encoder) {
        EXPECT_TRUE(decoder_.open(encoder.getStreamParameters()));
    }
    // The decoder hands its frames back to this same object, so one packet may lead to no frame or
    // to several.
    void onEncodedDataRecvCB(AVPacket* packet) override { decoder_.decodePushRecv(packet, this); }
    // The clone holds its own reference to the data, which stays valid after the callback.
    void onDecodedDataRecvCB(AVFrame* frame) override { last.reset(av_frame_clone(frame)); }
    // Gives out the frames the decoder still holds; call it after the encoder's own end, or its
    // last packets come too late.
    void finish() { decoder_.decodeEOF(this); }

    AVFramePtr last;

private:
    FFmpegAVStreamDecoder decoder_;
};

}  // namespace

class ReadBackTest : public OffScreen {
protected:
    // The 64 x 32 picture is stretched over the whole target, so the same places can be checked at
    // double size.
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
        // Limited range YUV: white has luma 235, black 16, and neutral chroma is 128. Red gives
        // 82, 90, 240.
        const Sample samples[] = {{5, 5, {235, 128, 128}, {255, 255, 255}},
                                  {5, 28, {16, 128, 128}, {0, 0, 0}},
                                  {60, 28, {82, 90, 240}, {255, 0, 0}}};

        // All four results are kept while the pixels are compared, so a later read must not
        // overwrite an earlier one.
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
            // NV12 keeps both chroma values side by side in one plane, hence two bytes for each
            // chroma column.
            const uint8_t* chroma = nv12->data(1) + cy * nv12->bytesPerRow(1) + 2 * cx;
            EXPECT_NEAR(nv12->data(0)[y * nv12->bytesPerRow(0) + x], expected[0], 1);
            EXPECT_NEAR(chroma[0], expected[1], 1);
            EXPECT_NEAR(chroma[1], expected[2], 1);
            for (int c = 0; c < 3; ++c) {
                EXPECT_EQ(rgba->data[0][y * rgba->linesize[0] + x * 4 + c], rgb[c]);
                // BGRA stores red last of the three: c = 0 is read at byte 2.
                EXPECT_EQ(bgra->data(0)[y * bgra->bytesPerRow(0) + x * 4 + 2 - c], rgb[c]);
            }
        }
    }
}

// The GPU's own conversion and pixel buffers give the same frames, two on their way at a time.
TEST_F(ReadBackTest, ConvertsOnTheGpuAsOnTheCpu) {
    const auto noise = [](int seed) {
        return [seed](int x, int y) -> std::array<uint8_t, 4> {
            // Each block of 2 x 2 pixels has one colour, so averaging chroma cannot blur the
            // comparison. The seed makes every frame different, which exposes frames delivered in
            // the wrong order.
            const int i = x / 2 + 97 * (y / 2) + seed;
            return {uint8_t(i * 37), uint8_t(i * 59), uint8_t(i * 83), 255};
        };
    };
    // Of a planar frame, or of one in NV12.
    const auto sample = [](const AVFrame& frame, int plane, int x, int y) {
        const auto nv12 = avframe_get_pixel_buffer(&frame);
        if (!nv12) return frame.data[plane][y * frame.linesize[plane] + x];
        if (plane == 0) return nv12->data(0)[y * nv12->bytesPerRow(0) + x];
        // Plane 1 is the even byte and plane 2 the odd one: column 3 of plane 2 is byte 2 * 3 + 2
        // - 1 = 7.
        return nv12->data(1)[y * nv12->bytesPerRow(1) + 2 * x + plane - 1];
    };
    const KGL::Extent2D size{64, 40};  // the CPU reads it in two parts
    Yuv420PMediaConverter cpu(graphic, size, false), gpu(graphic, size, true);
    Yuv420PMediaConverter cpuBuffers(graphic, size, false), gpuBuffers(graphic, size, true);
    std::function<AVFramePtr()> previous[4];
    for (int i = 0; i <= 5; ++i) {
        // The local converter named gpu hides the fixture's method, hence this->.
        const auto target = this->gpu()->createRenderTarget(size);
        const auto picture = texture(size, noise(i));
        picture->opaque = true;
        graphic.drawUnchanged(picture.get(), target.get());
        std::function<AVFramePtr()> next[4] = {cpu.beginYuvFrame(target.get()),
                                               gpu.beginYuvFrame(target.get()),
                                               cpuBuffers.beginPixelBufferYuvFrame(target.get()),
                                               gpuBuffers.beginPixelBufferYuvFrame(target.get())};
        // After the swap, next holds the reads begun one round earlier, and previous the new ones.
        // Each is thus fetched only after its successor has begun.
        std::swap(previous, next);
        // In the first round next holds empty functions, and calling one would throw.
        if (i == 0) continue;
        const AVFramePtr expected = next[0]();
        // Way 0, planar frames converted on the CPU, is the measure for the other three.
        for (const int way : {1, 2, 3}) {
            const AVFramePtr frame = next[way]();
            ASSERT_TRUE(expected && frame);
            EXPECT_EQ(frame->format, way == 1 ? AV_PIX_FMT_YUV420P : AV_PIX_FMT_VIDEOTOOLBOX);
            int worst = 0;
            for (int plane = 0; plane < 3; ++plane) {
                for (int y = 0; y < (plane ? 20 : 40); ++y) {
                    for (int x = 0; x < (plane ? 32 : 64); ++x)
                        worst = std::max(worst, std::abs(sample(*frame, plane, x, y) -
                                                         sample(*expected, plane, x, y)));
                }
            }
            // The ways may round differently, so a difference of two steps passes.
            EXPECT_LE(worst, 2) << "way " << way;
        }
    }
}

// Also where an effect has just read what was in the frame's target before.
TEST_F(ReadBackTest, FramesAreCompleteWhenTheyAreRead) {
    const KGL::Extent2D size{1280, 720};
    Yuv420PMediaConverter converter(graphic, size, false);
    const auto target = gpu()->createRenderTarget(size);
    const auto other = gpu()->createRenderTarget({1000, 1000});
    for (int i = 0; i < 20; ++i) {
        // Black is drawn and read by another draw before white replaces it. A read that came too
        // early would find luma 16 instead of 235.
        gpu()->clearRenderTargetColor(target.get(), {0, 0, 0, 1}, true);
        graphic.drawUnchanged(target->colorTexture.get(), other.get());
        gpu()->clearRenderTargetColor(target.get(), {1, 1, 1, 1});
        const auto frame = converter.beginYuvFrame(target.get());
        // More work is queued between beginning and fetching; it must not disturb the frame. The
        // loop repeats all this because a wrong order may show only now and then.
        gpu()->clearRenderTargetColor(other.get(), {0, 0, 0, 1});
        ASSERT_EQ(frame()->data[0][0], 235) << i;
    }
}

TEST_F(ReadBackTest, AnotherSizeGetsAnotherConverter) {
    auto source = targetOf({64, 32});
    EXPECT_EQ(graphic.getyuv420Converter(64, 32)->getYuvFrame(source.get())->width, 64);
    // The source stays 64 x 32: the frame's size comes from the converter, not from the target.
    EXPECT_EQ(graphic.getyuv420Converter(128, 64)->getYuvFrame(source.get())->width, 128);
}

TEST_F(ReadBackTest, AnEncodedFrameLooksLikeItsSource) {
    const KGL::Extent2D size{320, 240};
    auto target = gpu()->createRenderTarget(size);
    Yuv420PMediaConverter* converter = graphic.getyuv420Converter(size.width, size.height);
    MediaTexture picture;

    LibX2645Encoder encoder;
    VideoEncSetting setting;
    setting.width = size.width;
    setting.height = size.height;
    setting.framerate = 30;
    setting.rcmode = kRateConstantQuality;
    ASSERT_TRUE(encoder.open(AV_CODEC_ID_H264, setting));
    Loop loop(encoder);

    // 0.2 seconds at 30 frames a second are six frames.
    LavfiSource source("testsrc2=s=320x240:r=30:d=0.2,format=yuv420p", true);
    AVFramePtr last;
    while (AVFramePtr frame = source.next()) {
        // The picture gets a clone, so the frame itself remains for the comparison at the end.
        ASSERT_TRUE(picture.update(Oriel::UxAVFrameImage(av_frame_clone(frame.get()))));
        picture.renderToTarget(&graphic, target.get(), kOrientation0, false, false);
        AVFramePtr rendered = converter->getYuvFrame(target.get());
        // The rendered frame is a new one and needs its source's time for the encoder.
        rendered->pts = frame->pts;
        ASSERT_GE(encoder.encodePushRecv(rendered.get(), &loop), 0);
        last = std::move(frame);
    }
    // The encoder is emptied first, since its last packets still go to the decoder; only then can
    // the decoder be emptied.
    encoder.encodeEOF(&loop);
    loop.finish();
    ASSERT_TRUE(loop.last);
    // Covers the whole way: to RGB and back, then encoding and decoding.
    EXPECT_GT(similarity(*last, *loop.last), 0.98);
}
