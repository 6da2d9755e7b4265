#pragma once

#include <memory>
#include <string>

#include "kestrom/analysis/tracking/NCNNInferenceEngine.h"
#include "kestrom/analysis/tracking/Track.h"
#include "kestrom/analysis/tracking/TrackerParams.h"

namespace botsort {

// Turns the picture of an object into a feature, by which the same object is known again.
class ReIDModelNCNN {
public:
    explicit ReIDModelNCNN(const ReIDParams& params);

    bool loadReIDModel(const std::string& paramPath, const std::string& binPath);
    // Zeros when the network gives no feature. The crop is blue, green and red with 8 bits each.
    Feature extract_features(const cv::Mat& crop);

    const std::string& distanceMetric() const { return distanceMetric_; }

private:
    inference_backend::NCNNInferenceEngine engine_;
    const std::string distanceMetric_;
};

// Null, and a line in the log, when the files or the settings can't be used.
std::shared_ptr<ReIDModelNCNN> createReIDModel(const ReIDParams& params,
                                               const std::string& paramPath,
                                               const std::string& binPath);

}  // namespace botsort
