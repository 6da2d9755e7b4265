/*
 * Stands between the app and the engine's layout object, which holds all the state. Aspects,
 * angles, scales and positions are checked with areNumbers() on the way in; a call that fails the
 * check changes nothing. Vectors are turned into Eigen's types for the engine and back again for
 * the caller.
 */
#include "kestrom/app/UxVideoLayoutAssistant.h"

#include "kestrom/app/Numbers.h"
#include "kestrom/host/VideoLayoutAssistant.h"

namespace {

Eigen::Vector2f toEigen(const UxVec2& v) {
    return {v.x, v.y};
}
Eigen::Vector3f toEigen(const UxVec3& v) {
    return {v.x, v.y, v.z};
}
UxVec3 fromEigen(const Eigen::Vector3f& v) {
    return {v.x(), v.y(), v.z()};
}

}  // namespace

UxVideoLayoutAssistant::UxVideoLayoutAssistant()
    : assistance_(std::make_unique<duzevuzuve::VideoLayoutAssistant>()) {}

// Defined here because the header only declares the engine's class, and unique_ptr can't delete an
// incomplete type.
UxVideoLayoutAssistant::~UxVideoLayoutAssistant() = default;

void UxVideoLayoutAssistant::setCanvasVideoAspect(float canvasAspect, float videoAspect) {
    if (areNumbers(canvasAspect, videoAspect)) assistance_->changeAspect(canvasAspect, videoAspect);
}

void UxVideoLayoutAssistant::changeLayoutMode(int mode) {
    // The number is cast as it comes, so callers must keep to the modes that the header lists.
    assistance_->changeLayoutMode(duzevuzuve::LayoutMode(mode));
}

void UxVideoLayoutAssistant::changeRotate(double degrees) {
    if (areNumbers(degrees)) assistance_->changeRotate(degrees);
}

void UxVideoLayoutAssistant::changeScale(const UxVec2& scale) {
    if (areNumbers(scale.x, scale.y)) assistance_->changeScale(toEigen(scale));
}

void UxVideoLayoutAssistant::changeScaleAtCenter(const UxVec2& scale, const UxVec3& center,
                                                 bool ncs) {
    // Scale and centre belong to one change: a single bad part drops the whole call.
    if (areNumbers(scale.x, scale.y, center.x, center.y, center.z))
        assistance_->changeScaleAtCenter(toEigen(scale), toEigen(center), ncs);
}

void UxVideoLayoutAssistant::changePosition(const UxVec3& position, bool ncs) {
    if (areNumbers(position.x, position.y, position.z))
        assistance_->changePosition(toEigen(position), ncs);
}

void UxVideoLayoutAssistant::changeAffine(double degrees, const UxVec2& scale,
                                          const UxVec3& position, bool ncs) {
    // Each step checks its own values. With a scale of (NaN, 1) the scale stays as it was, while
    // the angle and the position still change.
    changeRotate(degrees);
    changeScale(scale);
    changePosition(position, ncs);
}

double UxVideoLayoutAssistant::getRotate() const {
    return assistance_->getRotate();
}

UxVec2 UxVideoLayoutAssistant::getScale() const {
    const Eigen::Vector2f scale = assistance_->getScale();
    return {scale.x(), scale.y()};
}

UxVec3 UxVideoLayoutAssistant::getPosition() const {
    return fromEigen(assistance_->getPosition());
}

UxVecArray UxVideoLayoutAssistant::screen2VideoPoint(const UxVecArray& points, bool ncs) const {
    return exchange(true, points, ncs);
}

UxVecArray UxVideoLayoutAssistant::video2ScreenPoint(const UxVecArray& points, bool ncs) const {
    return exchange(false, points, ncs);
}

// Does the work for both directions; toVideo picks which. Just the list's three-part vectors are
// read, and the results are added in the order in which the engine returns them.
UxVecArray UxVideoLayoutAssistant::exchange(bool toVideo, const UxVecArray& points,
                                            bool ncs) const {
    std::vector<Eigen::Vector3f> list;
    for (int i = 0; i < points.count3(); ++i) list.push_back(toEigen(points.getVec3(i)));
    UxVecArray exchanged;
    for (const auto& point : assistance_->screenVideoPointExchange(toVideo, list, ncs))
        exchanged.addVec3(fromEigen(point));
    return exchanged;
}
