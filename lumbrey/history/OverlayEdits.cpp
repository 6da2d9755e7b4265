// Which items lie over the clips, where and when.
#include <algorithm>

#include "lumbrey/history/ClipValues.h"

namespace lumbrey::history {

namespace {

using Item = JqPlayerClip;
using Kind = JqMediaType;

// What the host reads of an item's frame, in the fields for its kind.
Values frame() {
    const auto note = [](Record& record, const Item& item) {
        if (item.mediaType == Kind::kTextWatermark) record.waterMarkRect = record.textDisplayRect;
        record.overlay_angle = record.fx_angle = item.clipRotate();
        record.fx_angle_scale = item.clipScale();
    };
    return place() + forHost(note) + rotation();
}

Values parameters() {
    return {{[](Record& record, const Item& item) {
                 record.fxParamArray = copiesOf(item.paramAdjustArray);
             },
             [](const Record& record, Item& item) {
                 item.paramAdjustArray = copiesOf(record.fxParamArray);
                 for (const auto& parameter : item.paramAdjustArray)
                     item.fxAdjustParamWithParamModel(*parameter);
             }}};
}

// An item's row among those of its kind, and when it is seen. The others of both lanes may have
// moved up or down for it.
Edit moveToLane() {
    const Edit edit = change(Values{{&Record::indexPath, &Item::indexPath}} + trackTimes());
    const auto bringBack = [=](Record& record, Record& opposite, Film& film) {
        bringBackRows(record, film);
        edit.undo(record, opposite, film);
    };
    return {[=](Record& record, const Clip& clip, Film& film) {
                edit.note(record, clip, film);
                noteRows(record, film);
            },
            [=](Record& redo, const Record& undo, Film& film) {
                edit.noteRedo(redo, undo, film);
                noteRows(redo, film);
                redo.toindexPath = undo.indexPath;
                redo.toIndexFromTrack = undo.currentIndexFromTrack;
            },
            bringBack, bringBack};
}

// A subtitle was spoken: two edits in one.
Edit dubbing() {
    const Edit text = moveToLane(), dub = addition();
    return {[=](Record& record, const Clip& subtitle, Film& film) {
                record.modelArray = {std::make_shared<Record>(), std::make_shared<Record>()};
                text.note(*record.modelArray[0], subtitle, film);
            },
            [=](Record& redo, const Record& undo, Film& film) {
                redo.isReloadTrackIndex = undo.isReloadTrackIndex;
                redo.modelArray = {std::make_shared<Record>(), std::make_shared<Record>()};
                text.noteRedo(*redo.modelArray[0], *undo.modelArray[0], film);
                dub.noteRedo(*redo.modelArray[1], *undo.modelArray[1], film);
            },
            [=](Record& undo, Record& redo, Film& film) {
                text.undo(*undo.modelArray[0], *redo.modelArray[0], film);
                dub.undo(*undo.modelArray[1], *redo.modelArray[1], film);
            },
            [=](Record& redo, Record& undo, Film& film) {
                dub.redo(*redo.modelArray[1], *undo.modelArray[1], film);
                text.redo(*redo.modelArray[0], *undo.modelArray[0], film);
            }};
}

}  // namespace

Edits overlayEdits() {
    using Type = JqForwardAndUndoToolsType;
    const Values times = trims() + trackTimes();
    return {
        {Type::OverlayAdd, addition()},
        {Type::OverlayCopy, addition()},
        {Type::OverlayDelete, removal()},
        {Type::OverlayReplace, replacement()},

        {Type::OverlayVideoAdd, addition()},
        {Type::OverlayVideoCopy, addition()},
        {Type::OverlayImageSmarttingKeyAdd, addition()},
        {Type::OverlayVideoDelete, removal()},
        {Type::SwitchOverlayVideoAdd, addition()},
        {Type::SwitchOverlayVideoDelete, removal()},

        {Type::MosaicAdd, addition()},
        {Type::MosaicCopy, addition()},
        {Type::MosaicDelete, removal()},
        {Type::MosaicChange, replacement()},

        {Type::EffectAdd, addition()},
        {Type::EffectCopy, addition()},
        {Type::EffectDelete, removal()},
        {Type::EffectReplace, replacement()},
        {Type::EffectMusicChange, change(parameters() + volume())},
        {Type::FxAdjustParam, change(parameters() + volume())},

        {Type::DrawingAdd, addition()},
        {Type::DrawingCopy, addition()},
        {Type::DrawingDelete, removal()},
        {Type::DrawingEditFade, change(animation())},
        {Type::DrawingEditFade2, change(animation())},

        {Type::StickerIndexPathChange, moveToLane()},
        {Type::TextToAudio, dubbing()},
        {Type::StickerStartTimeChange, change(times)},
        {Type::StickerEndTimeChange, change(times)},
        {Type::StickerRect, change(frame())},
        {Type::StickerRotate, change(frame() + keyFrames())},
        {Type::KeyFrame, change(keyFrames())},
        {Type::KeyFrame2, change(keyFrames())},
        {Type::OverlayOpacity, change(opacity() + keyFrames())},
    };
}

}  // namespace lumbrey::history
