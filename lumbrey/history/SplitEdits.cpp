// One item becomes two.
#include <cmath>

#include "lumbrey/history/ClipValues.h"

namespace lumbrey::history {

namespace {

using Item = JqPlayerClip;

// What a cut divides between the halves.
Values divided() {
    return trims() + trackTimes() + speed() + keyFrames() + fades();
}

// The same of the half that undo takes away, where a record has both.
Values ofOtherHalf() {
    return {{&Record::lmsLeftTrimForSplit, &Item::clipTrimin, &Item::setClipTrimin},
            {&Record::lmsRightTrimForSplit, &Item::clipTrimout, &Item::setClipTrimout},
            {[](Record& record, const Item& item) {
                 record.timesForSplit = timesOf(item);
                 record.startTimeOfTrackForCurrentSplitDeleteObj = record.timesForSplit.in;
                 record.endTimeOfTrackForCurrentSplitDeleteObj = record.timesForSplit.out;
                 record.spliteDeleteKeyFrameAniamtionModelArray = copiesOf(item.keyFrameArray());
             },
             [](const Record& record, Item& item) {
                 if (!item.isOnMainTrack()) bringBackTimes(record.timesForSplit, item);
                 item.setKeyFrameArray(copiesOf(record.spliteDeleteKeyFrameAniamtionModelArray));
             }}};
}

// Whether these are two halves: the host tells of a cut before it knows whether it can be made. On
// the main track all clips touch.
bool areHalves(const Clip& first, const Clip& second) {
    if (!first || !second || first->clipFilePath() != second->clipFilePath()) return false;
    constexpr double kRounding = 0.05;
    const double gap = first->isOnMainTrack() ? second->clipTrimin() - first->clipTrimout()
                                              : second->clipInTrackIn() - first->clipInTrackOut();
    return std::abs(gap) < kRounding;
}

// Undo takes one half away and gives the other one the whole. A record's place is that of the half
// that goes, `neighbour` the way from there to the one that stays.
Edit split(int neighbour, std::function<void(Record&, const Clip&, Film&)> note) {
    const auto stays = [=](const Record& record, const Film& film) {
        return JqFilm::getClipFromArray(record.currentIndexFromTrack + neighbour,
                                        itemsOfKind(film, record.eType));
    };
    return {[=](Record& record, const Clip& clip, Film& film) {
                if (!clip) return;
                notePlace(record, clip, film);
                for (const Value& value : divided()) value.note(record, *clip);
                note(record, clip, film);
            },
            [=](Record& redo, const Record& undo, Film& film) {
                const Clip goes = itemOf(undo, film), whole = stays(undo, film);
                const Clip first = neighbour > 0 ? goes : whole;
                if (!areHalves(first, neighbour > 0 ? whole : goes)) return;
                // These may be of an earlier cut, where this one was refused.
                if (first->isOnMainTrack() ? first->clipTrimout() >= undo.lmsRightTrim
                                           : first->clipInTrackOut() >= undo.endTimeOfTrack)
                    return;
                notePlace(redo, goes, film);
                redo.deleteMediaObj = goes;
                noteItem(*redo.modelArray.emplace_back(std::make_shared<Record>()), goes, film);
                for (const Value& value : ofOtherHalf()) value.note(redo, *goes);
                for (const Value& value : divided()) value.note(redo, *whole);
            },
            [=](Record& undo, Record& redo, Film& film) {
                const Clip whole = stays(undo, film);
                if (!whole || !redo.deleteMediaObj) return;
                takeAway(redo, film);
                for (const Value& value : divided()) value.bringBack(undo, *whole);
            },
            [=](Record& redo, Record&, Film& film) {
                if (!redo.deleteMediaObj) return;
                // Undoing earlier edits may have made another kind of item of it.
                putBack(*redo.modelArray.front(), film);
                const Clip whole = stays(redo, film);
                for (const Value& value : divided()) value.bringBack(redo, *whole);
                for (const Value& value : ofOtherHalf())
                    value.bringBack(redo, *redo.deleteMediaObj);
            }};
}

// On the main track, the first half goes: the transition that follows stays with the second one.
//   | A | A' |  ->  |   A'   |
Edit splitOfClip() {
    return ofMainTrack(
        split(1, [](Record& record, const Clip& clip, Film&) { record.recordeMediaObj = clip; }));
}

// Elsewhere the second half goes.
//   | A | A' |  ->  |   A   |
void noteSecondHalf(Record& record, const Clip&, Film&) {
    record.splitAddObjAtIndex = record.currentIndexFromTrack++;
}

// The host tells of a cut sound after the cut: the whole ends where and how the second half does.
void noteCutSound(Record& record, const Clip& clip, Film& film) {
    noteSecondHalf(record, clip, film);
    const Clip second = itemOf(record, film);
    if (!areHalves(clip, second)) return;
    record.indexPath = second->indexPath;
    record.lmsRightTrim = second->clipTrimout();
    record.endTimeOfTrack = second->clipInTrackOut();
    record.audioFadeOut = second->audioFadeout();
    record.inClipTrackOut = second->inClipTrackOut;
}

}  // namespace

Edits splitEdits() {
    using Type = JqForwardAndUndoToolsType;
    return {
        {Type::ClipSplit, splitOfClip()},
        {Type::ClipSplit2, splitOfClip()},
        {Type::MusicSplit, split(-1, noteCutSound)},
        {Type::OverlayVideoSplit, split(-1, noteSecondHalf)},
    };
}

}  // namespace lumbrey::history
