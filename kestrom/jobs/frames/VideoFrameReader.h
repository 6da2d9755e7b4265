#pragma once

#include <climits>
#include <functional>
#include <memory>
#include <string>

#include "kestrom/jobs/AVRawFrameReader.h"
#include "kestrom/jobs/frames/VideoFrameTsMgr.h"
#include "kestrom/media/filter/SafeFilter.h"

namespace duzevuzuve {

struct FrameExtractionConfig {
    int32_t width = 0;  // an area that larger pictures are shrunk to; 0 for none
    int32_t height = 0;
    AVPixelFormat pixFmt = AV_PIX_FMT_RGB24;
};

// Gives any picture of a film by its number, upright: open(), then readFrame() in any order. Rising
// numbers are the fastest. One thread at a time.
class VideoFrameReader {
public:
    VideoFrameReader(const std::string& path, const FrameExtractionConfig& config,
                     std::function<bool()> cancel);

    // Reads through the file once.
    bool open();
    // Null when there is no such picture, when it can't be decoded, or after a cancel.
    std::shared_ptr<AVFrame> readFrame(int index);

    const VideoFrameTsMgr& tsMgr() const { return tsMgr_; }
    const MediaInfo& info() const { return input_.info; }

private:
    bool extractFramesInfo();
    bool seek(int index);
    std::shared_ptr<AVFrame> readNext();
    std::shared_ptr<AVFrame> postProcessing(AVFrame* frame);

    JobInput input_;
    const FrameExtractionConfig config_;
    const std::function<bool()> cancel_;
    VideoFrameTsMgr tsMgr_;
    std::unique_ptr<AVRawFrameReader> rawReader_;
    std::unique_ptr<SafeFilter> postFilter_;  // made for the first picture
    int next_ = INT_MAX;                      // the picture that the raw reader gives next
};

}  // namespace duzevuzuve
