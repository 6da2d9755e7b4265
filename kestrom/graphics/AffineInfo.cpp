/*
 * Applies the parts of a layer's placement to a transform one at a time, each after what the
 * transform already does, so the caller's order of calls decides the result.
 */
#include "kestrom/graphics/AffineInfo.h"

#include "kestrom/graphics/Camera.h"

namespace duzevuzuve {

const AffineInfo& AffineInfo::getDefaultAffineInfo() {
    static const AffineInfo info;
    return info;
}

void AffineInfo::applyScale(AffineTransform& transform) const {
    transform.prescale(Eigen::Vector3f(scale.x(), scale.y(), 1.f));
}

void AffineInfo::applyRotate(AffineTransform& transform) const {
    if (isQuaternion) {
        transform.prerotate(Eigen::Quaternionf(rotate));
    } else {
        // The axis must have length 1, as AngleAxisf doesn't normalize it.
        transform.prerotate(Eigen::AngleAxisf(Camera::radians(rotate[0]), rotate.tail<3>()));
    }
}

void AffineInfo::applyTranslate(AffineTransform& transform, const Eigen::Vector3f& factor) const {
    transform.translation() += translate.cwiseProduct(factor) * translateScale;
}

}  // namespace duzevuzuve
