#include "kestrom/jobs/frames/FrameExtraction.h"

#include <algorithm>

namespace duzevuzuve {
namespace {

std::vector<int> spreadEvenly(int first, int last, int maxCount) {
    const int64_t distance = last - first;
    const int64_t count = std::min<int64_t>(maxCount, distance + 1);
    if (count == 1) return {int(first + distance / 2)};
    std::vector<int> indices;
    for (int64_t i = 0; i < count; ++i) indices.push_back(int(first + i * distance / (count - 1)));
    return indices;
}

}  // namespace

std::shared_ptr<VideoFrameReader> createVideoFrameReader(const JobInput& input,
                                                         const FrameExtractionConfig& config,
                                                         const FrameExtractionCallback& callback) {
    auto reader = std::make_shared<VideoFrameReader>(input.path, config, callback.cancel);
    if (reader->open()) return reader;
    av_log(nullptr, AV_LOG_ERROR, "extractVideoFrames: Failed to open video reader\n");
    return nullptr;
}

std::vector<int> calculateFrameIndices(const VideoFrameReader& reader, const AVTimeRange& range,
                                       FrameExtractionStrategy strategy, double interval,
                                       int maxCount) {
    const int first = reader.tsMgr().getIndexByTimestamp(range.getStartUs());
    const int last = reader.tsMgr().getIndexByTimestamp(range.getEndUs());
    if (last < first || maxCount < 1) {
        av_log(nullptr, AV_LOG_ERROR, "extractVideoFrames: No frames to extract\n");
        return {};
    }
    const int available = last - first + 1;
    const int step = int(std::clamp(interval * reader.info().frameRate, 1.0, double(available)));
    if (strategy == FrameExtractionStrategy::evenSpread || available / step >= maxCount)
        return spreadEvenly(first, last, maxCount);
    std::vector<int> indices;
    for (int offset = 0; offset < available && int(indices.size()) < maxCount; offset += step)
        indices.push_back(first + offset);
    return indices;
}

bool extractVideoFrames(VideoFrameReader& reader, const std::vector<int>& indices,
                        const FrameExtractionCallback& callback) {
    const auto cancelled = [&callback] { return callback.cancel && callback.cancel(); };
    for (size_t i = 0; i < indices.size(); ++i) {
        ExtractedFrame extracted;
        if (!cancelled()) extracted.frame = reader.readFrame(indices[i]);
        if (!extracted.frame) {
            if (cancelled()) return false;
            continue;
        }
        extracted.frameIndex = indices[i];
        extracted.timestamp = reader.tsMgr().getTimestampByIndex(indices[i]);
        if (callback.onFrame) callback.onFrame(extracted, i, indices.size());
    }
    return true;
}

}  // namespace duzevuzuve
