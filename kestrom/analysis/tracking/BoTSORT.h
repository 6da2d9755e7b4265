#pragma once

#include <cstdint>
#include <memory>
#include <opencv2/core.hpp>
#include <string>
#include <variant>
#include <vector>

#include "kestrom/analysis/tracking/ReIDModelNCNN.h"
#include "kestrom/analysis/tracking/association.h"

namespace botsort {

// What a detector found in a frame.
struct Detection {
    Box box;  // left, top, width, height in pixels
    int32_t classId = 0;
    float confidence = 0;
};

// Gives each object that a detector finds in the frames of a film an id that stays the same. One
// thread gives it all frames in order.
//
// Each frame's detections are matched with the objects known so far in three rounds: the sure ones
// with all objects, the unsure ones with those that were there a frame ago, and what is left of the
// sure ones with objects that have been seen once. The last ones of all begin new objects.
class BoTSORT {
public:
    // Settings, or the path of a file with them; std::runtime_error without either. Objects are
    // told apart by their looks, too, where the settings ask for that and there is a model.
    using Config = std::variant<std::monostate, TrackerParams, std::string>;
    explicit BoTSORT(const Config& config, std::shared_ptr<ReIDModelNCNN> model = nullptr);

    // The objects of this frame, which is blue, green and red with 8 bits each. Detections are
    // moved into it.
    TrackList track(std::vector<Detection>& detections, const cv::Mat& frame);

    // Lists in which no id comes twice; the first one's tracks stay.
    static TrackList _merge_track_lists(const TrackList& a, const TrackList& b);
    static TrackList _remove_from_list(const TrackList& list, const TrackList& unwanted);
    // Of two tracks in the same place that may be one object, the one that was followed for longer
    // stays.
    static void _remove_duplicate_tracks(TrackList& a, TrackList& b);

private:
    struct Found;  // by the rounds of one frame

    void _load_params_from_config(const TrackerParams& params);
    Found toTracks(std::vector<Detection>& detections, const cv::Mat& frame);
    Feature _extract_features(const cv::Mat& frame, const Box& box);
    AssociationData associate(const TrackList& tracks, const TrackList& detections, float limit);
    void proceed(const std::shared_ptr<Track>& track, const Track& detection, Found& found);
    void matchAll(const TrackList& pool, Found& found);
    void matchUnsure(const TrackList& pool, Found& found);
    void matchUnconfirmed(const TrackList& unconfirmed, Found& found);
    void beginTracks(Found& found);
    void sortLists(Found& found);

    bool useLooks_ = false;
    uint8_t maxTimeLost_ = 0;  // frames
    TrackerParams params_;

    uint32_t frameId_ = 0;  // the first one is 1
    TrackList tracked_, lost_;
    // From frame to frame, whatever their rate: the filter expects noise in each step, and would
    // take speeds in pixels a second for it.
    const bot_kalman::KalmanFilter filter_{1};
    std::shared_ptr<ReIDModelNCNN> model_;
};

// A tracker that tells objects apart by their looks, with the network from these two files. Null
// when it can't be loaded.
std::shared_ptr<BoTSORT> createBoTSORT(const std::string& paramPath, const std::string& binPath,
                                       int frameRate);

}  // namespace botsort
