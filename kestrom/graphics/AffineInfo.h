#pragma once

#include <Eigen/Geometry>

namespace duzevuzuve {

using AffineTransform = Eigen::Transform<float, 3, Eigen::Affine>;

// How a layer is placed: about which of its points, turned, scaled and moved by how much.
struct AffineInfo {
    Eigen::Vector2f anchor{0.5f, 0.5f};        // SCS point of the layer's own quad
    Eigen::Vector3f translate{0.f, 0.f, 0.f};  // NCS
    float translateScale = 1.f;
    Eigen::Vector2f scale{1.f, 1.f};
    Eigen::Vector4f rotate{0.f, 0.f, 0.f, 1.f};  // quaternion x, y, z, w; else degrees, axis
    bool isQuaternion = true;

    static const AffineInfo& getDefaultAffineInfo();

    void applyScale(AffineTransform& transform) const;
    void applyRotate(AffineTransform& transform) const;
    void applyTranslate(AffineTransform& transform, const Eigen::Vector3f& factor) const;
};

}  // namespace duzevuzuve
