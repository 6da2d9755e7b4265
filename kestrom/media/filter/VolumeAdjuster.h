#pragma once

#include <string>

#include "kestrom/media/filter/FFmpegStreamFilter.h"

namespace duzevuzuve {

// An audio filter that ends in a given format.
class AudioFFmpegStreamFilter : public FFmpegStreamFilter {
public:
    AudioFFmpegStreamFilter(const AVSampleAttributes& in, const AVSampleAttributes& out,
                            const std::string& description = "");
};

// Changes the volume without building the graph anew, so that a ramp doesn't click.
class VolumeAdjuster : public AudioFFmpegStreamFilter {
public:
    VolumeAdjuster(const AVSampleAttributes& in, const AVSampleAttributes& out);

    void setVolume(float volume);

private:
    float volume_ = 1.0F;
};

}  // namespace duzevuzuve
