/*
 * Creates and copies clips, maps each media type to the engine objects that stand for it, and
 * brings a clip's stored values into the engine. The selectors return references that fall back to
 * the none handle, so setters and getters can address a track clip, an overlay or a sound without
 * checking what the item is. Applying a property means copying a field from the clip onto itself.
 * syncData() does this for the whole clip in a fixed order and ends its time as a copy.
 */
#include "lumbrey/clip/JqPlayerClip.h"

#include <algorithm>
#include <map>

#include "kestrom/app/OrielTrack.h"
#include "kestrom/app/UxEffectManagers.h"
#include "lumbrey/clip/Handles.h"
#include "lumbrey/records/Fields.h"

using namespace lumbrey;
using Kind = JqMediaType;

JqPlayerClip::~JqPlayerClip() = default;

std::shared_ptr<JqPlayerClip> JqPlayerClip::initWithFromeAssetLibrary(bool createdByTheme) {
    const auto clip = create();
    lumbrey::clearFields(*clip);
    clip->isCopy = false;
    // Set after clearFields(), so that clearing can't undo it.
    clip->mbCreateByTheme = createdByTheme;
    return clip;
}

std::shared_ptr<JqPlayerClip> JqPlayerClip::copy() const {
    const auto copy = copyOf(*this);
    // What the host changes in these lists is this clip's alone.
    copy->paramAdjustArray = copiesOf(paramAdjustArray);
    // The points of a speed curve need no such copy, as mediaCurveSpeedArray() hands out new
    // records on each call.
    copy->keyFrameArray = copiesOf(keyFrameArray());
    copy->mediaSpeedArray = copiesOf(mediaSpeedArray());
    return copy;
}

bool JqPlayerClip::checkIsStickerOverlay() const {
    switch (mediaType) {
        case Kind::kSticker:
        case Kind::kSubtitle:
        case Kind::kDynSubtitle:
        case Kind::kFxSubtitle:
        case Kind::kPipVideo:
        case Kind::kPipImage:
            return true;
        default:
            return false;
    }
}

bool JqPlayerClip::isOnMainTrack() const {
    return mediaType == Kind::kImage || mediaType == Kind::kVideo;
}

bool JqPlayerClip::isPictureInPicture() const {
    return mediaType == Kind::kPipVideo || mediaType == Kind::kPipImage;
}

bool JqPlayerClip::isSound() const {
    return mediaType == Kind::kMusic || mediaType == Kind::kDub || mediaType == Kind::kSound;
}

bool JqPlayerClip::hasTrack() const {
    return isOnMainTrack() || isPictureInPicture() || isSound();
}

bool JqPlayerClip::isPhoto() const {
    return mediaType == Kind::kImage || mediaType == Kind::kPipImage;
}

bool JqPlayerClip::isTemplateText() const {
    return mediaType == Kind::kFxSubtitle || mediaType == Kind::kTextWatermark;
}

bool JqPlayerClip::isMediaSticker() const {
    return mediaType == Kind::kSticker || mediaType == Kind::kDrawing ||
           mediaType == Kind::kWatermark || mediaType == Kind::kImageWatermark;
}

OrielClip& JqPlayerClip::trackClip() const {
    if (isOnMainTrack()) return orNone(videoClip());
    if (isPictureInPicture()) return orNone(overlayVideoClip());
    // Captions, stickers and effects get the none handle, which lets the time methods add up a
    // track clip and an effect.
    return isSound() ? orNone(musicClip) : none<OrielClip>();
}

UxVideoTransformEffect& JqPlayerClip::overlay() const {
    if (isMediaSticker()) return orNone(stickerClip);
    switch (mediaType) {
        case Kind::kSubtitle:
            return orNone(subtitleClip);
        case Kind::kDynSubtitle:
            return orNone(dynSubtitleClip);
        case Kind::kFxSubtitle:
        case Kind::kTextWatermark:
            return orNone(engineSubtitleClip);
        case Kind::kFx:
            return orNone(fxClip);
        case Kind::kMosaic:
            // A mosaic may be built on either of two clips; fxClip wins when it is there.
            if (fxClip) return *fxClip;
            return orNone(mosaicClip);
        default:
            return none<UxVideoTransformEffect>();
    }
}

UxVideoTransformEffect& JqPlayerClip::placed() const {
    // Pictures on a track are placed through normEffect, all other items through their own
    // overlay.
    return isOnMainTrack() || isPictureInPicture() ? orNone(normEffect) : overlay();
}

void JqPlayerClip::setDrawingIndex(int index) {
    overlay().moveTo(index);
}

UxAVCommonEffect& JqPlayerClip::timed() const {
    if (mediaType == Kind::kMosaic && isRelateAi) return orNone(amAdvanceMosAicEffect);
    return overlay();
}

UxVideoClipSticker& JqPlayerClip::sticker() const {
    return isMediaSticker() ? orNone(stickerClip) : none<UxVideoClipSticker>();
}

OrielClip& JqPlayerClip::sound() const {
    // Tests for a live object, not just for a handle, so an expired audioClip gives way to the
    // track's own sound.
    return isAlive(audioClip) ? *audioClip : trackClip();
}

const lumbrey::Field& JqPlayerClip::field(const std::string& name) {
    // Built on the first call from a temporary clip. The map keeps pointers into the table from
    // fields(), so that table has to outlive the clip.
    static const auto rows = [] {
        std::map<std::string, const lumbrey::Field*> byName;
        for (const lumbrey::Field& field : JqPlayerClip().fields()) byName[field.name] = &field;
        return byName;
    }();
    // An unknown name throws std::out_of_range.
    return *rows.at(name);
}

void JqPlayerClip::apply(std::initializer_list<const char*> properties) {
    // Copying the clip onto itself hands a field the value that it already holds, to be applied
    // once more.
    for (const char* property : properties) field(property).copy(*this, *this);
}

void JqPlayerClip::apply(FieldMark group) {
    for (const lumbrey::Field& field : fields())
        if (field.mark == group) field.copy(*this, *this);
}

void JqPlayerClip::syncData() {
    // The place in the film comes first: animations run as long as the item does. On the main track
    // it follows from the neighbours. Clips and sounds were inserted with their trims.
    if (isCopy && !isOnMainTrack()) apply({"clipInTrackIn", "clipInTrackOut"});
    if (isCopy && (needUpdateData || isMediaSticker())) apply({"clipTrimin", "clipTrimout"});
    if (isPhoto()) apply({"minDuration"});

    applySpeed();
    if (!mediaSpeedArray().empty()) apply({"mediaSpeedArray"});
    // A copy, because setSpeedCurve() overwrites the field that this is read from. A curve comes
    // after the steps, so it wins if both are there.
    if (const SpeedCurve curve = speedCurve(); curve.points && !curve.points->empty()) {
        // A range that ends after 0 is kept, even if the trims have changed since. Otherwise the
        // points are spread over the present trims.
        if (curve.out > 0)
            setSpeedCurve(curve);
        else
            setMediaCurveSpeedArray(curve.points);  // set before the item had its trims
    }
    for (const auto& parameter : paramAdjustArray) fxAdjustParamWithParamModel(*parameter);
    applyFades();

    sticker().setVideoCanvasHeightRatio(1);
    if (isPictureInPicture()) orNone(normEffect).setVideoCanvasHeightRatio(1);
    applySize();
    // Fields marked kOwnStep are left out here, as they would be applied out of turn.
    for (const lumbrey::Field& field : fields())
        if (field.hasSetter && field.mark != kOwnStep) field.copy(*this, *this);
    applyBackground();
    applyFilter();
    applyMatting();
    animateSticker();
    applyMovement();  // key frames animate all of the above
    // Has to come last: until now plays() was false, so the getters answered with the stored times
    // instead of the engine's.
    isCopy = false;
}
