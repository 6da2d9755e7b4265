#pragma once

#include <memory>
#include <string>

#include "kestrom/core/AVPtr.h"
#include "kestrom/media/filter/FFmpegStreamFilter.h"

namespace duzevuzuve {

// A video filter that gives one frame for each frame.
class SafeFilter {
public:
    explicit SafeFilter(const std::string& description);

    // The result is valid until the next call; null when there is none (yet).
    AVFrame* sendRecvFrame(const AVFrame* frame);
    // The same without holding on to the input; hardware frames are copied to memory first.
    AVFrame* sendRecvFrameWithoutKeepInput(AVFrame* frame);
    void flush();

private:
    AVFrame* filter(AVFrame* frame);

    std::shared_ptr<FFmpegStreamFilter> filter_;
    AVFramePtr input_ = newAVFrame();
    AVFramePtr output_ = newAVFrame();
};

}  // namespace duzevuzuve
