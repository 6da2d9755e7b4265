#pragma once

#include <string>

#include "kestrom/media/filter/AVStreamFilter.h"

namespace duzevuzuve {

// Runs one FFmpeg filter description. The graph is built from the first frame, and again whenever
// the input's format changes; what it still held is lost then.
class FFmpegStreamFilter : public AVStreamFilter {
public:
    // "null" passes frames on. The options go to the graph's scaler (video) or resampler (audio).
    FFmpegStreamFilter(std::string description, bool video, const AVDictionary* options = nullptr);
    ~FFmpegStreamFilter() override;

    int push(AVFrame* frame) override;  // the caller keeps its frame
    int recv(AVFrame* frame) override;
    int flush() override;
    void close() override;

    // Audio in frames of exactly this many samples. Set it before the first push.
    void setOutputFrameSize(unsigned samples) { outputFrameSize_ = samples; }
    const std::string& description() const { return description_; }

protected:
    std::string description_;
    AVFilterGraph* graph_ = nullptr;

private:
    int reconfigure();
    int buildGraph();
    void dropGraph();

    AVFilterContext* source_ = nullptr;  // both belong to the graph
    AVFilterContext* sink_ = nullptr;
    bool inputEnded_ = false;
    bool outputEnded_ = false;
    std::string graphOptions_;
    unsigned outputFrameSize_ = 0;
};

}  // namespace duzevuzuve
