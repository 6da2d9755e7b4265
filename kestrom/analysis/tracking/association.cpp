/*
 * Works out what it costs to pair tracks with detections and then picks the pairs. In each matrix
 * a row is a track and a column a detection, in the order of the lists passed in, and the indices
 * in the result refer to those same lists. Costs start from the overlap of boxes or from looks,
 * the fuse functions mix in scores, motion or the other cost, and linear_assignment() settles the
 * outcome. Matrices that are combined must therefore come from the same two lists.
 */
#include "kestrom/analysis/tracking/association.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>

#include "kestrom/analysis/tracking/lapjv.h"

namespace botsort {
namespace {

// 95 of 100 measurements of four numbers are nearer, in squared standard deviations.
constexpr double kGate = 9.4877;

constexpr const char* kEuclidean = "euclidean";
constexpr const char* kCosine = "cosine";

// Boxes cover the pixels at both of their ends.
float overlap(const Box& a, const Box& b) {
    // Index 0 goes with 2 for the horizontal side and 1 with 3 for the vertical one. Boxes from 0
    // to 9 and from 5 to 14 share the pixels 5 to 9, so 9 - 5 + 1 = 5. If both are 10 high in the
    // same rows, the overlap is 50 / (100 + 100 - 50), a third.
    const auto common = [&](int at, int size) {
        return std::max(0.f,
                        std::min(a[at] + a[size], b[at] + b[size]) - std::max(a[at], b[at]) + 1);
    };
    const auto area = [](const Box& box) { return (box[2] + 1) * (box[3] + 1); };
    const float both = common(0, 2) * common(1, 3);
    return both / (area(a) + area(b) - both);
}

template <typename Value>
CostMatrix forEachPair(const TrackList& tracks, const TrackList& detections, Value value) {
    CostMatrix result(tracks.size(), detections.size());
    for (size_t i = 0; i < tracks.size(); ++i) {
        for (size_t j = 0; j < detections.size(); ++j) {
            result(i, j) = value(*tracks[i], *detections[j]);
        }
    }
    return result;
}

CostMatrix above(const CostMatrix& cost, float limit) {
    // A mask of 1 for forbidden and 0 for allowed. A cost equal to the limit is still allowed.
    return (cost.array() > limit).cast<float>();
}

}  // namespace

CostMatrix iou_distance(const TrackList& tracks, const TrackList& detections) {
    return forEachPair(tracks, detections, [](const Track& track, const Track& detection) {
        return 1 - overlap(track.get_tlwh(), detection.get_tlwh());
    });
}

MaskedCost iou_distance(const TrackList& tracks, const TrackList& detections, float max_distance) {
    const CostMatrix cost = iou_distance(tracks, detections);
    return {cost, above(cost, max_distance)};
}

bool isDistanceMetric(const std::string& metric) {
    return metric == kEuclidean || metric == kCosine;
}

MaskedCost embedding_distance(const TrackList& tracks, const TrackList& detections,
                              float max_distance, const std::string& metric) {
    if (!isDistanceMetric(metric)) {
        throw std::invalid_argument("no distance metric: " + metric);
    }
    const bool euclidean = metric == kEuclidean;
    const CostMatrix cost =
        forEachPair(tracks, detections, [&](const Track& track, const Track& detection) {
            const Feature *a = track.smoothFeature(), *b = detection.currentFeature();
            // Infinity is above any finite limit, so a pair without looks ends up in the mask.
            if (!a || !b) return std::numeric_limits<float>::infinity();
            if (euclidean) return (*a - *b).norm();
            // The small addend prevents a division by zero, and the maximum stops rounding from
            // pushing the cost of equal looks below 0.
            return std::max(0.f, 1 - a->dot(*b) / (a->norm() * b->norm() + 0.00001f));
        });
    return {cost, above(cost, max_distance)};
}

void fuse_score(CostMatrix& cost, const TrackList& detections) {
    for (Eigen::Index j = 0; j < cost.cols(); ++j) {
        // Scales the likeness, not the cost, so doubtful detections get dearer: a cost of 0.2 with
        // a score of 0.5 becomes 1 - 0.8 * 0.5 = 0.6.
        cost.col(j) = 1 - (1 - cost.col(j).array()) * detections[j]->get_score();
    }
}

void fuse_motion(const KalmanFilterBase& filter, CostMatrix& cost, const TrackList& tracks,
                 const TrackList& detections, float lambda) {
    std::vector<Box> measurements;
    for (const auto& detection : detections) {
        measurements.push_back(toCentre(detection->get_tlwh()));
    }
    for (size_t i = 0; i < tracks.size(); ++i) {
        const std::vector<float> distances =
            filter.gating_distance(tracks[i]->estimate(), measurements);
        for (size_t j = 0; j < distances.size(); ++j) {
            // Stays infinite through the next line as long as lambda is above 0. Within the gate,
            // a cost of 0.2 and a distance of 4 with a lambda of 0.985 give 0.197 + 0.06 = 0.257.
            if (distances[j] > kGate) cost(i, j) = std::numeric_limits<float>::infinity();
            cost(i, j) = lambda * cost(i, j) + (1 - lambda) * distances[j];
        }
    }
}

CostMatrix fuse_iou_with_emb(CostMatrix iou, MaskedCost looks, const CostMatrix& proximity) {
    // Without looks to compare, the overlap decides alone, and pairs too far apart get the full
    // cost of 1.
    if (looks.cost.size() == 0) return (proximity.array() != 0).select(1.f, iou);
    // An expression that is worked out where it is used, so the mask and proximity have to stay
    // unchanged until then.
    const auto forbidden = proximity.array() != 0 || looks.mask.array() != 0;
    looks.cost = forbidden.select(1.f, looks.cost).eval();
    // The lower cost wins, so looks can only help a pair. Looks of 0.1 beat an overlap cost of
    // 0.4, but forbidden ones count as 1 and leave the 0.4.
    return (looks.cost.array() < iou.array()).select(looks.cost, iou);
}

AssociationData linear_assignment(const CostMatrix& cost, float thresh) {
    AssociationData result;
    const std::vector<int> columns = lapjv(cost, thresh);
    // Sized by the columns, not by the matches, so detections are also reported as unmatched when
    // there are no tracks.
    std::vector<bool> matched(cost.cols(), false);
    for (int i = 0; i < static_cast<int>(columns.size()); ++i) {
        // A negative column means that the track got no detection.
        if (columns[i] < 0) {
            result.unmatchedTracks.push_back(i);
        } else {
            result.matches.emplace_back(i, columns[i]);
            matched[columns[i]] = true;
        }
    }
    for (int j = 0; j < static_cast<int>(matched.size()); ++j) {
        if (!matched[j]) result.unmatchedDetections.push_back(j);
    }
    return result;
}

}  // namespace botsort
