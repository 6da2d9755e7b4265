// One item becomes two.
#include <cmath>

#include "lumbrey/history/ClipValues.h"

namespace lumbrey::history {

namespace {

using Item = JqPlayerClip;

// What a cut divides between the halves.
Values divided() {
    return trims() + trackTimes() + speed() + keyFrames() + fades() + Values{"voiceShift"};
}

// The same of the half that undo takes away, where a record has both.
Values ofOtherHalf() {
    return {{&Record::lmsLeftTrimForSplit, &Item::clipTrimin, &Item::setClipTrimin},
            {&Record::lmsRightTrimForSplit, &Item::clipTrimout, &Item::setClipTrimout},
            {[](Record& record, const Item& item) {
                 record.timesForSplit = item.customTrackTimes();
                 record.startTimeOfTrackForCurrentSplitDeleteObj = item.clipInTrackIn();
                 record.endTimeOfTrackForCurrentSplitDeleteObj = item.clipInTrackOut();
                 record.spliteDeleteKeyFrameAniamtionModelArray = copiesOf(item.keyFrameArray());
             },
             [](const Record& record, Item& item) {
                 if (!item.isOnMainTrack()) item.setCustomTrackTimes(record.timesForSplit);
                 item.setKeyFrameArray(copiesOf(record.spliteDeleteKeyFrameAniamtionModelArray));
             }}};
}

// Whether these two were one item that has its place over the clips, or a sound.
bool areHalves(const Clip& first, const Clip& second) {
    constexpr double kRounding = 0.05;
    return first && second && first->clipFilePath() == second->clipFilePath() &&
           std::abs(second->clipInTrackIn() - first->clipInTrackOut()) < kRounding;
}

// A record has the places of both. Its own is that of the first half on the main track, and that of
// the second one elsewhere.
std::pair<Clip, Clip> halves(const Record& undo, const Film& film) {
    const Clips items = itemsOfKind(film, undo.eType);
    const int first = placeOf(undo, film) - (undo.splitAddObjAtIndex < undo.currentIndexFromTrack);
    return {JqFilm::getClipFromArray(first, items), JqFilm::getClipFromArray(first + 1, items)};
}

// The host tells of a cut before it knows whether it can be made.
bool wasMade(const Record& undo, const Film& film) {
    const auto [first, second] = halves(undo, film);
    if (first && first->isOnMainTrack()) return int(film.videoArray.size()) > undo.mainTrackCount;
    // Two halves may be of an earlier cut, where this one was refused.
    return areHalves(first, second) && first->clipInTrackOut() < undo.endTimeOfTrack;
}

// Undo takes the second half away and gives the first one the whole: records of earlier edits know
// that one. A redo record's place is that of the second half.
//   | A | A' |  ->  |   A   |
Edit split(std::function<void(Record&, const Clip&, Film&)> note) {
    return {[=](Record& record, const Clip& clip, Film& film) {
                if (!clip) return;
                notePlace(record, clip, film);
                record.splitAddObjAtIndex = record.currentIndexFromTrack + 1;
                if (!clip->isOnMainTrack())
                    std::swap(record.currentIndexFromTrack, record.splitAddObjAtIndex);
                divided().note(record, *clip);
                if (note) note(record, clip, film);
            },
            [](Record& redo, const Record& undo, Film& film) {
                if (!wasMade(undo, film)) return;
                const auto [first, goes] = halves(undo, film);
                notePlace(redo, goes, film);
                redo.deleteMediaObj = goes;
                noteItem(addTo(redo.modelArray), goes, film);
                ofOtherHalf().note(redo, *goes);
                divided().note(redo, *first);
            },
            [](Record& undo, Record& redo, Film& film) {
                const Clip whole = halves(undo, film).first;
                if (!whole || !redo.deleteMediaObj) return;
                takeAway(redo, film);
                divided().bringBack(undo, *whole);
            },
            [](Record& redo, Record& undo, Film& film) {
                if (!redo.deleteMediaObj) return;
                // Undoing earlier edits may have made another kind of item of it.
                putBack(*redo.modelArray.front(), film);
                const Clip whole = halves(undo, film).first;
                divided().bringBack(redo, *whole);
                ofOtherHalf().bringBack(redo, *redo.deleteMediaObj);
            }};
}

Edit splitOfClip() {
    return ofMainTrack(
        split([](Record& record, const Clip& clip, Film&) { record.recordeMediaObj = clip; }));
}

// The host tells of a cut sound after the cut: the whole ends where and how the second half does.
void noteCutSound(Record& record, const Clip& clip, Film& film) {
    const Clip second = halves(record, film).second;
    if (!areHalves(clip, second)) return;
    record.indexPath = second->indexPath;
    record.lmsRightTrim = second->clipTrimout();
    record.audioSoundTouchType = second->audioSoundTouchType;
    record.originStrFilePath = second->originStrFilePath;
    record.startTimeOfTrack = second->clipInTrackIn();
    record.endTimeOfTrack = second->clipInTrackOut();
    record.audioFadeOut = second->audioFadeout();
    record.times.out = second->customTrackTimes().out;
}

}  // namespace

Edits splitEdits() {
    using Type = JqForwardAndUndoToolsType;
    return {
        {Type::ClipSplit, splitOfClip()},
        {Type::ClipSplit2, splitOfClip()},
        {Type::MusicSplit, split(noteCutSound)},
        {Type::OverlayVideoSplit, split(nullptr)},
    };
}

}  // namespace lumbrey::history
