#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <opencv2/core.hpp>
#include <string>
#include <vector>

#include "kestrom/analysis/VideoInstanceExtractionConfig.h"
#include "kestrom/analysis/objects/InstanceResult.h"
#include "kestrom/core/CustomThread.h"
#include "kestrom/core/EventReporter.h"
#include "kestrom/jobs/frames/FrameExtraction.h"

namespace duzevuzuve {

// The job that finds the objects of a film and follows them through it. Its last word is
// ("notify", "complete"), ("notify", "cancelled") or ("error", "extraction_failed"). From then on
// it can be asked for what it found; any thread may ask, and hears of nothing before.
class VideoInstanceExtractor : public CustomThread {
public:
    VideoInstanceExtractor(const JobInput& input, const VideoInstanceExtractionConfig& config,
                           std::shared_ptr<EventReporter> reporter);
    ~VideoInstanceExtractor() override;

    // Frames count from 0 in the order of the film, instances in that of their size. Anything else
    // gives an empty answer.
    int getFrameCount() const;
    int getInstanceCount() const;
    int32_t getFrameIndex(int frame) const;  // among all frames of the film; -1 for none
    int64_t getFrameTime(int frame) const;   // us; the smallest int64 for none
    std::string getInstanceName(int instance) const;
    bool frameHasInstance(int frame, int instance, TrackedObject* out) const;
    // Blue, green and red with 8 bits each, read from the film again: a few minutes of pictures
    // don't fit into memory.
    cv::Mat getFrameImage(int frame);

private:
    struct Results {
        std::vector<FrameTrackingResult> frames;
        std::vector<InstanceResult> instances;
    };

    void threadLoopInternal() override;
    bool extract();
    std::unique_ptr<YOLO11_Track> loadModels() const;
    std::shared_ptr<VideoFrameReader> openReader(const FrameExtractionCallback& callback) const;
    std::vector<int> chooseReturned(const VideoFrameReader& reader,
                                    const std::vector<int>& tracked) const;

    std::shared_ptr<const Results> results() const;
    void publish(std::shared_ptr<const Results> results);

    const JobInput input_;
    const VideoInstanceExtractionConfig config_;
    const std::shared_ptr<EventReporter> reporter_;  // may be null

    mutable std::mutex resultsMutex_;
    std::shared_ptr<const Results> results_ = std::make_shared<Results>();

    std::mutex imagesMutex_;
    std::shared_ptr<VideoFrameReader> images_;  // opened when somebody asks for a picture
};

}  // namespace duzevuzuve
