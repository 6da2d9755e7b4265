#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/jobs/frames/VideoFrameReader.h"

// Takes some pictures out of a film: make a reader, choose the numbers, read.
namespace duzevuzuve {

struct ExtractedFrame {
    int64_t timestamp = 0;  // us
    int32_t frameIndex = 0;
    std::shared_ptr<AVFrame> frame;
};

// Either may be empty.
struct FrameExtractionCallback {
    std::function<bool()> cancel;
    // The picture, its place among those asked for, and their count.
    std::function<void(ExtractedFrame&, size_t, size_t)> onFrame;
};

enum class FrameExtractionStrategy { fixedInterval, evenSpread };

// Null when the file can't be read or holds no film.
std::shared_ptr<VideoFrameReader> createVideoFrameReader(const JobInput& input,
                                                         const FrameExtractionConfig& config,
                                                         const FrameExtractionCallback& callback);

// Numbers of pictures in a range, at most maxCount: one each `interval` seconds, or as far apart as
// that many reach, which also happens when the interval would give more. Each number comes once.
std::vector<int> calculateFrameIndices(const VideoFrameReader& reader, const AVTimeRange& range,
                                       FrameExtractionStrategy strategy, double interval,
                                       int maxCount);

// Passes over what can't be decoded. False only when cancelled.
bool extractVideoFrames(VideoFrameReader& reader, const std::vector<int>& indices,
                        const FrameExtractionCallback& callback);

}  // namespace duzevuzuve
