/*
 * Builds flat meshes around the origin as indexed triangles. The box keeps its size, aspect,
 * radius and border, and its setters rebuild the whole mesh when one of them changes.
 */
#include "kestrom/graphics/ShapeMesh.h"

#include <cmath>
#include <numbers>

namespace duzevuzuve {

Rect3DMesh::Rect3DMesh(float halfWidth, float halfHeight) {
    const float w = halfWidth, h = halfHeight;
    updateVertices({{w, h, 0}, {-w, h, 0}, {-w, -h, 0}, {w, -h, 0}}, {0, 1, 2, 0, 2, 3});
}

void RoundBox3DMesh::setBoxSize(const Eigen::Vector2f& halfSize, float aspect) {
    if (halfSize.isApprox(halfSize_) && aspect == aspect_) return;
    halfSize_ = halfSize;
    aspect_ = aspect;
    buildMesh();
}

void RoundBox3DMesh::setRadiusBoarderScale(float cornerRadius, float borderScale) {
    if (cornerRadius == cornerRadius_ && borderScale == borderScale_) return;
    cornerRadius_ = cornerRadius;
    borderScale_ = borderScale;
    buildMesh();
}

void RoundBox3DMesh::buildMesh() {
    constexpr int kSegments = 128;
    const float inset = cornerRadius_ + borderScale_;
    // Multiplying by aspect measures x in units of height, where corners are round. With half
    // width 0.5, aspect 2 and inset 0.2, the centre lies at (1 - 0.2) / 2 = 0.4. The limit of 0
    // keeps the centres from crossing over when the inset exceeds the box.
    const float centerX = std::max((halfSize_.x() * aspect_ - inset) / aspect_, 0.f);
    const float centerY = std::max(halfSize_.y() - inset, 0.f);

    // A fan around the origin; the outline runs clockwise from the top of the right-hand corner.
    std::vector<Pos3DVertex> vertices{{0, 0, 0}};
    std::vector<uint16_t> indices;
    for (int i = 0; i < kSegments; ++i) {
        const auto angle = float(i * 2 * std::numbers::pi / kSegments);
        // Each corner gets 32 points; the straight sides arise between the last point of one
        // quarter and the first of the next.
        const int quarter = i * 4 / kSegments;
        const float x = quarter < 2 ? centerX : -centerX;
        const float y = quarter == 0 || quarter == 3 ? centerY : -centerY;
        vertices.push_back({x + std::sin(angle) * cornerRadius_ / aspect_,
                            y + std::cos(angle) * cornerRadius_, 0});
        // Vertex 0 is the centre, so outline point i is vertex i + 1; the last triangle joins 128
        // to 1.
        indices.insert(indices.end(), {0, uint16_t(i + 1), uint16_t((i + 1) % kSegments + 1)});
    }
    updateVertices(std::move(vertices), std::move(indices));
}

}  // namespace duzevuzuve
