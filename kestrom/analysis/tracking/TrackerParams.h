#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What the tracker and the network that tells objects apart can be told, by code or by an INI file.
// A file that can't be read throws a std::runtime_error; what it leaves out keeps these values.
namespace botsort {

struct TrackerParams {
    bool enable_reid = false;
    float track_high_thresh = 0.6f;   // detections from here on are looked at first,
    float track_low_thresh = 0.1f;    // and those up to here never
    float new_track_thresh = 0.7f;    // from here on one may begin a track
    int64_t track_buffer = 30;        // frames that a lost track is remembered, at 30 a second
    float match_thresh = 0.7f;        // the most that a pair may cost
    float proximity_thresh = 0.5f;    // boxes farther apart can't belong together by their looks
    float appearance_thresh = 0.25f;  // nor can things that look more different
    int64_t frame_rate = 30;
    float lambda = 0.985f;  // how much looks weigh against motion

    static TrackerParams load_config(const std::string& path);  // section [BoTSORT]
};

struct ReIDParams {
    int64_t gpu_id = 0;  // this and the numbers below mean nothing to a network on the CPU
    std::string distance_metric = "euclidean";
    int64_t trt_logging_level = 1;
    int64_t batch_size = 1;
    std::string input_layer_name;
    std::vector<int32_t> input_layer_dimensions;  // pictures, channels, height, width
    std::vector<std::string> output_layer_names;
    bool enable_fp16 = true;
    bool enable_tf32 = true;
    bool swapRB = false;  // pictures come with blue first; the network wants red first

    static ReIDParams load_config(const std::string& path);  // section [ReID]
};

}  // namespace botsort
