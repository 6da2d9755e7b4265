#include "lumbrey/utils/UIImageResizeHelper.h"

#include <cmath>
#include <numbers>
#include <utility>

using namespace lumbrey;
using platform::AffineTransform;
using platform::Image;

Image UIImageResizeHelper::resizedImage(Size size, bool smooth, const Image& image,
                                        Orientation orientation) {
    const bool lies = orientation == kLeft || orientation == kRight ||
                      orientation == kLeftMirrored || orientation == kRightMirrored;
    return resizedImage(size, transformForOrientation(size, orientation), lies, smooth, image);
}

AffineTransform UIImageResizeHelper::transformForOrientation(Size size, Orientation orientation) {
    constexpr double kPi = std::numbers::pi;
    AffineTransform transform;
    switch (orientation) {
        case kDown:
        case kDownMirrored:
            transform.translate(size.width, size.height).rotate(kPi);
            break;
        case kLeft:
        case kLeftMirrored:
            transform.translate(size.width, 0).rotate(kPi / 2);
            break;
        case kRight:
        case kRightMirrored:
            transform.translate(0, size.height).rotate(-kPi / 2);
            break;
        default:
            break;
    }
    if (orientation == kUpMirrored || orientation == kDownMirrored)
        transform.translate(size.width, 0).scale(-1, 1);
    if (orientation == kLeftMirrored || orientation == kRightMirrored)
        transform.translate(size.height, 0).scale(-1, 1);
    return transform;
}

Image UIImageResizeHelper::resizedImage(Size size, const AffineTransform& transform,
                                        bool drawTransposed, bool smooth, const Image& image) {
    const double width = std::ceil(size.width), height = std::ceil(size.height);
    double drawnWidth = width, drawnHeight = height;
    if (drawTransposed) std::swap(drawnWidth, drawnHeight);
    // The transform's canvas has y upwards, pictures have it downwards.
    const AffineTransform& t = transform;
    AffineTransform placement{t.a, -t.b, t.c, -t.d, t.tx, height - t.ty};
    placement.translate(0, drawnHeight)
        .scale(drawnWidth / image.width, -drawnHeight / image.height);
    return platform::drawImage(image, placement, int(width), int(height), smooth);
}

Image UIImageResizeHelper::scaleToSize(const Image& image, Size size) {
    return resizedImage(size, {}, false, true, image);
}
