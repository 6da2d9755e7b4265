#include "kestrom/graphics/MediaTexture.h"

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PixelBufferFrame.h"
#include "kestrom/graphics/ImageIO.h"
#include "tests/graphics/OffScreen.h"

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
            const bool bar = x >= 64 && x < 80;
            row[0] = uint8_t(bar ? 230 : 20 + 2 * x);
            row[1] = uint8_t(20 + 3 * y);
            row[2] = uint8_t(bar ? 20 : 210 - x - y);
            row[3] = 255;
        }
    }
    return frame;
}

struct Coding {
    AVPixelFormat format;
    AVColorSpace space = AVCOL_SPC_BT709;
    AVColorRange range = AVCOL_RANGE_MPEG;
};

AVFramePtr convert(const AVFrame& from, AVPixelFormat format, AVColorSpace space,
                   AVColorRange range) {
    AVFramePtr to = newAVFrame();
    avframe_get_video_buffer(to.get(), from.width, from.height, format);
    SwsContext* scaler = sws_getContext(
        from.width, from.height, AVPixelFormat(from.format), from.width, from.height, format,
        SWS_BILINEAR | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT | SWS_FULL_CHR_H_INP, nullptr, nullptr,
        nullptr);
    const int* table = sws_getCoefficients(space);
    const int full = range == AVCOL_RANGE_JPEG;
    sws_setColorspaceDetails(scaler, table, full, table, full, 0, 1 << 16, 1 << 16);
    sws_scale(scaler, from.data, from.linesize, 0, from.height, to->data, to->linesize);
    sws_freeContext(scaler);
    to->colorspace = space;
    to->color_range = range;
    return to;
}

class MediaTextureTest : public OffScreen {
protected:
    platform::Image draw(const AVFrame& frame) {
        MediaTexture texture;
        const Oriel::UxAVFrameImage image(av_frame_clone(&frame));
        EXPECT_TRUE(texture.update(image));
        const auto target = gpu()->createRenderTarget({uint32_t(frame.width), uint32_t(frame.height)});
        texture.renderToTarget(&graphic, target.get(), kOrientation0, false, false);
        return read(target.get());
    }

    platform::Image read(KGLRenderTarget* target) {
        std::optional<platform::Image> image;
        gpu()->drawInto(target, [&](auto&) {
            image = captureFrameToUIImage(0, 0, int(target->size.width), int(target->size.height));
        });
        return *image;
    }

    // The difference that 98 of 100 values keep to.
    static int difference(const platform::Image& drawn, const AVFrame& reference) {
        std::vector<int> differences;
        for (int y = 0; y < drawn.height; ++y) {
            for (int x = 0; x < drawn.width * 4; ++x) {
                differences.push_back(std::abs(drawn.rgba[size_t(drawn.width) * 4 * y + x] -
                                               reference.data[0][reference.linesize[0] * y + x]));
            }
        }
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
        const AVFramePtr reference = convert(*frame, AV_PIX_FMT_RGBA, c.space, c.range);
        EXPECT_LE(difference(draw(*frame), *reference), 3)
            << av_get_pix_fmt_name(c.format) << " space " << c.space << " range " << c.range;
    }
}

}  // namespace
}  // namespace duzevuzuve
