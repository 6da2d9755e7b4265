#pragma once

#include <Eigen/Core>
#include <cmath>

// The matrices that the programs of a scene are given, all in one place: in which order they are
// multiplied is an agreement with the files.
namespace Vlm {

// For a unit square. Programs multiply the vertex by it, from the left; the system's own matrix is
// null for particles whose places are final.
inline Eigen::Matrix4f particleMatrix(const Eigen::Vector3f& position, float angle, float size,
                                      const Eigen::Matrix4f* system) {
    const float c = std::cos(angle) * size, s = std::sin(angle) * size;
    Eigen::Matrix4f matrix;
    matrix << c, -s, 0, 0,  //
        s, c, 0, 0,         //
        0, 0, 1, 0,         //
        position.x(), position.y(), position.z(), 1;
    return system ? Eigen::Matrix4f(*system * matrix) : matrix;
}

// For a square from -1 to 1. Programs multiply it by the vertex, as they do with the text's own.
inline Eigen::Matrix4f glyphMatrix(float x, float y, float halfWidth, float halfHeight) {
    Eigen::Matrix4f matrix = Eigen::Matrix4f::Identity();
    matrix.diagonal().head<2>() << halfWidth, halfHeight;
    matrix.col(3).head<2>() << x, y;
    return matrix;
}

inline Eigen::Matrix4f textMatrix(const Eigen::Matrix4f& first, const Eigen::Matrix4f& second) {
    return second * first;
}

// What places an object in the frame, when the host places the whole scene by a matrix of its own.
// The host's comes first: scenes that can be placed gather their parts in a canvas and draw that as
// one square, which its own matrix then enlarges, and may turn over, to fill the frame. What hosts
// ask for is measured for that; parts drawn without a canvas would be placed one by one.
inline Eigen::Matrix4f objectInFrame(const Eigen::Matrix4f& host, const Eigen::Matrix4f& object) {
    return host.transpose() * object;
}

}  // namespace Vlm
