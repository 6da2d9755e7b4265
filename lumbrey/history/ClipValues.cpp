/*
 * Builds lists of paired functions that carry chosen values of a clip into a history record and
 * back again. Functions such as speed() or mask() return such lists, which callers can join with
 * +, and change() or changeOfAll() turns a list into an Edit. Noting reads the clip into the
 * record; undo and redo find the clip again by its noted place and write the record back in list
 * order. That order matters, because some setters alter more than their own value, so what they
 * disturb has to be set after them. Values that go by property name are kept in the record's
 * otherValues.
 */
#include "lumbrey/history/ClipValues.h"

#include <algorithm>

namespace lumbrey::history {

using Item = JqPlayerClip;
using Kind = JqMediaType;

// The field is looked up once, here, and then held by reference, and the name is held as a bare
// pointer, so both have to outlive this Value and all copies of it.
Value::Value(const char* property)
    : note([&field = Item::field(property)](Record& record, const Item& item) {
          // What is kept is not the bare value but something callable that puts it into an item,
          // so otherValues can hold properties of different types side by side.
          record.otherValues[field.name] = field.keep(item);
      }),
      bringBack([=](const Record& record, Item& item) {
          // A record that never noted this property leaves the item's value as it is, rather than
          // resetting it.
          const auto kept = record.otherValues.find(property);
          if (kept != record.otherValues.end()) kept->second(item);
      }) {}

// The values passed in stay at the front and so are set first; the marked fields are appended by
// name and have the last word where a setter touched one of them.
Values group(Item::FieldMark mark, Values inRecord) {
    for (const Field& field : Item().fields())
        if (field.mark == mark) inRecord.emplace_back(field.name.c_str());
    return inRecord;
}

// The second function does nothing, so undo and redo leave the item alone while the record still
// gets filled.
Values forHost(std::function<void(Record&, const Item&)> note) {
    return {{std::move(note), [](const Record&, Item&) {}}};
}

// Wraps the whole list in one Value that only runs its notes. With forHost(opacity()),
// overlay_opacity is filled in the record, but setClipAlpha is not called on undo.
Values forHost(const Values& values) {
    return forHost([=](Record& record, const Item& item) { values.note(record, item); });
}

Values keyFrames() {
    return {{[](Record& record, const Item& item) {
                 // Copies are taken both here and when the frames go back, so that later changes
                 // to the item's frames don't reach into the record, and the record can be used
                 // again.
                 record.keyFrameAniamtionModelArray = copiesOf(item.keyFrameArray());
             },
             [](const Record& record, Item& item) {
                 const auto& frames = record.keyFrameAniamtionModelArray;
                 // An empty record still counts if the item has frames now: undoing the first key
                 // frame has to set an empty list. The setter is skipped only when both sides are
                 // empty.
                 if (!frames.empty() || !item.keyFrameArray().empty())
                     item.setKeyFrameArray(copiesOf(frames));
             }}};
}

Values trims() {
    // The two origin values go last, by name, so they end up as noted whatever the trim setters do
    // to them.
    return {{&Record::lmsLeftTrim, &Item::clipTrimin, &Item::setClipTrimin},
            {&Record::lmsRightTrim, &Item::clipTrimout, &Item::setClipTrimout},
            "originOneSpeedTrimin",
            "originOneSpeedTrimout"};
}

// On the main track, a clip's times follow from its neighbours.
Values trackTimes() {
    // The start and end are noted but not brought back from here; only the custom track times are
    // set again.
    return {{[](Record& record, const Item& item) {
                 record.startTimeOfTrack = item.clipInTrackIn();
                 record.endTimeOfTrack = item.clipInTrackOut();
                 record.times = item.customTrackTimes();
             },
             [](const Record& record, Item& item) {
                 if (!item.isOnMainTrack()) item.setCustomTrackTimes(record.times);
             }}};
}

// A scale is a size, too, until another size is set.
Values place() {
    return {{[](Record& record, const Item& item) {
                 // The size has no field of its own in the record. It shares textDisplayRect with
                 // the position and is taken out of it again when the values go back.
                 const Size size = item.clipSizeToZero();
                 record.objPoint = item.clipPositionToZero();
                 record.objScale = item.clipScale();
                 record.textDisplayRect = {record.objPoint.x, record.objPoint.y, size.width,
                                           size.height};
             },
             [](const Record& record, Item& item) {
                 const Size size{record.textDisplayRect.width, record.textDisplayRect.height};
                 // The item is read anew before each setter, and the size comes after the scale.
                 // If setting the scale already gives the noted size, the last comparison finds
                 // them equal and the item keeps no separate size; compared any earlier, it would
                 // get one needlessly.
                 if (item.clipPositionToZero() != record.objPoint)
                     item.setClipPositionToZero(record.objPoint);
                 if (item.clipScale() != record.objScale) item.setClipScale(record.objScale);
                 if (item.clipSizeToZero() != size) item.setClipSizeToZero(size);
             }}};
}

Values rotation() {
    return {{&Record::mRotationDegree, &Item::clipRotate, &Item::setClipRotate}};
}

Values opacity() {
    return {{&Record::overlay_opacity, &Item::clipAlpha, &Item::setClipAlpha}};
}

Values volume() {
    return {{&Record::audioPercentRecordeForResetVoice, &Item::audioPercentRecordeForResetVoice},
            {[](Record& record, const Item& item) {
                 record.audioPercent = item.volume();
                 record.isVideoOrignalVoiceOn = item.audioSwtich();
             },
             [](const Record& record, Item& item) {
                 // Both are set without a comparison, and in this order. For a clip noted as
                 // silent, setVolume switches the sound on and the next call switches it off
                 // again; the other way round, undo would leave it audible.
                 item.setVolume(record.audioPercent);
                 item.setAudioSwtich(record.isVideoOrignalVoiceOn);  // the volume turned it on
             }}};
}

Values fades() {
    return {{&Record::audioFadeIn, &Item::audioFadein, &Item::setAudioFadein},
            {&Record::audioFadeOut, &Item::audioFadeout, &Item::setAudioFadeout},
            {&Record::audioFadeInOutFlag, &Item::audioFadeInOutFlag, &Item::setAudioFadeInOutFlag}};
}

// Takes the curve by value and gives it copies of its points, so that record and item don't share
// them. A curve without points passes through unchanged, which speed() reads as "no curve".
static Item::SpeedCurve ownCurve(Item::SpeedCurve curve) {
    if (curve.points) curve.points = copiesOf(*curve.points);
    return curve;
}

// Steps or a curve take the place of the one speed.
Values speed() {
    // The single speed is set first because steps or a curve, set by the last entry, have to
    // override it. The two named values are also in place before that entry runs.
    return {{&Record::mVideoSpeed, &Item::speed, &Item::setSpeed},
            "recordVideoSpeed",
            "curveSpeedMode",
            {[](Record& record, const Item& item) {
                 const bool hasOwn = item.recordVideoSpeed != 0;
                 // An item without a value of its own gets the inverse of its speed: at speed 2
                 // the record holds 0.5. This derived number stays in the record, while the item
                 // gets its original 0 back through the entry by name above, so undo doesn't turn
                 // it into an own value. The speed must not be 0 here.
                 record.recordVideoSpeed = hasOwn ? item.recordVideoSpeed : 1 / item.speed();
                 record.mediaSpeedArray = copiesOf(item.mediaSpeedArray());
                 record.speedCurve = ownCurve(item.speedCurve());
             },
             [](const Record& record, Item& item) {
                 // A noted curve wins over steps. Without one, the steps are set if the record has
                 // some, or if the item now has steps or a curve to lose, in which case an empty
                 // array clears them. If neither side has either, no setter is called and the
                 // single speed stands.
                 if (record.speedCurve.points)
                     item.setSpeedCurve(ownCurve(record.speedCurve));
                 else if (!record.mediaSpeedArray.empty() || !item.mediaSpeedArray().empty() ||
                          item.speedCurve().points)
                     item.setMediaSpeedArray(copiesOf(record.mediaSpeedArray));
             }}};
}

Values file() {
    // The last two are plain members, assigned without a setter, and they follow the path so that
    // its setter can't overwrite them.
    return {{&Record::strFilePath, &Item::clipFilePath, &Item::setClipFilePath},
            {&Record::originStrFilePath, &Item::originStrFilePath},
            {&Record::mbFromAssetLibrary, &Item::mbFromAssetLibrary}};
}

Values voice() {
    return {{&Record::audioSoundTouchType, &Item::audioSoundTouchType},
            {&Record::voiceChangerType, &Item::voiceChangerType},
            {&Record::pitch, &Item::pitch, &Item::setPitch},
            {&Record::tempo, &Item::tempo, &Item::setTempo},
            {&Record::rate, &Item::rate, &Item::setRate},
            {&Record::audioConvertPath, &Item::audioConvertPath}};
}

// The eight values listed have fields in the record and are set through their setters; the other
// fields marked kColors follow by name.
Values colors() {
    return group(Item::kColors,
                 {{&Record::contrastAdjustVal, &Item::contrast, &Item::setContrast},
                  {&Record::luminanceAdjustVal, &Item::luminance, &Item::setLuminance},
                  {&Record::saturationAdjustVal, &Item::saturation, &Item::setSaturation},
                  {&Record::sharpnessAdjustVal, &Item::sharpness, &Item::setSharpness},
                  {&Record::hueAdjustVal, &Item::hue, &Item::setHue},
                  {&Record::temperatureAdjustVal, &Item::temperature, &Item::setTemperature},
                  {&Record::shadowHighlightAdjustVal, &Item::shadows, &Item::setShadows},
                  {&Record::vignetteAdjustVal, &Item::vignette, &Item::setVignette}});
}

Values look() {
    return {{[](Record& record, const Item& item) {
                 record.eEffectPath = item.filterPath;
                 record.power = item.filterPower();
             },
             [](const Record& record, Item& item) {
                 // An empty path means that no filter was on the clip. A filter that is already
                 // there is not added again, so a change of strength alone touches only the power.
                 if (record.eEffectPath.empty())
                     item.removeFilter();
                 else if (item.filterPath != record.eEffectPath)
                     item.addClipFilterWithName(record.eEffectPath);
                 // Set in all three cases and after the filter, so the noted power is the one that
                 // counts whatever adding or removing a filter did to it.
                 item.setFilterPower(record.power);
             }}};
}

Values mask() {
    return group(Item::kMask,
                 {{[](Record& record, const Item& item) {
                       const Point center = item.overlayMaskCenter();
                       const Size size = item.overlayMaskRectSize();
                       // Derived from the mask type for readers of the record and not brought
                       // back; the type itself is restored by its own entry further down.
                       record.overlayVideo_customMaskkey_type = item.overlayMaskType() != 0;
                       record.overlayVideo_customMask_mask_x = center.x;
                       record.overlayVideo_customMask_mask_y = center.y;
                       record.overlayVideo_customMask_rectangleW = size.width;
                       record.overlayVideo_customMask_rectangleH = size.height;
                   },
                   [](const Record& record, Item& item) {
                       // Centre and size are set even if they are unchanged, and before the scale,
                       // rotation and type, which follow as separate entries.
                       item.setOverlayMaskCenter({record.overlayVideo_customMask_mask_x,
                                                  record.overlayVideo_customMask_mask_y});
                       item.setOverlayMaskRectSize({record.overlayVideo_customMask_rectangleW,
                                                    record.overlayVideo_customMask_rectangleH});
                   }},
                  {&Record::overlayVideo_customMask_maskScale, &Item::overlayMaskScale},
                  {&Record::overlayVideo_customMask_gradient, &Item::overlayMaskGradient,
                   &Item::setOverlayMaskGradient},
                  {&Record::overlayVideo_customMask_rotation, &Item::overlayMaskRotation,
                   &Item::setOverlayMaskRotation},
                  {&Record::overlayVideo_customMask_maskType, &Item::overlayMaskType,
                   &Item::setOverlayMaskType},
                  {&Record::overlayVideo_customMask_showType, &Item::overlayMaskShowType,
                   &Item::setOverlayMaskShowType},
                  {&Record::overlayVideo_customBlend_blendType, &Item::overlayBlendType,
                   &Item::setOverlayBlendType},
                  {&Record::overlayVideo_customMaskkey_HadSet, &Item::customMaskkeyHadSet}});
}

// What a clip was cut out of its background with: a photo of its own, or a matte.
Values matte() {
    // The last entry depends on the three named ones before it, so they must not be moved behind
    // it.
    return {{&Record::removeBackgroundCurrentState, &Item::removeBackgroundCurrentState},
            {&Record::isCurrentSelectedRemoveBackgroundState,
             &Item::isCurrentSelectedRemoveBackgroundState},
            {&Record::removeBackgroundStrFilePath, &Item::removeBackgroundStrFilePath},
            {&Record::originalStrFilePathForRecovingBackground,
             &Item::originalStrFilePathForRecovingBackground},
            "mattingPath",
            "mattingStartTime",
            "mattingEndTime",
            {[](Record& record, const Item& item) { record.switchMatting = item.switchMatting(); },
             [](const Record& record, Item& item) {
                 // Path and times are read from the item, not from the record: the entries by name
                 // have just put them there. The switch comes after, so the noted state holds
                 // whatever loading the matte did to it.
                 item.mattingVideoWithPath(item.mattingPath, item.mattingStartTime,
                                           item.mattingEndTime);
                 item.setSwitchMatting(record.switchMatting);
             }}};
}

// Each setter makes its kind of background the one that is seen, so the wanted one comes last.
Values background() {
    return {{[](Record& record, const Item& item) {
                 record.clipBKType = item.clipBKType;
                 record.bKClolr = item.bkColor();
                 record.bKImageFilePath = item.bKImageFilePath();
                 record.bKImageBlurValue = item.bKImageBlurValue();
                 record.bKBlurValue = item.bKBlurValue();
             },
             [](const Record& record, Item& item) {
                 // Called up to twice in one run, so it has no comparison: the second call is
                 // needed for its effect even though the value is already right.
                 const auto blur = [&] { item.setBKBlurValue(record.bKBlurValue); };
                 const auto picture = [&] {
                     item.setBKImageFilePath(record.bKImageFilePath);
                     // Compared only after the path is set, so that a blur changed by the new
                     // picture is noticed and put right.
                     if (record.bKImageBlurValue != item.bKImageBlurValue())
                         item.setBKImageBlurValue(record.bKImageBlurValue);
                 };
                 blur();
                 picture();
                 item.setBkColor(record.bKClolr);
                 // All three kinds are set first so that none keeps a newer value. For
                 // kBlurredClip the calls are blur, picture, colour, blur. For a plain colour
                 // neither condition holds, and the colour, set last above, stays on view.
                 if (record.clipBKType == Item::kBlurredClip) blur();
                 if (record.clipBKType == Item::kPicture) picture();
                 // Assigned at the end because the setters above may each have changed the type.
                 item.clipBKType = record.clipBKType;
             }},
            "bKClipBlurflag"};
}

Values length() {
    return {{&Record::mediaOriginalDuration, &Item::minDuration, &Item::setMinDuration}};
}

Values animation() {
    // Has nothing to note. It stands at the end of the list, since the six values before it are
    // assigned as plain members and the sticker has to be animated from the complete set, even if
    // none of them differs.
    const Value show = {[](Record&, const Item&) {},
                        [](const Record&, Item& item) { item.animateSticker(); }};
    return {{&Record::overlay_begin_animationId, &Item::stickerAnimationBeginID},
            {&Record::overlay_middle_animationId, &Item::stickerAnimationMiddleID},
            {&Record::overlay_end_animationId, &Item::stickerAnimationEndID},
            {&Record::overlay_begin_duration, &Item::stickerAnimationBeginDuration},
            {&Record::overlay_middle_loop, &Item::stickerAnimationMiddleDuration},
            {&Record::overlay_end_duration, &Item::stickerAnimationEndDuration},
            show};
}

Values words() {
    return {{&Record::text, &Item::clipText, &Item::setClipText}};
}

// A font file brings its own name, so the name comes last.
Values font() {
    return {{&Record::textFontFilePath, &Item::textFontFilePath, &Item::setTextFontFilePath},
            {[](Record& record, const Item& item) {
                 record.textFont = {item.textFont(), item.textFontSize()};
             },
             [](const Record& record, Item& item) {
                 // Compared after the file is set, so a name that came with the file is replaced
                 // if the record holds another one, and the size is checked last for the same
                 // reason.
                 if (item.textFont() != record.textFont.name)
                     item.setTextFont(record.textFont.name);
                 if (item.textFontSize() != record.textFont.size)
                     item.setTextFontSize(record.textFont.size);
             }}};
}

Values textColor() {
    // The colour has a field in the record; the other fields marked kTextColor are kept by name.
    return group(Item::kTextColor, {{&Record::textColor, &Item::textColor, &Item::setTextColor}});
}

// Undo and redo share one function, since each is handed the record of its own side: the undo
// record has the values from before the edit, the redo record those from after it. Without a clip
// nothing is noted.
Edit change(Values values, ItemsOf list) {
    const auto note = [=](Record& record, const Clip& clip, Film& film) {
        if (!clip) return;
        notePlace(record, clip, film, list);
        values.note(record, *clip);
    };
    const auto bringBack = [=](Record& record, Record&, Film& film) {
        const Clip clip = itemOf(record, film, list);
        if (!clip) return;
        values.bringBack(record, *clip);
    };
    return {note,
            [=](Record& redo, const Record& undo, Film& film) {
                // Finds the item through the place in the undo record, so the item must still
                // stand where it stood when the edit was noted.
                note(redo, itemOf(undo, film, list), film);
            },
            bringBack, bringBack};
}

// Keeps one record per clip in applyToAllArray, each with its own place and values, so clips that
// had different values get them back separately.
Edit changeOfAll(Values values, bool (*concerns)(const Item&), ItemsOf list) {
    const auto note = [=](Record& record, const Clip& clip, Film& film) {
        if (clip) notePlace(record, clip, film, list);
        for (const Clip& item : list(film, Kind::kVideo)) {
            // Added before the clip is judged, so that entries and clips keep the same index. Of
            // three clips where only the second is concerned, three entries are made and only the
            // middle one is filled.
            Record& kept = addTo(record.applyToAllArray);
            if (!concerns(*item)) continue;
            notePlace(kept, item, film, list);
            values.note(kept, *item);
        }
    };
    const auto bringBack = [=](const Record& record, Film& film) {
        // A clip that is no longer found at its place is passed over, and the others are still
        // restored.
        for (const auto& kept : record.applyToAllArray)
            if (const Clip item = itemOf(*kept, film, list)) values.bringBack(*kept, *item);
    };
    return ofFilm(note, bringBack);
}

// The type is ignored; the parameter is there to fit ItemsOf. Places noted with this list count
// differently from those of itemsOfKind, so an edit has to use one list throughout.
Clips userClips(const Film& film, int) {
    return film.videoArray;
}

}  // namespace lumbrey::history
