// What changes while an item is seen: key frames, and the animations of photos, stickers and texts.
#include <algorithm>
#include <array>

#include "kestrom/app/UxEffectManagers.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/clip/JqPlayerClip.h"
#include "lumbrey/records/Times.h"

using namespace lumbrey;
using Kind = JqMediaType;

namespace {

UxVec2 both(double scale) {
    return {float(scale), float(scale)};
}

// The engine takes the first value that a property ever gets for its plain one, too. A key frame
// mustn't be that: the plain value is what is left without key frames.
void keepPlainValues(UxVideoTransformEffect& effect) {
    effect.setPosition(effect.getPosition());
    effect.setScale(effect.getScale());
    effect.setAngleAixes(effect.getVec4Val("rotate"));
    effect.setAlpha(effect.getAlpha());
}

void keepPlainValues(UxMaskShapeEffect& mask) {
    mask.setMaskOffset(mask.getVec2Val("maskoffset"));
    mask.setMaskScale(mask.getVec2Val("maskscale"));
    mask.setMaskRotation(float(mask.getFloatVal("maskangle")));
    mask.setMaskFeathering(float(mask.getFloatVal("maskfeathering")));
}

// A camera move over a photo: from the first scale at the centre to the second one at a position.
struct CameraMove {
    double startScale, endScale;
    float x, y;  // the engine's: right and up
};

constexpr float kFar = 0.2F;
constexpr std::array<CameraMove, 10> kCameraMoves = {{{1, 1.3, 0, 0},
                                                      {1.3, 1.3, -kFar, 0},
                                                      {1.3, 1.3, kFar, 0},
                                                      {1.3, 1.3, 0, kFar},
                                                      {1.3, 1.3, 0, -kFar},
                                                      {1, 1.3, kFar, -kFar},
                                                      {1, 1.3, kFar, kFar},
                                                      {1, 1.3, -kFar, -kFar},
                                                      {1, 1.3, -kFar, kFar},
                                                      {1, 1.3, 0, 0}}};

}  // namespace

// --- Key frames ---

void JqPlayerClip::setKeyFrameArray(std::vector<std::shared_ptr<JqKeyFrameModel>> frames) {
    std::ranges::stable_sort(frames, {}, [](const auto& frame) { return frame->keyFrame_Time; });
    keyFrameArray = std::move(frames);
    applyMovement();
}

bool JqPlayerClip::hasKeyFrames() const {
    return isOnMainTrack() || isPictureInPicture() || mediaType == Kind::kSticker ||
           mediaType == Kind::kDrawing || mediaType == Kind::kSubtitle;
}

void JqPlayerClip::removeAllKeyFrameEffect() {
    if (!hasKeyFrames()) return;
    placed().removeAllEffectKeyFrame();
    if (!isOnMainTrack()) return;
    orNone(adjustEffect_).removeAllEffectKeyFrame();
    orNone(volumeEffect_).removeAllVolume();
    orNone(blendMaskerEffect).removeAllBlendMaskerKeyFrames();
    orNone(filter_).removeAllPower();
}

// All that moves, anew: the list's key frames, then the photo's animation over them.
void JqPlayerClip::applyMovement() {
    removeAllKeyFrameEffect();
    if (hasKeyFrames() && !keyFrameArray().empty()) {
        keepPlainValues(placed());
        keepPlainValues(orNone(blendMaskerEffect));
        orNone(volumeEffect_).setVolumeAtTime(1, -1);
        apply(kColors);
        setFilterPower(filterPower());
        for (const auto& frame : keyFrameArray()) addKeyFrame(*frame);
    }
    animatePhoto();
    if (hasAtoB) setAtoBAnimation();
}

void JqPlayerClip::addKeyFrame(const JqKeyFrameModel& frame) {
    const int64_t time = microseconds(frame.keyFrame_Time);
    const double scale = frame.keyFrame_ClipScale;
    UxVideoTransformEffect& place = placed();
    place.setRotateDegreeAtTime(float(frame.keyFrame_ClipRotate), time);
    place.setPositionAtTime(enginePosition(frame.keyFrame_ClipPosition), time);
    place.setScaleAtTime(both(mediaType == Kind::kSubtitle ? lineScale(scale) : scale), time);
    place.setAlphaAtTime(float(frame.keyFrame_opacity), time);
    if (!isOnMainTrack()) return;

    UxVideoAdjustEffect& colors = orNone(adjustEffect_);
    colors.setContrastAtTime(float(frame.keyFrame_contrastAdjustVal), time);
    colors.setHueAtTime(float(frame.keyFrame_hueAdjustVal), time);
    colors.setLuminanceAtTime(float(frame.keyFrame_luminanceAdjustVal), time);
    colors.setSaturationAtTime(float(frame.keyFrame_saturationAdjustVal), time);
    colors.setSharpnessAtTime(float(frame.keyFrame_sharpnessAdjustVal), time);
    colors.setTemperatureAtTime(float(frame.keyFrame_temperatureAdjustVal), time);
    colors.setVignetteAtTime(float(frame.keyFrame_vignetteAdjustVal), time);
    colors.setHighlightAtTime(float(frame.keyFrame_shadowHighlightAdjustVal), time);
    colors.setShadowsAtTime(float(frame.keyFrame_shadowHighlightAdjustVal), time);

    if (!showsThemeFilter_) orNone(filter_).setPowerAtTime(float(frame.keyFrame_filterValue), time);
    orNone(volumeEffect_).setVolumeAtTime(float(frame.keyFrame_volume), time);

    UxMaskShapeEffect& mask = orNone(blendMaskerEffect);
    const Point center = frame.keyFrame_maskRotationCenter;
    const Size size = frame.keyFrame_maskRect;
    mask.setMaskOffsetAtTime({float(center.x), float(1 - center.y)}, time);
    mask.setMaskScaleAtTime({float(size.width), float(size.height)}, time);
    mask.setMaskFeatheringAtTime(float(frame.keyFrame_maskGradient), time);
    mask.setMaskRotationAtTime(float(frame.keyFrame_maskRotation), time);
}

// --- Photos ---

void JqPlayerClip::setPhotoClipAnimation(int animation) {
    photoClipAnimation = animation;
    applyMovement();
}

void JqPlayerClip::animatePhoto() {
    if (photoClipAnimation() == 0 || !isOnMainTrack()) return;
    const size_t index = size_t(photoClipAnimation()) - 1;
    const CameraMove& move = kCameraMoves[std::min(index, kCameraMoves.size() - 1)];
    movePhoto({0, 0, 0}, move.startScale, {move.x, move.y, 0}, move.endScale);
}

void JqPlayerClip::setAtoBAnimation() {
    orNone(normEffect).removeAllScale();
    orNone(normEffect).removeAllPosition();
    movePhoto(enginePosition(clipAPositionToZero), clipAScale, enginePosition(clipBPositionToZero),
              clipBScale);
}

void JqPlayerClip::movePhoto(UxVec3 from, double startScale, UxVec3 to, double endScale) {
    UxVideoNormEffect& place = orNone(normEffect);
    moveLength_ = duration();
    const int64_t end = microseconds(moveLength_);
    keepPlainValues(place);
    place.setPositionAtTime(from, 0);
    place.setScaleAtTime(both(startScale), 0);
    place.setPositionAtTime(to, end);
    place.setScaleAtTime(both(endScale), end);
}

void JqPlayerClip::followLength() {
    if ((photoClipAnimation() != 0 || hasAtoB) && duration() != moveLength_) applyMovement();
}

// --- Stickers and texts ---

void JqPlayerClip::setStickerAnimationType(int type, int animationID, double length) {
    if (type != 1 && type != 3) {
        stickerAnimationBeginID = stickerAnimationEndID = 0;
        stickerAnimationBeginDuration = stickerAnimationEndDuration = 0;
    }
    stickerAnimationMiddleID = type == 2 ? animationID : 0;
    stickerAnimationMiddleDuration = type == 2 ? length : 0;
    if (type == 1) stickerAnimationBeginID = animationID, stickerAnimationBeginDuration = length;
    if (type == 3) stickerAnimationEndID = animationID, stickerAnimationEndDuration = length;
    animateSticker();
}

void JqPlayerClip::animateSticker() {
    const bool isText = mediaType == Kind::kSubtitle;
    if (!isText && mediaType != Kind::kSticker && mediaType != Kind::kDrawing) return;
    UxVideoSticker& sticker =
        isText ? static_cast<UxVideoSticker&>(orNone(subtitleClip)) : orNone(stickerClip);
    const double length = stickerAnimationMiddleDuration;
    const bool repeats = length > 0 && sticker.getOutPoint() != INT64_MAX;
    const float loop = repeats ? float(duration() / length) : 1;
    const auto animate = [&](int slot, int id, double length) {
        sticker.setAnimateInfo(slot, id, microseconds(length), loop);
    };
    animate(0, stickerAnimationBeginID, stickerAnimationBeginDuration);
    animate(1, stickerAnimationMiddleID, stickerAnimationMiddleDuration);
    animate(2, stickerAnimationEndID, stickerAnimationEndDuration);
}
