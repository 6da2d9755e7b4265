/*
 * Turns a YUV thumbnail into RGB: libyuv applies the matrix that fits the frame's colour space and
 * range, then toneMap() reworks the RGBA pixels in place if the transfer curve is one of the two
 * for high dynamic range. Another format than RGBA is made from that result at the end.
 */
#include "kestrom/jobs/thumbnails/ThumbColors.h"

#include <libyuv.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {
namespace {

// libyuv's matrices give BGRA; those with U and V swapped give RGBA.
const libyuv::YuvConstants& constantsOf(const AVFrame& thumb) {
    // YUVJ420P means full range by its format alone, even when color_range isn't set.
    const bool full = thumb.color_range == AVCOL_RANGE_JPEG || thumb.format == AV_PIX_FMT_YUVJ420P;
    switch (thumb.colorspace) {
        case AVCOL_SPC_BT709:
            return full ? libyuv::kYvuF709Constants : libyuv::kYvuH709Constants;
        case AVCOL_SPC_BT2020_NCL:
        case AVCOL_SPC_BT2020_CL:
            return full ? libyuv::kYvuV2020Constants : libyuv::kYvu2020Constants;
        default:
            // Frames that name no colour space end up here too and are taken as BT.601.
            return full ? libyuv::kYvuJPEGConstants : libyuv::kYvuI601Constants;
    }
}

// The light of a sample from 0 to 1, in units of 203 cd/m2, which is white on a screen.
float lightOfHybridLogGamma(float x) {
    const float scene =
        x <= 0.5f ? x * x / 3 : (std::exp((x - 0.55991073f) / 0.17883277f) + 0.28466892f) / 12;
    // The scene's light becomes that of a display with a peak of 1000 cd/m2. A sample of 0.75
    // gives 0.265 of the scene's light, then about 203 cd/m2, so close to 1.
    return 1000 * std::pow(scene, 1.2f) / 203;
}

float lightOfPerceptualQuantizer(float x) {
    const float root = std::pow(x, 1 / 78.84375f);
    // Near black the difference is negative, and a power of it would not be a number; hence the 0.
    // A sample of 1 gives a ratio of 1, so 10000 / 203, about 49.
    const float ratio = std::max(root - 0.8359375f, 0.f) / (18.8515625f - 18.6875f * root);
    return 10000 * std::pow(ratio, 1 / 0.1593017578125f) / 203;
}

// From high dynamic range to what a screen shows. Up to half of white all light stays as it is;
// what is brighter shares the rest, as in the preview.
void toneMap(AVFrame& rgba, float (*lightOf)(float)) {
    constexpr float kFromBt2020[3][3] = {{1.6605f, -0.5876f, -0.0728f},
                                         {-0.1246f, 1.1329f, -0.0083f},
                                         {-0.0182f, -0.1006f, 1.1187f}};
    constexpr float kRange = 2 * 1000 / 203.f - 1;  // of the light above half of white
    // Samples have eight bits, so 256 entries hold every value and the costly powers aren't
    // repeated for each pixel.
    std::array<float, 256> light{};
    for (size_t code = 0; code < light.size(); ++code) light[code] = lightOf(float(code) / 255);
    const auto convert = [&](uint8_t* pixel) {
        float shown[3];
        for (int i = 0; i < 3; ++i) {
            const float* part = kFromBt2020[i];
            // The matrix holds only for linear light. Colours outside the screen's range come out
            // negative and are cut to 0.
            shown[i] = std::max(
                part[0] * light[pixel[0]] + part[1] * light[pixel[1]] + part[2] * light[pixel[2]],
                0.f);
        }
        // The lower bound keeps black from dividing by zero below.
        const float brightest = std::max({shown[0], shown[1], shown[2], 1e-6f});
        const float over = std::max(2 * brightest - 1, 0.f);
        // White, 1, has `over` = 1 and is kept as about 0.75; 1000 cd/m2, about 4.93, has `over` =
        // kRange and comes out as exactly 1. What is brighter still is cut to 1 below. All three
        // parts are scaled by the same factor, which keeps the hue until one is cut.
        const float kept =
            std::min(brightest, 0.5f) + 0.5f * over * (1 + over / (kRange * kRange)) / (1 + over);
        for (int i = 0; i < 3; ++i) {
            const float linear = std::min(shown[i] * kept / brightest, 1.f);
            pixel[i] = uint8_t(std::lround(255 * std::pow(linear, 1 / 2.4f)));
        }
    };
    for (int y = 0; y < rgba.height; ++y)
        for (int x = 0; x < rgba.width; ++x)
            convert(rgba.data[0] + ptrdiff_t{y} * rgba.linesize[0] + ptrdiff_t{x} * 4);
}

}  // namespace

std::shared_ptr<AVFrame> convertToRgb(const AVFrame& thumb, AVPixelFormat format) {
    const bool interleaved = thumb.format == AV_PIX_FMT_NV12;
    if (!interleaved && thumb.format != AV_PIX_FMT_YUV420P && thumb.format != AV_PIX_FMT_YUVJ420P)
        return nullptr;
    std::shared_ptr<AVFrame> rgba = newAVFrame();
    if (avframe_get_video_buffer(rgba.get(), thumb.width, thumb.height, AV_PIX_FMT_RGBA) < 0)
        return nullptr;
    const uint8_t* const* data = thumb.data;
    const int* strides = thumb.linesize;
    // libyuv's ARGB lies in memory as B, G, R, A. Reading NV12 as NV21, or passing V before U,
    // swaps red and blue; this works only together with the Yvu constants.
    if (interleaved)
        libyuv::NV21ToARGBMatrix(data[0], strides[0], data[1], strides[1], rgba->data[0],
                                 rgba->linesize[0], &constantsOf(thumb), thumb.width, thumb.height);
    else
        libyuv::I420ToARGBMatrix(data[0], strides[0], data[2], strides[2], data[1], strides[1],
                                 rgba->data[0], rgba->linesize[0], &constantsOf(thumb), thumb.width,
                                 thumb.height);
    rgba->pts = thumb.pts;

    if (thumb.color_trc == AVCOL_TRC_ARIB_STD_B67) toneMap(*rgba, lightOfHybridLogGamma);
    if (thumb.color_trc == AVCOL_TRC_SMPTE2084) toneMap(*rgba, lightOfPerceptualQuantizer);
    if (format == AV_PIX_FMT_RGBA) return rgba;
    return std::shared_ptr<AVFrame>(ChangeVideoFormat(rgba.get(), format), avframe_delete);
}

}  // namespace duzevuzuve
