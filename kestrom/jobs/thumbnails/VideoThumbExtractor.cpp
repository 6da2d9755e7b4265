#include "kestrom/jobs/thumbnails/VideoThumbExtractor.h"

#include <algorithm>

#include "kestrom/jobs/thumbnails/ThumbGeometry.h"

namespace duzevuzuve {

VideoThumbExtractor::VideoThumbExtractor(const JobInput& input, int rate, KGL::Extent2D size)
    : VideoHandlerCommon(input), size_(size) {
    minFps_ = 1;
    maxFps_ = std::max(rate, 1);
}

AVSampleAttributes VideoThumbExtractor::getReaderFormat() {
    outFps_ = int(std::clamp(input_.info.frameRate, float(minFps_), float(maxFps_)));
    return {AV_PIX_FMT_NONE, input_.info.width, input_.info.height, {outFps_, 1}};
}

std::string VideoThumbExtractor::getVideoScaleFilterString(const AVFrame* frame) {
    return getThumbFilterString(frame, VideoOrientation(input_.info.rotation), size_, false);
}

bool VideoThumbExtractor::extract(VideoExtractFragRGBThumbReader& fragment,
                                  const std::function<bool()>& cancel) {
    scaleFilter_.reset();
    if (!openReader(cancel) || !reader_->prepareReader(fragment.range())) return false;
    std::shared_ptr<AVFrame> frame;
    while (reader_->read(frame)) {
        if (!frame) return true;
        const AVFrame* thumb = doFrameScale(frame.get());
        if (!thumb || !fragment.storeThumb(*thumb, outFps_)) return false;
    }
    return false;
}

}  // namespace duzevuzuve
