#pragma once

#include "kestrom/jobs/MediaFormats.h"
#include "kestrom/jobs/convert/AVConverter.h"
#include "kestrom/media/filter/SafeFilter.h"

namespace duzevuzuve {

// Completes a setting from its input, as far as the output format bears it.
void checkVideoEncSettingForConverter(VideoEncSetting& setting, JobInput& input,
                                      VideoFormatID format);

class VideoConverter : public AVConverter {
public:
    // The input is probed already.
    VideoConverter(const JobInput& input, VideoFormatID format, const VideoEncSetting& setting,
                   std::function<bool()> cancel);

private:
    AVFrame* adapt(AVFrame* frame) override;
    std::unique_ptr<AVStreamEncoder> openEncoder(const AVFrame* frame) override;

    const VideoFormatID format_;
    const VideoEncSetting setting_;
    const VideoOrientation rotation_;  // that the container has to tell
    const AVRational pixelShape_;
    SafeFilter plainFormat_{"format=pix_fmts=yuv420p"};
};

}  // namespace duzevuzuve
