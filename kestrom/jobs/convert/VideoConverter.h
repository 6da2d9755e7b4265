#pragma once

#include <optional>

#include "kestrom/jobs/MediaFormats.h"
#include "kestrom/jobs/convert/AVConverter.h"
#include "kestrom/media/filter/SafeFilter.h"

namespace duzevuzuve {

// Completes a setting from its input, as far as the output format bears it.
void checkVideoEncSettingForConverter(VideoEncSetting& setting, JobInput& input,
                                      VideoFormatID format);

// How the pictures of a stream are stored. A file describes its stream once.
struct PictureLayout {
    int width = 0;
    int height = 0;
    AVRational pixelShape{1, 1};
    VideoOrientation rotation = kOrientation0;  // that the container has to tell
};

class VideoConverter : public AVConverter {
public:
    // The input is probed already. Behind other pictures of the same file it takes their layout;
    // what has another shape gets a black rim. The rhythm chooses among the pictures, see
    // getRhythmFilter(). The first of several pieces always has a picture: the file has no stream
    // of pictures without one.
    VideoConverter(const JobInput& input, VideoFormatID format, const VideoEncSetting& setting,
                   std::function<bool()> cancel, const std::string& rhythm = "null",
                   const PictureLayout& before = {}, bool first = false);

    // Without a size until the first picture was read.
    const PictureLayout& layout() const { return layout_; }

private:
    AVFrame* adapt(AVFrame* frame) override;
    std::unique_ptr<AVStreamEncoder> openEncoder(const AVFrame* frame) override;
    std::string fittingDesc(const AVFrame& frame) const;

    const VideoFormatID format_;
    const VideoEncSetting setting_;
    PictureLayout layout_;
    const bool upright_;  // pictures come turned
    const AVRational pixelShape_;
    SafeFilter plainFormat_{"format=pix_fmts=yuv420p"};
    std::string fitting_;
    std::optional<SafeFilter> fit_;  // by that description
};

}  // namespace duzevuzuve
