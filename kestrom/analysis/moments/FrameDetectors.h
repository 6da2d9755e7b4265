#pragma once

#include <array>
#include <memory>
#include <vector>

#include "kestrom/analysis/moments/VideoClipFeatures.h"
#include "kestrom/media/filter/SafeFilter.h"

// What is measured in the sampled frames of one film. Each writes its own scores into the features,
// which must outlive it. One thread at a time.
namespace duzevuzuve {

class DetectCommon {
public:
    virtual ~DetectCommon() = default;
    virtual void detect(const AVFrame* frame) = 0;
};

class SceneDetector : public DetectCommon {
public:
    explicit SceneDetector(VideoClipFeatures& features);
    void detect(const AVFrame* frame) override;

private:
    VideoClipFeatures& features_;
    // Filter j of the n in bank n - 1 sees the samples j, j + n, j + 2n and so on.
    std::array<std::vector<std::unique_ptr<SafeFilter>>, 4> filters_;
    size_t count_ = 0;
};

class BlurDetector : public DetectCommon {
public:
    explicit BlurDetector(VideoClipFeatures& features) : features_(features) {}
    void detect(const AVFrame* frame) override;

private:
    VideoClipFeatures& features_;
    SafeFilter filter_{"blurdetect=block_width=32:block_height=32:block_pct=80"};
};

}  // namespace duzevuzuve
