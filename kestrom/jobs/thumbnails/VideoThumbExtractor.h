#pragma once

#include "kestrom/core/Extent2D.h"
#include "kestrom/jobs/VideoHandlerCommon.h"
#include "kestrom/jobs/thumbnails/ThumbExtractor.h"

namespace duzevuzuve {

class VideoThumbExtractor : public ThumbExtractor, private VideoHandlerCommon {
public:
    VideoThumbExtractor(const JobInput& input, int rate, KGL::Extent2D size);

    bool extract(VideoExtractFragRGBThumbReader& fragment,
                 const std::function<bool()>& cancel) override;

private:
    AVSampleAttributes getReaderFormat() override;
    std::string getVideoScaleFilterString(const AVFrame* frame) override;

    const KGL::Extent2D size_;
};

}  // namespace duzevuzuve
