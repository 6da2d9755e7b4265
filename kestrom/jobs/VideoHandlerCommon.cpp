/*
 * Opens the reader of a video with an output format kept within the set limits, and scales frames
 * to that size. openReader() has to come first, since through getReaderFormat() it sets the output
 * size that doFrameScale() works with. The reader and the scale filter are each made on first use
 * and then kept.
 */
#include "kestrom/jobs/VideoHandlerCommon.h"

#include <algorithm>

#include "kestrom/core/SizeUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/media/filter/FilterDescriptions.h"

namespace duzevuzuve {

bool VideoHandlerCommon::openReader(std::function<bool()> cancel) {
    if (reader_) return true;
    input_.checkInput();
    if (!mediaInfo_VideoValid(input_.info)) return false;
    const AVReadingOptions options{.useHwDecoder = useHwDecoder_,
                                   .convertFps = convertFps_,
                                   .hwDecoderFlag = true,
                                   .useFilter = true,
                                   .repeatLast = repeatLast_};
    reader_ =
        std::make_shared<AVRawFrameReader>(input_, getReaderFormat(), std::move(cancel), options);
    return true;
}

AVSampleAttributes VideoHandlerCommon::getReaderFormat() {
    const MediaInfo& info = input_.info;
    // The fraction is cut off: within the limits, 29.97 becomes 29.
    outFps_ = int(std::clamp(info.frameRate, float(minFps_), float(maxFps_)));
    Extent2D size{uint32_t(info.width), uint32_t(info.height)};
    const int64_t largest = int64_t{maxWidth_} * maxHeight_;
    // Areas are compared, not sides, so 1080x1920 passes a limit of 1920x1080. A limit of 0 means
    // none.
    if (largest > 0 && largest < int64_t{info.width} * info.height)
        size = zoomResolution(size, {uint32_t(maxWidth_), uint32_t(maxHeight_)}, snapSize_);
    outWidth_ = std::max(int(size.width) / 2, 1) * 2;  // encoders refuse odd sides
    outHeight_ = std::max(int(size.height) / 2, 1) * 2;
    return {AV_PIX_FMT_YUV420P, outWidth_, outHeight_, {outFps_, 1}};
}

AVFrame* VideoHandlerCommon::doFrameScale(AVFrame* frame) {
    if (!scaleFilter_)
        scaleFilter_ = std::make_unique<SafeFilter>(getVideoScaleFilterString(frame));
    return scaleFilter_->sendRecvFrameWithoutKeepInput(frame);
}

std::string VideoHandlerCommon::getVideoScaleFilterString(const AVFrame* frame) {
    // FFmpeg's "null" filter passes frames on unchanged, so the chain has a beginning even when no
    // other step is needed.
    std::string filters = "null";
    appendFilterString(filters, ",", getFFmpegImageScaleDesc(frame, outWidth_, outHeight_));
    const int format = frame->format;
    // Frames in these three formats keep their own.
    if (format != AV_PIX_FMT_YUV420P && format != AV_PIX_FMT_NV12 && format != AV_PIX_FMT_YUVA420P)
        appendFilterString(filters, ",", getFFmpegImageFormatDesc(frame, AV_PIX_FMT_YUV420P));
    return filters;
}

}  // namespace duzevuzuve
