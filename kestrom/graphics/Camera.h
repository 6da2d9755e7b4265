#pragma once

#include <Eigen/Core>

namespace duzevuzuve {

// Projection, view and rotation matrices.
struct Camera {
    static float radians(float degrees);

    // For flat layouts: depth is only scaled down, so that turned quads aren't clipped.
    static Eigen::Matrix4f ortho(float left, float right, float bottom, float top);
    static Eigen::Matrix4f ortho(float left, float right, float bottom, float top, float near,
                                 float far);
    static Eigen::Matrix4f frustum(float left, float right, float bottom, float top, float near,
                                   float far);

    // The vertical field of view is in radians.
    static Eigen::Matrix4f perspective(float fieldOfView, float aspect, float near, float far);
    static Eigen::Matrix4f lookAt(const Eigen::Vector3f& eye, const Eigen::Vector3f& center,
                                  const Eigen::Vector3f& up);

    // Degrees about x, y and z.
    static Eigen::Matrix4f RotateEuler(float x, float y, float z);
};

}  // namespace duzevuzuve
