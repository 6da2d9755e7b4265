/*
 * Builds matrices for column vectors, in OpenGL's convention: the camera looks along negative z
 * and depth ends up between -1 and 1. The longer ortho() refines the flat one, and perspective()
 * reduces to a symmetric frustum().
 */
#include "kestrom/graphics/Camera.h"

#include <Eigen/Geometry>
#include <cmath>
#include <numbers>

namespace duzevuzuve {

float Camera::radians(float degrees) {
    return float(degrees * std::numbers::pi / 180.0);
}

Eigen::Matrix4f Camera::ortho(float left, float right, float bottom, float top) {
    Eigen::Matrix4f m = Eigen::Matrix4f::Identity();
    m(0, 0) = 2.f / (right - left);
    m(1, 1) = 2.f / (top - bottom);
    // A depth of 500 becomes 0.5, so content stays unclipped up to 1000 either way.
    m(2, 2) = 0.001f;
    m(0, 3) = -(right + left) / (right - left);
    m(1, 3) = -(top + bottom) / (top - bottom);
    return m;
}

Eigen::Matrix4f Camera::ortho(float left, float right, float bottom, float top, float near,
                              float far) {
    Eigen::Matrix4f m = ortho(left, right, bottom, top);
    // Replaces the flat depth scale. With near 1 and far 3, z = -1 maps to -1 and z = -3 to 1.
    m(2, 2) = -2.f / (far - near);
    m(2, 3) = -(far + near) / (far - near);
    return m;
}

Eigen::Matrix4f Camera::frustum(float left, float right, float bottom, float top, float near,
                                float far) {
    Eigen::Matrix4f m = Eigen::Matrix4f::Zero();
    m(0, 0) = 2.f * near / (right - left);
    m(1, 1) = 2.f * near / (top - bottom);
    m(0, 2) = (right + left) / (right - left);
    m(1, 2) = (top + bottom) / (top - bottom);
    m(2, 2) = (near + far) / (near - far);
    m(2, 3) = 2.f * far * near / (near - far);
    // Puts -z into w, so the division by w shrinks things with their distance.
    m(3, 2) = -1.f;
    return m;
}

Eigen::Matrix4f Camera::perspective(float fieldOfView, float aspect, float near, float far) {
    // At 90 degrees the tangent is 1 and top equals near.
    const float top = near * float(std::tan(fieldOfView / 2.0));
    return frustum(-top * aspect, top * aspect, -top, top, near, far);
}

Eigen::Matrix4f Camera::lookAt(const Eigen::Vector3f& eye, const Eigen::Vector3f& center,
                               const Eigen::Vector3f& up) {
    const Eigen::Vector3f forward = (center - eye).normalized();
    // up must not be parallel to the view direction, or the cross product is zero and gives no
    // side.
    const Eigen::Vector3f side = forward.cross(up).normalized();
    Eigen::Matrix4f m = Eigen::Matrix4f::Identity();
    m.block<1, 3>(0, 0) = side;
    m.block<1, 3>(1, 0) = side.cross(forward);
    m.block<1, 3>(2, 0) = -forward;
    // Rotates the eye's position and negates it, so that the eye lands at the origin.
    m.topRightCorner<3, 1>() = -m.topLeftCorner<3, 3>() * eye;
    return m;
}

Eigen::Matrix4f Camera::RotateEuler(float x, float y, float z) {
    using Eigen::AngleAxisf, Eigen::Vector3f;
    const Eigen::Matrix3f turn =
        (AngleAxisf(radians(x), Vector3f::UnitX()) * AngleAxisf(radians(y), Vector3f::UnitY()) *
         AngleAxisf(radians(z), Vector3f::UnitZ()))
            .toRotationMatrix();
    Eigen::Matrix4f m = Eigen::Matrix4f::Identity();
    // The transpose of a rotation is its inverse, so angles run the other way: 90 degrees about z
    // takes (1, 0, 0) to (0, -1, 0).
    m.topLeftCorner<3, 3>() = turn.transpose();
    return m;
}

}  // namespace duzevuzuve
