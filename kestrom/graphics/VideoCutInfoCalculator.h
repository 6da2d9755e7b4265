#pragma once

#include <Eigen/Core>

namespace duzevuzuve {

// The view of a frame that is cropped and turned in space: the frame, enlarged until no border
// shows, seen through the crop rectangle.
class VideoCutInfoCalculator {
public:
    // SCS corner and size; what lies outside the frame is cut off.
    void setViewPort(const Eigen::Vector2f& origin, const Eigen::Vector2f& size);
    void setRotateXYZ(const Eigen::Vector3f& degrees);
    void setVideoAspect(float aspect);

    // False while the view is the frame as it is.
    bool isCutActive() const { return active_; }
    const Eigen::Vector2f& getViewPortSize() const { return size_; }
    const Eigen::Matrix4f& getMatrix() const { return matrix_; }

private:
    void adjustCutInfo();

    float videoAspect_ = 1.f;
    Eigen::Vector2f origin_{0.f, 0.f};
    Eigen::Vector2f size_{1.f, 1.f};
    Eigen::Vector3f rotate_{0.f, 0.f, 0.f};
    bool active_ = false;
    Eigen::Matrix4f matrix_ = Eigen::Matrix4f::Identity();
};

}  // namespace duzevuzuve
