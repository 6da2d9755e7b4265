#pragma once

#include <array>
#include <vector>

#include "kestrom/graphics/AffineInfo.h"

namespace duzevuzuve {

// How much must a placed quad grow about its anchor until it covers a reference rectangle?
// Only x and y count.
class TwoRectNodesCalculator {
public:
    // The target is the unit quad under `target`; `anchor` lies in the quad's own coordinates.
    TwoRectNodesCalculator(const Eigen::Vector3f& anchor, const AffineTransform& target,
                           const Eigen::Vector2f& refCenter, const Eigen::Vector2f& refHalfSize);

    // 1 when it covers the rectangle already; never less.
    float getCoverRefRectScale() const;

private:
    // Where the line from the anchor through a reference corner meets the target's outline.
    std::vector<Eigen::Vector2f> intersections(const Eigen::Vector2f& corner) const;

    Eigen::Vector2f anchor_;
    std::array<Eigen::Vector2f, 4> target_;
    std::vector<Eigen::Vector2f> reference_;
};

// Whether p lies in the box that a and b span, give or take a rounding error.
bool pointInLine(const Eigen::Vector2f& p, const Eigen::Vector2f& a, const Eigen::Vector2f& b);

}  // namespace duzevuzuve
