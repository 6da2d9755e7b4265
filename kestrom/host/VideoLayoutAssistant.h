#pragma once

#include <vector>

#include "kestrom/graphics/AffineInfo.h"

namespace duzevuzuve {

enum class LayoutMode { Fit = 0, Cover = 1, Custom = 2 };

// Where a clip sits on the canvas, for the editing interface: the scale that makes the turned clip
// fit or cover, and the way from a touched point to the clip's own picture and back.
class VideoLayoutAssistant {
public:
    void changeAspect(float canvasAspect, float videoAspect);
    void changeLayoutMode(LayoutMode mode);
    void changeRotate(double degrees);

    // These three leave the computed layouts for the custom one.
    void changeScale(const Eigen::Vector2f& scale);
    void changeScaleAtCenter(const Eigen::Vector2f& scale, const Eigen::Vector3f& center,
                             bool isNCS);
    void changePosition(const Eigen::Vector3f& position, bool isNCS);

    double getRotate() const { return rotate_; }
    const Eigen::Vector2f& getScale();
    const Eigen::Vector3f& getPosition();  // NCS

    // From the clip's picture to the canvas, or back when inverse. The results are in SCS.
    std::vector<Eigen::Vector3f> screenVideoPointExchange(
        bool inverse, const std::vector<Eigen::Vector3f>& points, bool isNCS);

private:
    void updateScalePosition();
    float calFitScale(const AffineTransform& clip) const;

    bool dirty_ = false;
    float canvasAspect_ = 1.f;
    float videoAspect_ = 1.f;
    LayoutMode mode_ = LayoutMode::Fit;
    double rotate_ = 0.0;  // degrees, clockwise
    Eigen::Vector2f scale_{1.f, 1.f};
    Eigen::Vector3f position_{0.f, 0.f, 0.f};
};

}  // namespace duzevuzuve
