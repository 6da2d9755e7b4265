#pragma once

#include <functional>
#include <memory>
#include <string>

#include "kestrom/jobs/AVRawFrameReader.h"
#include "kestrom/media/filter/SafeFilter.h"

namespace duzevuzuve {

// Base of the jobs that work on a film's pictures: reads them at a size and rate that the job can
// bear. Subclasses change the limits before they open the reader.
class VideoHandlerCommon {
public:
    explicit VideoHandlerCommon(const JobInput& input) : input_(input) {}
    virtual ~VideoHandlerCommon() = default;

protected:
    // False when the input has no film. Opens nothing twice.
    bool openReader(std::function<bool()> cancel);
    // Chooses the output's size and rate, and what the reader gives.
    virtual AVSampleAttributes getReaderFormat();

    // The picture in the output's size, valid until the next call; null when that fails.
    AVFrame* doFrameScale(AVFrame* frame);
    virtual std::string getVideoScaleFilterString(const AVFrame* frame);

    JobInput input_;
    bool convertFps_ = true;
    bool repeatLast_ = true;  // see AVReadingOptions
    int minFps_ = 30;
    int maxFps_ = 60;
    int maxWidth_ = 1920;  // an area, whatever its shape; 0 for no limit
    int maxHeight_ = 1088;
    bool snapSize_ = true;  // to the common sizes nearby
    bool useHwDecoder_ = true;

    // Chosen when the reader is opened.
    int outFps_ = 0;
    int outWidth_ = 0;
    int outHeight_ = 0;
    std::shared_ptr<AVRawFrameReader> reader_;
    std::unique_ptr<SafeFilter> scaleFilter_;  // made for the first picture
};

}  // namespace duzevuzuve
