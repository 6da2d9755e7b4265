#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "kestrom/analysis/tracking/KalmanFilter.h"

namespace botsort {

// How an object looks, in numbers: the nearer two of them, the more alike.
constexpr int kFeatureSize = 512;
using Feature = Eigen::Vector<float, kFeatureSize>;

enum class TrackState { New, Tracked, Lost, LongLost, Removed };

// An object that is followed from frame to frame. Each detection of a frame is one, too, until it
// has been matched: it stays New. Boxes are left, top, width and height in pixels.
//
//     New --activate--> Tracked --mark_lost--> Lost --mark_removed--> Removed
//                          ^------re_activate-----'
class Track {
public:
    // Without a feature, or with one that says nothing, the object has no looks.
    Track(const Box& tlwh, float score, uint8_t class_id, const Feature* feature);

    // Starts to follow it, under a new id. After the first frame, one more update has to confirm
    // it.
    void activate(const KalmanFilterBase& filter, uint32_t frame_id);
    // Guesses where it is in the next frame.
    void predict(const KalmanFilterBase& filter);
    static void multi_predict(const std::vector<std::shared_ptr<Track>>& tracks,
                              const KalmanFilterBase& filter);
    // It was found there, after the last frame or after being lost.
    void update(const KalmanFilterBase& filter, const Track& detection, uint32_t frame_id);
    void re_activate(const KalmanFilterBase& filter, const Track& detection, uint32_t frame_id,
                     bool new_id = false);
    // It began on the spot of another one: the detector may have found one object twice.
    void mark_double() { double_ = true; }
    void mark_lost() { state_ = TrackState::Lost; }
    void mark_long_lost() { state_ = TrackState::LongLost; }
    void mark_removed() { state_ = TrackState::Removed; }

    // The camera has moved: where things were and where they are now, 3 x 3.
    void apply_camera_motion(const Eigen::Matrix3f& motion);
    static void multi_gmc(const std::vector<std::shared_ptr<Track>>& tracks,
                          const Eigen::Matrix3f& motion);

    bool isActivated() const { return activated_; }
    bool isDouble() const { return double_; }
    int32_t id() const { return id_; }  // 0 until it is activated
    TrackState state() const { return state_; }
    uint32_t end_frame() const { return lastFrame_; }
    uint32_t start_frame() const { return startFrame_; }
    const Box& get_tlwh() const { return box_; }
    float get_score() const { return score_; }
    uint8_t get_class_id() const { return classId_; }
    const Estimate& estimate() const { return estimate_; }
    // Of unit length; null when it has none. The smooth one is a mean over the last frames.
    const Feature* currentFeature() const { return currentFeature_.get(); }
    const Feature* smoothFeature() const { return smoothFeature_.get(); }

private:
    static int32_t next_id();
    void _update_features(std::shared_ptr<const Feature> feature);
    void _update_class_id(uint8_t class_id, float score);
    void _update_tracklet_tlwh_inplace();

    bool activated_ = false;
    bool double_ = false;
    int32_t id_ = 0;
    TrackState state_ = TrackState::New;
    uint32_t lastFrame_ = 0;
    uint32_t startFrame_ = 0;
    Box detectionBox_;
    std::shared_ptr<const Feature> currentFeature_;
    std::unique_ptr<Feature> smoothFeature_;
    Estimate estimate_;
    Box box_;
    std::vector<std::pair<uint8_t, float>> classHistory_;  // each with the sum of its scores
    float score_;
    uint8_t classId_ = 0;
};

// Left, top, width and height as the filters want them.
inline Box toCentre(const Box& tlwh) {
    return {tlwh[0] + tlwh[2] / 2, tlwh[1] + tlwh[3] / 2, tlwh[2], tlwh[3]};
}

}  // namespace botsort
