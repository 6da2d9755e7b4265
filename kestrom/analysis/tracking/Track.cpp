/*
 * Keeps what is known about one object: its estimate, box, looks, class and stage of life. A
 * detection begins as a New track without an id; activate() gives it one along with a first
 * estimate, and from then on predict() moves it and update() corrects it with a matched detection.
 * The filter works on centres while box_ holds left and top, so these three methods derive box_
 * from the estimate as their last step. The filter is passed in on each call and has to be the
 * same kind throughout.
 */
#include "kestrom/analysis/tracking/Track.h"

#include <atomic>
#include <cmath>

namespace botsort {
namespace {

constexpr float kOldFeatureWeight = 0.9f;

}  // namespace

Track::Track(const Box& tlwh, float score, uint8_t class_id, const Feature* feature)
    : detectionBox_(tlwh), box_(tlwh), score_(score) {
    const float length = feature ? feature->norm() : 0;
    // Rejects zeros as well as features with infinite or undefined numbers, which can't be brought
    // to unit length.
    if (length > 0 && std::isfinite(length)) {
        _update_features(std::make_shared<Feature>(*feature / length));
    }
    _update_class_id(class_id, score);
}

int32_t Track::next_id() {
    static std::atomic<int32_t> last = 0;  // trackers on several threads never share an id
    return ++last;
}

void Track::activate(const KalmanFilterBase& filter, uint32_t frame_id) {
    id_ = next_id();
    estimate_ = filter.init(toCentre(detectionBox_));
    activated_ = frame_id == 1;
    // Has to be set before box_ is derived below, which for a New track would just copy the
    // detection's box.
    state_ = TrackState::Tracked;
    lastFrame_ = startFrame_ = frame_id;
    _update_tracklet_tlwh_inplace();
}

void Track::predict(const KalmanFilterBase& filter) {
    if (state_ != TrackState::Tracked) {
        // These are the speeds of width and height. Those of the centre, at 4 and 5, stay, so a
        // lost track moves on.
        estimate_.mean[6] = estimate_.mean[7] = 0;  // out of sight, it keeps its size
    }
    filter.predict(estimate_);
    _update_tracklet_tlwh_inplace();
}

void Track::multi_predict(const std::vector<std::shared_ptr<Track>>& tracks,
                          const KalmanFilterBase& filter) {
    for (const auto& track : tracks) track->predict(filter);
}

void Track::update(const KalmanFilterBase& filter, const Track& detection, uint32_t frame_id) {
    estimate_ = filter.update(estimate_, toCentre(detection.box_));
    // A detection without looks leaves the earlier ones in place. Otherwise both tracks share the
    // same unchanging feature.
    if (detection.currentFeature_) _update_features(detection.currentFeature_);
    activated_ = true;
    score_ = detection.score_;
    state_ = TrackState::Tracked;
    lastFrame_ = frame_id;
    _update_class_id(detection.classId_, detection.score_);
    _update_tracklet_tlwh_inplace();
}

void Track::re_activate(const KalmanFilterBase& filter, const Track& detection, uint32_t frame_id,
                        bool new_id) {
    update(filter, detection, frame_id);
    // Looks, class votes and the start frame live on under the new id.
    if (new_id) id_ = next_id();
}

void Track::apply_camera_motion(const Eigen::Matrix3f& motion) {
    // Turns and scales the centre only; size and speeds pass through the identity. The shift is
    // added to the mean alone, as moving everything by the same amount makes nothing less certain.
    Covariance turn = Covariance::Identity();
    turn.topLeftCorner<2, 2>() = motion.topLeftCorner<2, 2>();
    estimate_.mean = turn * estimate_.mean;
    estimate_.mean.head<2>() += motion.topRightCorner<2, 1>();
    estimate_.covariance = turn * estimate_.covariance * turn.transpose();
}

void Track::multi_gmc(const std::vector<std::shared_ptr<Track>>& tracks,
                      const Eigen::Matrix3f& motion) {
    for (const auto& track : tracks) track->apply_camera_motion(motion);
}

void Track::_update_features(std::shared_ptr<const Feature> feature) {
    currentFeature_ = std::move(feature);
    // The first feature is taken whole, since there is nothing to mix it with. Later ones count
    // for a tenth each, and the mix is brought back to unit length.
    if (!smoothFeature_) {
        smoothFeature_ = std::make_unique<Feature>(*currentFeature_);
        return;
    }
    *smoothFeature_ =
        kOldFeatureWeight * *smoothFeature_ + (1 - kOldFeatureWeight) * *currentFeature_;
    // Two opposite looks could cancel each other out.
    if (const float length = smoothFeature_->norm(); length > 0) *smoothFeature_ /= length;
}

// A class that is new here takes the vote at once; from then on, the one with most whole points has
// it, and the earlier one of equals.
void Track::_update_class_id(uint8_t class_id, float score) {
    bool known = false;
    int32_t most = 0;
    for (auto& [label, total] : classHistory_) {
        if (label == class_id) {
            total += score;
            known = true;
        }
        // Cutting off the fraction makes small leads harmless. Say class 2 has 0.9 + 0.8 = 1.7,
        // and class 5 then comes with 0.9 and takes the vote as new. With another 0.9 it has 1.8,
        // but both have 1 point, so class 2 gets the vote back.
        if (const auto points = static_cast<int32_t>(total); points > most) {
            most = points;
            classId_ = label;
        }
    }
    if (known) return;
    classHistory_.emplace_back(class_id, score);
    classId_ = class_id;
}

void Track::_update_tracklet_tlwh_inplace() {
    // A New track has an estimate of zeros, which would give an empty box at the origin.
    if (state_ == TrackState::New) {
        box_ = detectionBox_;
        return;
    }
    const Mean& mean = estimate_.mean;
    // The reverse of toCentre(): a centre at 50 with a width of 20 gives a left edge at 40.
    box_ = {mean[0] - mean[2] / 2, mean[1] - mean[3] / 2, mean[2], mean[3]};
}

}  // namespace botsort
