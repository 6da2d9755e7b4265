/*
 * Finds the scale by which a quad must grow about its anchor to hold the corners of a rectangle.
 * The constructor places the quad's corners and the anchor in the reference's plane. For each
 * reference corner, intersections finds where its line through the anchor crosses the outline, and
 * getCoverRefRectScale compares the distances.
 */
#include "kestrom/graphics/TwoRectNodesCalculator.h"

#include <algorithm>

namespace duzevuzuve {
namespace {

constexpr float kRounding = 1e-5f;
constexpr float kEdgeTolerance = 1e-4f;

}  // namespace

TwoRectNodesCalculator::TwoRectNodesCalculator(const Eigen::Vector3f& anchor,
                                               const AffineTransform& target,
                                               const Eigen::Vector2f& refCenter,
                                               const Eigen::Vector2f& refHalfSize)
    : anchor_((target * anchor).head<2>()) {
    const auto place = [&](float x, float y) -> Eigen::Vector2f {
        return (target * Eigen::Vector3f(x, y, 0.f)).head<2>();
    };
    // In order round the outline, so that each corner and the next, the last with the first, make
    // a side.
    target_ = {place(-1, -1), place(-1, 1), place(1, 1), place(1, -1)};

    const Eigen::Vector2f across(refHalfSize.x(), -refHalfSize.y());
    reference_ = {refCenter - refHalfSize, refCenter - across};
    // Around a common centre the opposite corners need the same scale.
    if (!refCenter.isZero(kRounding) || !anchor_.isZero(kRounding)) {
        reference_.insert(reference_.end(), {refCenter + refHalfSize, refCenter + across});
    }
}

float TwoRectNodesCalculator::getCoverRefRectScale() const {
    float scale = 1.f;
    for (const Eigen::Vector2f& corner : reference_) {
        const std::vector<Eigen::Vector2f> nodes = intersections(corner);
        const bool covered = std::ranges::any_of(
            nodes, [&](const auto& node) { return pointInLine(corner, anchor_, node); });
        if (covered) continue;
        for (const Eigen::Vector2f& node : nodes) {
            // With the anchor at 0, a corner at (2, 0.5) and a side at x = 1, the node is (1,
            // 0.25) and the ratio 2.
            scale = std::max(scale, (corner - anchor_).norm() / (node - anchor_).norm());
        }
    }
    return scale;
}

std::vector<Eigen::Vector2f> TwoRectNodesCalculator::intersections(
    const Eigen::Vector2f& corner) const {
    using Line = Eigen::Hyperplane<float, 2>;
    const Line ray = Line::Through(anchor_, corner);
    std::vector<Eigen::Vector2f> nodes;
    for (size_t i = 0; i < target_.size(); ++i) {
        const Eigen::Vector2f& from = target_[i];
        const Eigen::Vector2f& to = target_[(i + 1) % target_.size()];
        const Line edge = Line::Through(from, to);
        const Eigen::Vector2f node = ray.intersection(edge);
        // An edge that holds the anchor itself stays where it is however much the quad grows.
        if ((node - anchor_).norm() <= kEdgeTolerance) continue;
        // For nearly parallel lines Eigen returns just some point of the ray, so the distance to
        // the edge is checked too.
        if (edge.absDistance(node) <= kEdgeTolerance && pointInLine(node, from, to)) {
            nodes.push_back(node);
        }
    }
    return nodes;
}

bool pointInLine(const Eigen::Vector2f& p, const Eigen::Vector2f& a, const Eigen::Vector2f& b) {
    // Without this slack the box of a level side has no height, and rounding alone could put a
    // node outside.
    const Eigen::Array2f low = a.cwiseMin(b).array() - kRounding;
    const Eigen::Array2f high = a.cwiseMax(b).array() + kRounding;
    return (p.array() >= low).all() && (p.array() <= high).all();
}

}  // namespace duzevuzuve
