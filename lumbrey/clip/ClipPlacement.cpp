// Where an item lies on the canvas, what surrounds it, and the shape that it is seen in.
#include <algorithm>
#include <numbers>

#include "kestrom/app/UxMaskingEffects.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/clip/JqPlayerClip.h"

using namespace lumbrey;
using Kind = JqMediaType;

namespace {

UxVec2 vec2(double x, double y) {
    return {float(x), float(y)};
}

int blurLevel(double level) {
    return int(std::clamp(level, 0.0, 5.0));  // as far as the engine blurs
}

}  // namespace

// The engine's canvas reaches from -1 to 1, y upwards.
UxVec3 JqPlayerClip::enginePosition(Point position) const {
    if (isOnMainTrack()) return {float(2 * position.x), float(-2 * position.y), 0};
    return {float(2 * position.x - 1), float(1 - 2 * position.y), 0};
}

// Of a caption that is so high. A line takes a tenth of the canvas at scale 1.
double JqPlayerClip::lineScale(double height) const {
    return textlineCount > 0 ? height / (0.1 * textlineCount) : height;
}

void JqPlayerClip::setClipPositionToZero(Point position) {
    clipPositionToZero = position;
    placed().setPosition(enginePosition(position));
}

void JqPlayerClip::setClipSizeToZero(Size size) {
    clipSizeToZero = size;
    const auto ofTemplate = [&](float scale) {
        return scale > 0 ? size.width / scale : size.width;
    };
    double both = size.height;
    switch (mediaType) {
        case Kind::kImage:
        case Kind::kVideo:
        case Kind::kSticker:
        case Kind::kMosaic:
            placed().setScale(vec2(size.width, size.height));
            return;
        case Kind::kSubtitle:
        case Kind::kDynSubtitle:
            both = lineScale(size.height);
            break;
        case Kind::kFxSubtitle:
        case Kind::kTextWatermark:
            both = ofTemplate(subtitleData ? subtitleData->scale : 0);
            break;
        case Kind::kFx:
            both = ofTemplate(fxLocalData ? fxLocalData->scale : 0);
            break;
    }
    placed().setScale(vec2(both, both));
}

void JqPlayerClip::setClipScale(double scale) {
    clipScale = scale;
    setClipSizeToZero({scale, scale});
    if (mediaType != Kind::kFx && mediaType != Kind::kMosaic) placed().setScale(vec2(scale, scale));
}

// The one of the two that was set last.
void JqPlayerClip::applySize() {
    if (clipSizeToZero() == Size{clipScale(), clipScale()})
        setClipScale(clipScale());
    else
        setClipSizeToZero(clipSizeToZero());
}

void JqPlayerClip::setClipRotate(double degrees) {
    clipRotate = degrees;
    if (mediaType != Kind::kMosaic) placed().setRotateDegree(float(degrees));
}

void JqPlayerClip::setClipAlpha(double alpha) {
    clipAlpha = alpha;
    if (isTemplateText())
        fadeTemplateText();
    else if (mediaType != Kind::kFx && mediaType != Kind::kMosaic)
        placed().setAlpha(float(alpha));
}

void JqPlayerClip::setClipFlipType(int flip) {
    clipFlipType = flip;
    if (flip < 0 || flip > 2) return;
    orNone(normEffect).setVMirror(flip == 1);
    orNone(normEffect).setHMirror(flip == 2);
}

void JqPlayerClip::setInClipRect(Rect rect) {
    inClipRect = rect;
    orNone(normEffect)
        .setCutRect({float(rect.x), float(rect.y), float(rect.width), float(rect.height)});
}

void JqPlayerClip::setInClipRotate(double degrees) {
    inClipRotate = degrees;
    orNone(normEffect).setCutRotateXYZ({0, 0, float(degrees)});
}

// --- Background: a clip that is shown has the kind that was set last ---

void JqPlayerClip::setBKBlurValue(double level) {
    bKBlurValue = level;
    if (!isCopy) clipBKType = kBlurredClip;
    orNone(normEffect).setBackGroundMode(0);
    orNone(normEffect).setBackGroundBlurLevel(blurLevel(level));
}

void JqPlayerClip::setBkColor(Color color) {
    bkColor = color;
    if (!color) return;
    if (!isCopy) clipBKType = kColor;
    orNone(normEffect).setBackGroundMode(1);
    orNone(normEffect).setBackGroundColor(*color);
}

void JqPlayerClip::setBKImageFilePath(const std::string& path) {
    bKImageFilePath = path;
    if (path.empty()) return;
    if (!isCopy) {
        clipBKType = kPicture;
        bKImageBlurValue = 0;
    }
    orNone(normEffect).setBackGroundMode(2);
    orNone(normEffect).setBackGroundImage(relativeSandboxDocPath(path));
}

void JqPlayerClip::setBKImageBlurValue(double level) {
    bKImageBlurValue = level;
    if (!isCopy) clipBKType = kPicture;
    orNone(normEffect).setBackGroundMode(3);
    orNone(normEffect).setBackGroundBlurLevel(blurLevel(level));
}

void JqPlayerClip::applyBackground() {
    const double blur = bKImageBlurValue();
    switch (clipBKType) {
        case kPicture:
            setBKImageFilePath(bKImageFilePath());
            if (blur != 0 || bKImageFilePath().empty()) setBKImageBlurValue(blur);
            break;
        case kColor:
            setBkColor(bkColor());
            break;
        case kBlurredClip:
            setBKBlurValue(bKBlurValue());
            break;
    }
}

// --- Mixing and mask ---

void JqPlayerClip::setOverlayBlendType(int mode) {
    overlayBlendType = mode;
    if (mode >= 0 && mode <= 10) orNone(normEffect).setBlendMode(mode);
}

void JqPlayerClip::setOverlayMaskType(int shape) {
    overlayMaskType = shape;
    if (shape >= 0 && shape <= 6) orNone(blendMaskerEffect).setMaskShape(shape);
}

void JqPlayerClip::setOverlayMaskShowType(int type) {
    overlayMaskShowType = type;
    orNone(blendMaskerEffect).setMaskReversal(type == 0);
}

void JqPlayerClip::setOverlayMaskCenter(Point center) {
    overlayMaskCenter = center;
    orNone(blendMaskerEffect).setMaskOffset(vec2(2 * center.x - 1, 1 - 2 * center.y));
}

void JqPlayerClip::setOverlayMaskRectSize(Size size) {
    overlayMaskRectSize = size;
    orNone(blendMaskerEffect).setMaskScale(vec2(size.width, size.height));
}

void JqPlayerClip::setOverlayMaskGradient(double width) {
    overlayMaskGradient = width;
    orNone(blendMaskerEffect).setMaskFeathering(float(width));
}

void JqPlayerClip::setOverlayMaskRotation(double radians) {
    overlayMaskRotation = radians;
    orNone(blendMaskerEffect).setMaskRotation(float(radians * 180 / -std::numbers::pi));
}
