#pragma once

#include "kestrom/core/Extent2D.h"
#include "kestrom/jobs/VideoHandlerCommon.h"
#include "kestrom/jobs/thumbnails/ThumbExtractor.h"

namespace duzevuzuve {

class VideoThumbExtractor : public ThumbExtractor, private VideoHandlerCommon {
public:
    VideoThumbExtractor(const JobInput& input, int rate, KGL::Extent2D size);

    bool extract(VideoExtractFragRGBThumbReader& fragment, const AVTimeRange& group,
                 const std::function<bool()>& cancel) override;

private:
    AVSampleAttributes getReaderFormat() override;
    std::string getVideoScaleFilterString(const AVFrame* frame) override;
    bool seek(const AVTimeRange& group);
    bool store(VideoExtractFragRGBThumbReader& fragment, const AVFrame& picture, int64_t time);

    const KGL::Extent2D size_;
    KGL::Extent2D pictureSize_;  // of the latest picture
    KGL::Extent2D thumbSize_;    // of the fragment's first thumbnail, which all others have, too

    // Where the reader is: between two pictures, the second of which may not be read yet.
    AVTimeRange group_;
    std::shared_ptr<AVFrame> passed_;
    std::shared_ptr<AVFrame> next_;
};

}  // namespace duzevuzuve
