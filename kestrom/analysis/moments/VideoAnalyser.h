#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "kestrom/analysis/moments/ThreadDetector.h"
#include "kestrom/analysis/moments/VideoClipFeatures.h"
#include "kestrom/analysis/moments/YoloObjDetTaskMgr.h"
#include "kestrom/jobs/VideoHandlerCommon.h"

namespace duzevuzuve {

// Reads one film at 30 frames per second and has some of its frames measured: every `step`th for
// scenes and sharpness, every `odStep`th for objects.
class VideoAnalyser : private VideoHandlerCommon {
public:
    // `cancel` is asked again and again.
    VideoAnalyser(const JobInput& input, int step, int odStep, std::function<bool()> cancel);

    // Returns what went wrong; nothing when all went well or it was cancelled. Tells of progress
    // once for each second of the film.
    std::string analyze(const std::function<void(int64_t positionUs)>& onProgress);
    // Complete when analyze() has returned; after an error, of what came before.
    std::shared_ptr<const VideoClipFeatures> features() const { return features_; }

private:
    struct Detectors;

    AVSampleAttributes getReaderFormat() override;
    bool readFrames(Detectors& detectors, const std::function<void(int64_t)>& onProgress);
    bool examine(AVFrame* frame, bool measured, bool searched, bool last, Detectors& detectors);
    void updateRates();

    const int step_;
    const int odStep_;
    const std::function<bool()> cancel_;
    const std::shared_ptr<VideoClipFeatures> features_ = std::make_shared<VideoClipFeatures>();
};

}  // namespace duzevuzuve
