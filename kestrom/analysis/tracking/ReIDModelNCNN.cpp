/*
 * Turns the crop of an object into a feature of fixed length by way of the inference engine.
 * createReIDModel() checks the paths and settings before it builds a model, and hands it out only
 * once its files are loaded, so extract_features() can then be called crop by crop. The distance
 * metric isn't used in the extraction; it is kept for the code that compares features.
 */
#include "kestrom/analysis/tracking/ReIDModelNCNN.h"

#include "kestrom/analysis/tracking/association.h"
#include "kestrom/core/FFmpeg.h"

namespace botsort {

ReIDModelNCNN::ReIDModelNCNN(const ReIDParams& params)
    : engine_({params.swapRB, params.input_layer_name, params.input_layer_dimensions,
               params.output_layer_names}),
      distanceMetric_(params.distance_metric) {}

bool ReIDModelNCNN::loadReIDModel(const std::string& paramPath, const std::string& binPath) {
    if (!engine_.load_model(paramPath, binPath)) {
        av_log(nullptr, AV_LOG_ERROR, "[BoTSORT][ReID_NCNN] Failed to initialize ReID model\n");
        return false;
    }
    av_log(nullptr, AV_LOG_INFO, "[BoTSORT][ReID_NCNN] ReID model initialized successfully\n");
    return true;
}

Feature ReIDModelNCNN::extract_features(const cv::Mat& crop) {
    const std::vector<std::vector<float>> outputs = engine_.forward(crop);
    const size_t size = outputs.empty() ? 0 : outputs[0].size();
    // Only the first output counts, and numbers beyond kFeatureSize are dropped. A shorter one
    // must not get here, because the map would read past its end. The return copies the numbers
    // before outputs goes away.
    if (size >= kFeatureSize) return Eigen::Map<const Feature>(outputs[0].data());
    av_log(nullptr, AV_LOG_WARNING,
           "[BoTSORT][ReID_NCNN] Unexpected output size from ncnn model. Got %zu, expected >= %d\n",
           size, kFeatureSize);
    // The constructor of Track drops a feature of length 0, so such an object has no looks instead
    // of false ones.
    return Feature::Zero();
}

std::shared_ptr<ReIDModelNCNN> createReIDModel(const ReIDParams& params,
                                               const std::string& paramPath,
                                               const std::string& binPath) {
    if (paramPath.empty() || binPath.empty()) {
        av_log(nullptr, AV_LOG_INFO, "[ReIDModel] ReID model setting is empty\n");
        return nullptr;
    }
    // Checked this early because embedding_distance() throws on a metric that it doesn't know.
    if (!isDistanceMetric(params.distance_metric)) {
        av_log(nullptr, AV_LOG_ERROR,
               "[BoTSORT] Invalid distance metric %s passed. Only 'euclidean' and 'cosine' are "
               "supported.\n",
               params.distance_metric.c_str());
        return nullptr;
    }
    // Height and width are read from the third and fourth entry; forward() would otherwise fail
    // anew for each crop.
    if (params.input_layer_dimensions.size() < 4) {
        av_log(nullptr, AV_LOG_ERROR, "[ReIDModel] the input needs four dimensions\n");
        return nullptr;
    }
    av_log(nullptr, AV_LOG_INFO, "[ReIDModel] Loading NCNN ReID model:\n");
    av_log(nullptr, AV_LOG_INFO, "[ReIDModel]   param: %s\n", paramPath.c_str());
    av_log(nullptr, AV_LOG_INFO, "[ReIDModel]   bin: %s\n", binPath.c_str());
    auto model = std::make_shared<ReIDModelNCNN>(params);
    return model->loadReIDModel(paramPath, binPath) ? model : nullptr;
}

}  // namespace botsort
