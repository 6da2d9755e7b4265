#pragma once

#include <Eigen/Core>

#include "kestrom/graphics/GraphicMesh.h"
#include "kestrom/graphics/PosVertex.h"

namespace duzevuzuve {

// A rectangle around the origin.
class Rect3DMesh : public GraphicIndexMesh<Pos3DVertex> {
public:
    explicit Rect3DMesh(float halfWidth = 1, float halfHeight = 1);
};

// A box around the origin with round corners. Setting what it already has costs nothing.
class RoundBox3DMesh : public GraphicIndexMesh<Pos3DVertex> {
public:
    RoundBox3DMesh() { buildMesh(); }

    // aspect: width / height of the target, so that the corners come out round.
    void setBoxSize(const Eigen::Vector2f& halfSize, float aspect);
    void setRadiusBoarderScale(float cornerRadius, float borderScale);

private:
    void buildMesh();

    Eigen::Vector2f halfSize_ = Eigen::Vector2f::Zero();
    float aspect_ = 1;
    float cornerRadius_ = 0;
    float borderScale_ = 0;
};

}  // namespace duzevuzuve
