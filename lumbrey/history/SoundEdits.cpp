// Music, dubs and sounds.
#include "lumbrey/history/ClipValues.h"

namespace lumbrey::history {

namespace {

using Item = JqPlayerClip;

// Pairs the record's loop flag with the item's getter and setter, so one entry serves for noting
// and for bringing back.
Values loop() {
    return {{&Record::isMusicCycle, &Item::audioLoop, &Item::setAudioLoop}};
}

// Both values are divided by the speed: at speed 2, a left trim of 4 and a duration of 10 are
// noted as 2 and 5. The lambda only writes to the record, and the item is const.
Values playedLength() {
    return forHost([](Record& record, const Item& item) {
        record.musicOriginLeftTrim = item.clipTrimin() / item.speed();
        record.musicOriginDuration = item.duration() / item.speed();
    });
}

}  // namespace

Edits soundEdits() {
    using Type = JqForwardAndUndoToolsType;
    // Built once for trimming, cycling and speed, which each note the trims and the track times
    // together.
    const Values times = trims() + trackTimes();
    return {
        {Type::MusicAdd, addition()},
        {Type::MusicVolume, change(volume() + keyFrames())},
        {Type::MusicTrim, change(times + fades())},
        {Type::MusicReplace, replacement()},
        {Type::MusicFade, change(fades())},
        {Type::MusicCycle, change(loop() + times)},
        {Type::MusicCopy, addition()},
        {Type::MusicMetaphone, change(file() + voice())},
        {Type::MusicDelete, removal()},
        {Type::MusicChangeDub, change(file() + voice())},
        {Type::MusicChangeDubForHS, change(file() + voice())},
        {Type::MusicSpeed, change(playedLength() + speed() + times)},
    };
}

}  // namespace lumbrey::history
