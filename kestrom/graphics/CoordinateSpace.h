#pragma once

#include <Eigen/Core>
#include <algorithm>

// Three spaces place things on the canvas:
//   SCS (screen)      0..1, origin top-left, y down: points the application gives;
//   NCS (normalised) -1..1, origin centre, y up: positions, translations and quads;
//   GCS (GL texture)  0..1, origin bottom-left, y up: texture coordinates.
namespace duzevuzuve {

inline Eigen::Vector2f SCSToNCS(const Eigen::Vector2f& p) {
    return {float(2.0 * p.x() - 1.0), float(1.0 - 2.0 * p.y())};
}

inline Eigen::Vector2f NCSToSCS(const Eigen::Vector2f& p) {
    return {float((p.x() + 1.0) / 2.0), float((1.0 - p.y()) / 2.0)};
}

inline Eigen::Vector3f SCSToNCS(const Eigen::Vector3f& p) {
    const Eigen::Vector2f xy = SCSToNCS(Eigen::Vector2f(p.head<2>()));
    return {xy.x(), xy.y(), p.z()};
}

inline Eigen::Vector3f NCSToSCS(const Eigen::Vector3f& p) {
    const Eigen::Vector2f xy = NCSToSCS(Eigen::Vector2f(p.head<2>()));
    return {xy.x(), xy.y(), p.z()};
}

inline Eigen::Vector2f NCSToGCS(const Eigen::Vector3f& p) {
    return {(p.x() + 1.f) / 2.f, (p.y() + 1.f) / 2.f};
}

inline Eigen::Vector2f SCSToGCS(const Eigen::Vector2f& p) {
    return {p.x(), 1.f - p.y()};
}

// Size, in canvas heights, of a picture fitted into the canvas.
inline Eigen::Vector2f getStandardVideoSize(float videoAspect, float canvasAspect) {
    return {std::min(videoAspect, canvasAspect),
            videoAspect > canvasAspect ? canvasAspect / videoAspect : 1.f};
}

}  // namespace duzevuzuve
