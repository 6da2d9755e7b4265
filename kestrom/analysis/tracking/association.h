#pragma once

#include <Eigen/Core>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "kestrom/analysis/tracking/Track.h"

// What it costs to say that a track goes on with a detection, and which pairs cost least together.
namespace botsort {

using TrackList = std::vector<std::shared_ptr<Track>>;

using CostMatrix = Eigen::MatrixXf;  // a row for each track, a column for each detection

struct MaskedCost {
    CostMatrix cost;
    CostMatrix mask;  // 1 for pairs that can't be, else 0
};

// 0 for boxes that cover each other, 1 for those that don't touch.
CostMatrix iou_distance(const TrackList& tracks, const TrackList& detections);
MaskedCost iou_distance(const TrackList& tracks, const TrackList& detections, float max_distance);

// How differently they look. The metric is "euclidean" or "cosine", anything else throws a
// std::invalid_argument. Where one of them has no looks, the pair is masked.
bool isDistanceMetric(const std::string& metric);
MaskedCost embedding_distance(const TrackList& tracks, const TrackList& detections,
                              float max_distance, const std::string& metric);

// Detections that the detector is less sure of cost more.
void fuse_score(CostMatrix& cost, const TrackList& detections);

// Adds how far a detection is from where the track was expected; too far costs infinitely much.
void fuse_motion(const KalmanFilterBase& filter, CostMatrix& cost, const TrackList& tracks,
                 const TrackList& detections, float lambda);

// The lower of both costs. With looks, `proximity` forbids their costs and not those of the boxes;
// an empty matrix stands for no looks.
CostMatrix fuse_iou_with_emb(CostMatrix iou, MaskedCost looks, const CostMatrix& proximity);

struct AssociationData {
    std::vector<std::pair<int, int>> matches;  // track, detection
    std::vector<int> unmatchedTracks;
    std::vector<int> unmatchedDetections;
};

// No pair that costs more than the limit is ever matched.
AssociationData linear_assignment(const CostMatrix& cost, float thresh);

}  // namespace botsort
