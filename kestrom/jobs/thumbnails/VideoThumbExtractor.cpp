#include "kestrom/jobs/thumbnails/VideoThumbExtractor.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/StringUtils.h"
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
    std::string filters =
        getThumbFilterString(frame, VideoOrientation(input_.info.rotation), size_, false);
    if (thumbSize_.width > 0)
        appendFilterString(filters, ",",
                           vformat2string("scale=%u:%u", thumbSize_.width, thumbSize_.height));
    return filters;
}

bool VideoThumbExtractor::extract(VideoExtractFragRGBThumbReader& fragment,
                                  const AVTimeRange& group, const std::function<bool()>& cancel) {
    const AVTimeRange range = fragment.range();
    scaleFilter_.reset();
    thumbSize_ = {};
    const bool onTheWay = group == group_ && passed_ && passed_->pts <= range.getStartUs();
    if (!openReader(cancel) || (!onTheWay && !seek(group))) return false;

    for (bool began = false; next_ || reader_->read(next_); passed_ = std::move(next_)) {
        const int64_t time = next_ ? next_->pts : kUnboundedEnd;
        if (time < range.getStartUs()) continue;
        // The last picture before the fragment is still seen in it.
        if (!std::exchange(began, true) && time > range.getStartUs() && passed_ &&
            !store(fragment, *passed_, range.getStartUs()))
            break;
        if (time >= range.getEndUs()) return true;
        if (!store(fragment, *next_, time)) break;
    }
    passed_.reset();
    return false;
}

bool VideoThumbExtractor::seek(const AVTimeRange& group) {
    group_ = group;
    passed_.reset();
    next_.reset();
    return reader_->prepareReader(group);
}

bool VideoThumbExtractor::store(VideoExtractFragRGBThumbReader& fragment, const AVFrame& picture,
                                int64_t time) {
    const AVFramePtr copy(av_frame_clone(&picture));  // scaling uses it up
    if (!copy) return false;
    copy->pts = time;
    // Recordings may change their size on the way.
    const KGL::Extent2D size{uint32_t(picture.width), uint32_t(picture.height)};
    if (std::exchange(pictureSize_, size) != size) scaleFilter_.reset();
    const AVFrame* thumb = doFrameScale(copy.get());
    if (!thumb) return false;
    thumbSize_ = {uint32_t(thumb->width), uint32_t(thumb->height)};
    return fragment.storeThumb(*thumb, outFps_);
}

}  // namespace duzevuzuve
