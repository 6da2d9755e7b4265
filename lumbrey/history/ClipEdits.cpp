// What a clip of the main track, or a picture in it, looks and sounds like.
#include "lumbrey/history/ClipValues.h"

namespace lumbrey::history {

namespace {

using Item = JqPlayerClip;
using Kind = JqMediaType;

bool isClip(const Item& item) {
    return item.isOnMainTrack();
}
bool isFilm(const Item& item) {
    return item.mediaType == Kind::kVideo;
}
bool isUsersClip(const Item& item) {
    return item.isOnMainTrack() && !item.mbCreateByTheme;
}
bool isUsersPhoto(const Item& item) {
    return item.mediaType == Kind::kImage && !item.mbCreateByTheme;
}

Values crop() {
    return group(Item::kCrop,
                 {{&Record::imageRatioRect, &Item::inClipRect, &Item::setInClipRect},
                  {&Record::imageRatioRotate, &Item::inClipRotate, &Item::setInClipRotate},
                  {&Record::currentAspectRatio, &Item::currentAspectRatio}});
}

// Setting the ready-made move, even to none, shows the one from A to B anew.
Values cameraMove() {
    return {{&Record::isAtoBEffect, &Item::hasAtoB},
            {&Record::APoint, &Item::clipAPositionToZero},
            {&Record::BPoint, &Item::clipBPositionToZero},
            {&Record::AScale, &Item::clipAScale},
            {&Record::BScale, &Item::clipBScale},
            {[](Record& record, const Item& item) {
                 record.photoClipAnimation = item.photoClipAnimation();
             },
             [](const Record& record, Item& item) {
                 item.setPhotoClipAnimation(record.photoClipAnimation);
             }}};
}

// Turning a film round changes its file, its trims and its matte together. The record has the names
// of the files in both directions, so that nothing has to be written again.
Values direction() {
    const Values files = {{&Record::videoReverseFileStr, &Item::videoReverseFileStr},
                          {&Record::videoMattingReverseFileStr, &Item::videoMattingReverseFileStr},
                          "orignClipFilePath",
                          "originVideoMattingReverseFileStr"};
    const Values turn = {{[](Record& record, const Item& item) {
                              record.isReverseVideoType = item.isReverseVideoType ? 1 : 2;
                              record.reverseStatus = item.reverseStatus;
                              record.reverseVideoSpeed = item.speed();
                          },
                          [files](const Record& record, Item& item) {
                              const bool isBackwards = record.reverseStatus == 1;
                              if (isBackwards == (item.reverseStatus == 1)) return;
                              if (isBackwards) {
                                  files.bringBack(record, item);
                                  item.reverseStatus = 2;
                              }
                              item.restoreReverseVideoClip();
                              item.reverseStatus = record.reverseStatus;
                          }}};
    return turn + files + trims() + Values{"voiceShift"};
}

Edit reversal() {
    return change(direction() + forHost(file() + volume() + trackTimes()));
}

// What an exchange of the media brings along.
Values media() {
    return Values{{&Record::eType, &Item::mediaType}} + file() +
           Values{{&Record::strFileURL, &Item::inRecordClipURL},
                  {&Record::identifier, &Item::assetIdentifier}} +
           length() + trims() + matte();
}

Values separation() {
    return {{&Record::isAudioSeperation, &Item::isAudioSeperation}, "isSeperationToMusic"};
}

Values changedVoice() {
    return voice() +
           Values{{&Record::originStrFilePath, &Item::originStrFilePath}, "audioChangeFile"};
}

Edit changedVoiceOfClip() {
    Edit edit = change(changedVoice());
    edit.undo = edit.redo = [bringBack = edit.undo](Record& record, Record& opposite, Film& film) {
        bringBack(record, opposite, film);
        film.videoAudioChange();
    };
    return edit;
}

}  // namespace

Edits clipEdits() {
    using Type = JqForwardAndUndoToolsType;
    return {
        {Type::BackgroundChange, change(background())},
        {Type::BackgroundApplyToAll, changeOfAll(background(), isClip, userClips)},
        // Turning the clip round shows its old film, so the film comes after that.
        {Type::ClipExchange, ofMainTrack(change(direction() + media() + speed()))},
        {Type::ClipScale, change(place() + keyFrames())},
        {Type::ClipPoint, change(place() + keyFrames())},
        {Type::ClipTrim, ofMainTrack(change(trims() + speed() + keyFrames()))},
        {Type::ClipSpeed, ofMainTrack(change(speed() + keyFrames()))},
        {Type::ClipSpeedAdjustSpeed, ofMainTrack(change(speed() + keyFrames()))},
        {Type::ClipSpeedApplyToAll, ofMainTrack(changeOfAll(speed() + keyFrames(), isFilm))},
        {Type::ClipVolume, change(volume() + keyFrames())},
        {Type::ClipVolumeApplyToAll, changeOfAll(volume() + keyFrames(), isFilm)},
        {Type::ClipAdjust, change(colors())},
        {Type::ClipAdjustApplyToAll, changeOfAll(colors(), isUsersClip)},
        {Type::ClipReverse, reversal()},
        {Type::ClipRotate, change(place() + rotation() + keyFrames())},
        {Type::ClipFlip,
         change({{&Record::clipFlip, &Item::clipFlipType, &Item::setClipFlipType}})},
        {Type::ClipRAndSEdit, change(crop())},
        {Type::ClipDuration, ofMainTrack(change(length() + keyFrames()))},
        {Type::ClipDurationApplyToAll,
         ofMainTrack(changeOfAll(length() + keyFrames(), isUsersPhoto))},
        {Type::ClipSmarttingKey, change(file() + matte())},
        {Type::ClipImageAnimation, change(place() + cameraMove())},
        // Its tempo makes the clip longer or shorter.
        {Type::VideoAudioConvert, ofMainTrack(changedVoiceOfClip())},
        {Type::VideoAudioConvertForHS, ofMainTrack(changedVoiceOfClip())},
        // A theme has looks of its own, which show again.
        {Type::FilterAdd, ofMainTrack(change(look(), userClips))},
        {Type::FilterStrength, ofMainTrack(change(look() + keyFrames(), userClips))},
        {Type::FilterApplyToAll, ofMainTrack(changeOfAll(look(), isClip, userClips))},
        {Type::ClipGestureRotate, change(place() + rotation() + keyFrames())},
        {Type::VideoCustomMask, change(mask() + opacity())},
        {Type::AudioSeparation, change(separation())},
        {Type::AudioRecovery, change(separation())},

        {Type::OverlayVideoAudioVoiceChangerForHS, change(changedVoice())},
        {Type::OverlayVideoGreenCurtain, change({})},
        {Type::OverlayVideoSpeed, change(speed() + trims() + trackTimes() + keyFrames())},
        {Type::OverlayVideoVolume, change(volume())},
        {Type::OverlayVideoReverse, reversal()},
        {Type::OverlayVideoAdjust, change(colors())},
        {Type::OverlayImageSmarttingKey, change(media() + place() + rotation())},
        {Type::OverlayCustomMask, change(mask() + opacity())},
        {Type::OverlayCustomMask2, change(mask() + opacity())},
    };
}

}  // namespace lumbrey::history
