/*
 * Works out how a picture is cut, scaled and turned into a thumbnail, and writes these steps as an
 * FFmpeg filter chain. The crop takes the wanted shape from the middle, and the final size shrinks
 * it. Sizes are reckoned for the picture as stored: the wanted size is turned instead, and the
 * rotation comes after cutting and scaling.
 */
#include "kestrom/jobs/thumbnails/ThumbGeometry.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/StringUtils.h"
#include "kestrom/media/filter/FilterDescriptions.h"

namespace duzevuzuve {
namespace {

Extent2D asStored(Extent2D wanted, VideoOrientation orientation) {
    if (isQuarterTurned(orientation)) std::swap(wanted.width, wanted.height);
    return wanted;
}

double ratioOf(Extent2D size) {
    // A missing side counts as a square shape, so nobody divides by zero.
    return size.width == 0 || size.height == 0 ? 1 : double(size.width) / size.height;
}

// Colours are stored for two pixels at a time.
uint32_t even(double side) {
    return std::max(uint32_t(side) / 2 * 2, 2U);
}

}  // namespace

// Unturned, 1920x1080 for a wanted 100x100 gives 1080x1080. For 200x100 the full height would need
// a width of 2160, so the width stays and the height becomes 960.
Extent2D getThumbCropSize(Extent2D picture, VideoOrientation orientation, Extent2D wanted) {
    if (picture.width < 2 || picture.height < 2) return picture;
    const double ratio = ratioOf(asStored(wanted, orientation));
    const double width = ratio * picture.height;
    if (width <= picture.width) return {even(width), even(picture.height)};
    return {even(picture.width), even(std::min(picture.width / ratio, double(picture.height)))};
}

Extent2D getThumbFinalSize(Extent2D crop, VideoOrientation orientation, Extent2D wanted) {
    wanted = asStored(wanted, orientation);
    // In 64 bits, as the product of two sides can exceed 32. A crop with no more pixels than
    // wanted keeps its size: nothing is enlarged.
    const bool larger = uint64_t{crop.width} * crop.height > uint64_t{wanted.width} * wanted.height;
    return larger && wanted.width > 0 && wanted.height > 0 ? wanted : crop;
}

// The size in the picture's own shape that just covers the wanted one: 4000x3000 for 200x200 gives
// 266x200, with the height as the side that decides.
Extent2D getThumbAdjustSize(Extent2D picture, VideoOrientation orientation, Extent2D wanted) {
    const auto [width, height] = asStored(wanted, orientation);
    const double ratio = ratioOf(picture);
    if (double(picture.width) * height <= double(picture.height) * width)
        return {width, uint32_t(width / ratio)};
    return {uint32_t(ratio * height), height};
}

std::string getThumbFilterString(const AVFrame* frame, VideoOrientation orientation,
                                 Extent2D wanted, bool rgba) {
    // Passes frames on unchanged, so the chain is valid even if no step is added.
    std::string filters = "null";
    const auto add = [&filters](const std::string& filter) {
        if (filter != "null") appendFilterString(filters, ",", filter);
    };
    // Sizes are those of square pixels until the stored picture is cut.
    const Extent2D whole{uint32_t(frame->width), uint32_t(frame->height)};
    const AVRational pixel = frame->sample_aspect_ratio;
    const double stretch = pixel.num > 0 && pixel.den > 0 ? av_q2d(pixel) : 1;
    Extent2D crop =
        getThumbCropSize({uint32_t(whole.width * stretch), whole.height}, orientation, wanted);
    const Extent2D size = getThumbFinalSize(crop, orientation, wanted);
    // Back to stored pixels: 960x1080 with pixels twice as wide as high counts as 1920x1080, and a
    // square crop of 1080 is 540 stored pixels wide. The size differs from the crop then, so the
    // scaling also removes the stretch.
    if (stretch != 1) crop.width = std::min(even(crop.width / stretch), whole.width);
    if (crop != whole)
        add(vformat2string("crop=%u:%u:(in_w-%u)/2:(in_h-%u)/2", crop.width, crop.height,
                           crop.width, crop.height));
    if (size != crop) add(getFFmpegImageScaleDesc(frame, int(size.width), int(size.height)));
    if (isDeepFullRange(*frame)) add("scale=in_range=full:out_range=limited");
    if (needDoColorSpaceConvert(frame)) add("colorspace=all=bt709:range=tv");
    add(getFFmpegImageRotateDesc(frame, orientation));
    // Both are formats that convertToRgb() takes, so they need no conversion unless RGBA is
    // wanted.
    const bool plain = frame->format == AV_PIX_FMT_YUV420P || frame->format == AV_PIX_FMT_NV12;
    if (rgba || !plain)
        add(getFFmpegImageFormatDesc(frame, rgba ? AV_PIX_FMT_RGBA : AV_PIX_FMT_YUV420P));
    return filters;
}

}  // namespace duzevuzuve
