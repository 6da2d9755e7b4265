#pragma once

#include <string>
#include <vector>

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// Sums several streams of sound, each at its own level, with one FFmpeg graph. One thread.
class FFmpegAudioMixer {
public:
    // The sum passes through this filter description; usually a conversion.
    explicit FFmpegAudioMixer(std::string chain) : chain_(std::move(chain)) {}
    ~FFmpegAudioMixer() { close(); }
    FFmpegAudioMixer(const FFmpegAudioMixer&) = delete;
    FFmpegAudioMixer& operator=(const FFmpegAudioMixer&) = delete;

    // One input for each format. What an earlier graph still held is lost. Returns an FFmpeg
    // status; after a failure there are no inputs.
    int configure(const std::vector<AVSampleAttributes>& formats);
    int inputCount() const { return int(sources_.size()); }

    int pushAudio(int input, AVFrame* frame);  // null ends the input; the caller keeps its frame
    bool recv(AVFrame* frame);
    void setVolume(int input, float volume);
    void close();

private:
    std::string describe(const std::vector<AVSampleAttributes>& formats) const;

    const std::string chain_;
    AVFilterGraph* graph_ = nullptr;
    std::vector<AVFilterContext*> sources_;  // belong to the graph, as the sink does
    AVFilterContext* sink_ = nullptr;
};

}  // namespace duzevuzuve
