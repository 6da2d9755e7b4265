#include "kestrom/media/filter/FilterDescriptions.h"

#include <algorithm>
#include <iterator>

#include "kestrom/core/StringUtils.h"

namespace duzevuzuve {

std::string getFFmpegImageScaleDesc(const AVFrame* frame, int width, int height) {
    return getFFmpegImageScaleDescByFormat(frame, width, height, AVPixelFormat(frame->format));
}

std::string getFFmpegImageScaleDescByFormat(const AVFrame* frame, int width, int height,
                                            AVPixelFormat format) {
    if (width == frame->width && height == frame->height) return "null";
    if (format == AV_PIX_FMT_YUV420P || format == AV_PIX_FMT_NV12)
        return vformat2string("libyuv=width=%d:height=%d", width, height);
    return vformat2string("scale=%d:%d:flags=bilinear", width, height);
}

std::string getFFmpegImageFormatDesc(const AVFrame* frame, AVPixelFormat format) {
    const char* name = av_get_pix_fmt_name(format);
    return frame->format == format || !name ? "null" : std::string("format=pix_fmts=") + name;
}

std::string getFFmpegImageRotateDesc(const AVFrame*, VideoOrientation orientation) {
    switch (orientation) {
        case kOrientation90:
            return "transpose=clock";
        case kOrientation180:
            return "hflip,vflip";
        case kOrientation270:
            return "transpose=cclock";
        default:
            return "null";
    }
}

std::string getFFmpegImageFpsDesc(const AVFrame*, int fps) {
    return vformat2string("fps=fps=%d:noneed_dup=1", fps);
}

std::string getUnplacedChannelsMixDesc(int channels) {
    if (channels < 2 || av_get_default_channel_layout(channels) != 0) return "anull";
    std::string sides[2];
    for (int i = 0; i < channels; ++i)
        appendFilterString(sides[i % 2], "+", "c" + std::to_string(i));
    return "pan=stereo|c0<" + sides[0] + "|c1<" + sides[1];  // "<": as loud as one of them
}

std::shared_ptr<FFmpegStreamFilter> createVideoFilter(const std::string& description) {
    AVDictionary* options = nullptr;
    av_dict_set(&options, "flags", "bilinear", 0);
    auto filter = std::make_shared<FFmpegStreamFilter>(description, true, options);
    av_dict_free(&options);
    return filter;
}

bool isDeepFullRange(const AVFrame& frame) {
    const AVPixFmtDescriptor* format = av_pix_fmt_desc_get(AVPixelFormat(frame.format));
    return frame.color_range == AVCOL_RANGE_JPEG && format && format->comp[0].depth > 8 &&
           !(format->flags & AV_PIX_FMT_FLAG_RGB);
}

bool canDoColorSpaceConvert(const AVFrame* frame) {
    constexpr int kMatrices[] = {
        AVCOL_SPC_RGB,     AVCOL_SPC_BT709,      AVCOL_SPC_FCC,
        AVCOL_SPC_BT470BG, AVCOL_SPC_SMPTE170M,  AVCOL_SPC_SMPTE240M,
        AVCOL_SPC_YCGCO,   AVCOL_SPC_BT2020_NCL, AVCOL_SPC_BT2020_CL,
    };
    constexpr int kTransfers[] = {
        AVCOL_TRC_BT709,        AVCOL_TRC_GAMMA22,   AVCOL_TRC_GAMMA28,
        AVCOL_TRC_SMPTE170M,    AVCOL_TRC_SMPTE240M, AVCOL_TRC_IEC61966_2_4,
        AVCOL_TRC_IEC61966_2_1, AVCOL_TRC_BT2020_10, AVCOL_TRC_BT2020_12,
    };
    constexpr int kPrimaries[] = {
        AVCOL_PRI_BT709,     AVCOL_PRI_BT470M,   AVCOL_PRI_BT470BG,   AVCOL_PRI_SMPTE170M,
        AVCOL_PRI_SMPTE240M, AVCOL_PRI_FILM,     AVCOL_PRI_BT2020,    AVCOL_PRI_SMPTE428,
        AVCOL_PRI_SMPTE431,  AVCOL_PRI_SMPTE432, AVCOL_PRI_JEDEC_P22,
    };
    const auto contains = [](const auto& known, int value) {
        return std::find(std::begin(known), std::end(known), value) != std::end(known);
    };
    return contains(kMatrices, frame->colorspace) && contains(kTransfers, frame->color_trc) &&
           contains(kPrimaries, frame->color_primaries);
}

bool needDoColorSpaceConvert(const AVFrame* frame) {
    av_log(nullptr, AV_LOG_INFO, "src colorspace pri=%s, trc=%s, space=%s, range=%s\n",
           stringPtr(av_color_primaries_name(frame->color_primaries)),
           stringPtr(av_color_transfer_name(frame->color_trc)),
           stringPtr(av_color_space_name(frame->colorspace)),
           stringPtr(av_color_range_name(frame->color_range)));
    const bool wide = frame->color_primaries == AVCOL_PRI_BT2020 ||
                      frame->color_trc > AVCOL_TRC_IEC61966_2_1 ||
                      frame->colorspace > AVCOL_SPC_YCGCO;
    return wide && canDoColorSpaceConvert(frame);
}

}  // namespace duzevuzuve
