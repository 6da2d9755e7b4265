/*
 * Turns a crop rectangle, a rotation and an aspect into one matrix for drawing the frame. Each
 * setter returns early if nothing changed and otherwise has adjustCutInfo rebuild the matrix, so
 * the getters need no update call.
 */
#include "kestrom/graphics/VideoCutInfoCalculator.h"

#include "kestrom/graphics/Camera.h"
#include "kestrom/graphics/CoordinateSpace.h"
#include "kestrom/graphics/TwoRectNodesCalculator.h"

namespace duzevuzuve {
namespace {

constexpr float kSameValue = 1e-5f;

}  // namespace

void VideoCutInfoCalculator::setViewPort(const Eigen::Vector2f& origin,
                                         const Eigen::Vector2f& size) {
    const Eigen::Vector2f zero = Eigen::Vector2f::Zero(), one = Eigen::Vector2f::Ones();
    const Eigen::Vector2f inside = origin.cwiseMax(zero).cwiseMin(one);
    // The size is limited to what the corner leaves: origin (0.25, 0.5) with size (1, 0.4) gives
    // (0.75, 0.4).
    const Eigen::Vector2f room = size.cwiseMax(zero).cwiseMin(one - inside);
    if (origin_.isApprox(inside, kSameValue) && size_.isApprox(room, kSameValue)) return;
    origin_ = inside;
    size_ = room;
    adjustCutInfo();
}

void VideoCutInfoCalculator::setRotateXYZ(const Eigen::Vector3f& degrees) {
    // isApprox is relative to the smaller vector, so any turn away from zero gets past this.
    if (rotate_.isApprox(degrees, kSameValue)) return;
    rotate_ = degrees;
    adjustCutInfo();
}

void VideoCutInfoCalculator::setVideoAspect(float aspect) {
    if (videoAspect_ == aspect) return;
    videoAspect_ = aspect;
    adjustCutInfo();
}

void VideoCutInfoCalculator::adjustCutInfo() {
    active_ =
        !(origin_.isZero(kSameValue) && size_.isOnes(kSameValue) && rotate_.isZero(kSameValue));
    if (!active_) {
        matrix_.setIdentity();
        return;
    }

    using Eigen::AngleAxisf, Eigen::Vector3f;
    AffineTransform model(AngleAxisf(Camera::radians(-rotate_.z()), Vector3f::UnitZ()) *
                          AngleAxisf(Camera::radians(-rotate_.y()), Vector3f::UnitY()) *
                          AngleAxisf(Camera::radians(-rotate_.x()), Vector3f::UnitX()));
    // Acts on the quad before the rotation, so the frame turns in its true shape and isn't skewed.
    model.scale(Vector3f(videoAspect_, 1.f, 1.f));

    const Eigen::Vector2f toHeights(videoAspect_, 1.f);
    const Eigen::Vector2f center =
        SCSToNCS(Eigen::Vector2f(origin_ + size_ / 2.f)).cwiseProduct(toHeights);
    // In units of half the frame's height: at aspect 2, a size of (0.5, 0.5) gives half sides of
    // (1, 0.5).
    const Eigen::Vector2f half = size_.cwiseProduct(toHeights);
    const float cover =
        TwoRectNodesCalculator(Vector3f::Zero(), model, center, half).getCoverRefRectScale();
    model.scale(Vector3f(cover, cover, 1.f));

    // Maps the crop rectangle to the whole view.
    matrix_ = Camera::ortho(center.x() - half.x(), center.x() + half.x(), center.y() - half.y(),
                            center.y() + half.y()) *
              model.matrix();
}

}  // namespace duzevuzuve
