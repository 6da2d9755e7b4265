/*
 * Makes the edits that add, remove or replace items, and finds items again by their place in a
 * list. An edit has four steps: note fills the undo record, noteRedo fills the redo record from
 * the film as the edit left it, and undo and redo each get their own record first and the opposite
 * one second. A removed item lives on in its record's deleteMediaObj until insert() puts it back
 * with the values noted for it. Places only mean the same item while the film is in the state they
 * were noted in, so edits have to be undone in reverse order.
 */
#include "lumbrey/history/Edit.h"

#include <algorithm>

#include "lumbrey/history/ClipValues.h"

namespace lumbrey::history {

using Kind = JqMediaType;

// Photos and videos share one list, so a place on the main track counts both kinds together.
Clips itemsOfKind(const Film& film, int mediaType) {
    switch (mediaType) {
        case Kind::kImage:
        case Kind::kVideo:
            return film.mainTrackVideoArray();
        case Kind::kFx:
            return film.fxArray;
        case Kind::kMosaic:
            return film.mosaicCollectionArray();
        default:
            return film.getMediaArrayWithClipType(mediaType);
    }
}

bool hasHeader(const Clips& items) {
    return !items.empty() && items.front()->isThemeHeader && items.front()->isOnMainTrack();
}

// The clip must not be null. One that isn't in the list gets place -1, and whether a header stood
// in front is noted so that placeOf() can correct the place later.
void notePlace(Record& record, const Clip& clip, const Film& film, ItemsOf list) {
    const Clips items = list(film, clip->mediaType);
    const auto found = std::ranges::find(items, clip);
    record.eType = clip->mediaType;
    record.currentIndexFromTrack = found == items.end() ? -1 : int(found - items.begin());
    record.isHeaderCounted = hasHeader(items);
    record.indexPath = clip->indexPath;
}

int placeOf(const Record& record, const Film& film, ItemsOf list) {
    const int place = record.currentIndexFromTrack;
    // This is 1, 0 or -1. A clip noted at 3 behind a header is looked for at 2 once the header is
    // gone, and one noted at 0 without a header at 1 once there is one. The header's own 0 would
    // become -1, which means "not found", so the result stops at 0.
    const int change = int(hasHeader(list(film, record.eType))) - int(record.isHeaderCounted);
    return place < 0 ? place : std::max(place + change, 0);
}

// Goes by place and not by object, so it also finds an item that was made anew since. Callers have
// to expect null.
Clip itemOf(const Record& record, const Film& film, ItemsOf list) {
    return JqFilm::getClipFromArray(placeOf(record, film, list), list(film, record.eType));
}

// --- Items that come and go ---

namespace {

// What an item has to have again when it comes back, whatever became of it meanwhile. A clip that
// went from the main track into the picture is placed in another way there.
const Values& keptValues() {
    // Built on first use and then shared. Anything not listed here stays as the kept object has
    // it.
    static const Values values =
        file() + place() + trims() + trackTimes() + background() +
        Values{{&Record::text, &JqPlayerClip::clipText, &JqPlayerClip::setClipText},
               {&Record::musicName, &JqPlayerClip::musicName},
               {&Record::mediaOriginalDuration, &JqPlayerClip::minDuration,
                &JqPlayerClip::setMinDuration}};
    return values;
}

// What follows a person belongs to the clip that shows the person, and is made anew there, at its
// old place among the others.
void putBackAiMosaic(Record& record, Film& film) {
    constexpr double kInside = 0.01;
    const JqPlayerClip& old = *record.deleteMediaObj;
    // A moment just after the mosaic's start, so that the search lands inside the clip and not on
    // the border with the one before. If no clip is there, nothing is put back.
    const Clip video = film.findClipInVideoArrayWithTime(old.aiMosaicMinInTrackIn + kInside);
    if (!video) return;
    const Clip item = video->addAiMosaicItemLike(old);
    // From here on the record stands for the new object, and old, which refers to the previous
    // one, is not read again.
    record.deleteMediaObj = item;
    Clips& items = video->aiMosaicArray;
    const Clips all = itemsOfKind(film, record.eType);
    // How many places too far back the new item is in the list of all mosaics. The last item of
    // this clip moves forward by that many: at 5 instead of 3, with three others in the clip, it
    // goes to index 3 - 2 = 1. The clamp keeps it within this clip's own list.
    const auto ahead = std::ranges::find(all, item) - all.begin() - record.currentIndexFromTrack;
    const auto others = long(items.size()) - 1;
    std::rotate(items.begin() + std::clamp(others - ahead, 0L, others), items.end() - 1,
                items.end());
}

void insert(Record& record, Film& film) {
    const Clip item = record.deleteMediaObj;
    // Nothing shows the item now. It brings these values along when it is inserted.
    item->mediaType = record.eType;
    // Also needed for mosaics that follow a person, since the new one is modelled on this object.
    keptValues().bringBack(record, *item);
    item->indexPath = record.indexPath;
    if (item->isCurrentSelectedRemoveBackgroundState && item->removeBackgroundCurrentState == 1)
        item->removeBackgroundCurrentState = 0;  // that work isn't going on any more
    if (item->isRelateAi) return putBackAiMosaic(record, film);
    film.insertClip(item, placeOf(record, film));
    // Trims and track times are set a second time after this, so that they hold even if inserting
    // the item shifted them.
    film.stackClip(item, record.indexInLayer);
    (trims() + trackTimes()).bringBack(record, *item);
}

}  // namespace

// Keeps the object itself, not a copy, which is why the values that may change meanwhile are noted
// beside it.
void noteItem(Record& record, const Clip& clip, const Film& film) {
    if (!clip) return;
    notePlace(record, clip, film);
    record.deleteMediaObj = clip;
    record.indexInLayer = film.placeInLayer(clip, clip);
    keptValues().note(record, *clip);
    noteRows(record, film);
}

// An addition may be noted before its item is in the list. The place is then -1 and the noted
// object is used directly.
Clip addedItem(const Record& record, const Film& film) {
    return record.currentIndexFromTrack < 0 ? record.deleteMediaObj : itemOf(record, film);
}

void putBack(Record& record, Film& film) {
    if (!record.deleteMediaObj) return;
    insert(record, film);
    // Comes after the insertion, because the noted rows include the item's own.
    bringBackRows(record, film);
}

// The host told of the item when the others had made room for it. Effects, mosaics and the main
// track have no lanes.
void takeAway(Record& record, Film& film) {
    // Only rows behind the item in its section move up: with row 2 gone, 3 and 4 become 2 and 3,
    // while row 1 and other sections stay.
    const Clip item = itemOf(record, film);
    if (!item) return;
    film.removeClip(item);
    if (!record.indexPath || item->isOnMainTrack()) return;
    for (const Clip& other : film.getMediaArrayWithClipType(record.eType))
        if (auto& place = other->indexPath; place && place->section == record.indexPath->section &&
                                            place->row > record.indexPath->row)
            --place->row;
}

void noteRows(Record& record, const Film& film) {
    record.rowsOfKind.clear();
    for (const Clip& item : itemsOfKind(film, record.eType))
        record.rowsOfKind.push_back(item->indexPath);
}

void bringBackRows(const Record& record, const Film& film) {
    const Clips items = itemsOfKind(film, record.eType);
    // Rows are matched by position alone; if the lists differ in length, the surplus items keep
    // their rows.
    for (size_t i = 0; i < std::min(items.size(), record.rowsOfKind.size()); ++i)
        items[i]->indexPath = record.rowsOfKind[i];
}

// For edits that need no single clip: the redo note gets a null clip, so the function passed in
// must cope with that.
Edit ofFilm(std::function<void(Record&, const Clip&, Film&)> note,
            const std::function<void(const Record&, Film&)>& bringBack) {
    const auto either = [=](Record& record, Record&, Film& film) { bringBack(record, film); };
    return {note, [=](Record& redo, const Record&, Film& film) { note(redo, nullptr, film); },
            either, either};
}

// Wraps an edit so that the followers are noted after its own values and brought back after the
// main track is in its final state.
Edit ofMainTrack(const Edit& edit) {
    const auto follow = [](const auto& bringBack) {
        return [=](Record& record, Record& opposite, Film& film) {
            bringBack(record, opposite, film);
            bringBackFollowers(record, film, true);
        };
    };
    return {[=](Record& record, const Clip& clip, Film& film) {
                edit.note(record, clip, film);
                noteFollowers(record, film);
            },
            [=](Record& redo, const Record& undo, Film& film) {
                edit.noteRedo(redo, undo, film);
                noteFollowers(redo, film);
            },
            follow(edit.undo), follow(edit.redo)};
}

std::vector<Record::Times> timesOf(const Clips& items) {
    std::vector<Record::Times> times;
    for (const Clip& item : items) times.push_back(item->customTrackTimes());
    return times;
}

void bringBackTimes(const std::vector<Record::Times>& times, const Clips& items) {
    for (size_t i = 0; i < std::min(times.size(), items.size()); ++i)
        items[i]->setCustomTrackTimes(times[i]);
}

Edit addition() {
    return {noteItem,
            [](Record& redo, const Record& undo, Film& film) {
                const Clip item = addedItem(undo, film);
                // If the item has left the film by now, nothing is noted here.
                if (film.findIndexClipInArray(item) >= 0) noteItem(redo, item, film);
            },
            [](Record&, Record& redo, Film& film) { takeAway(redo, film); },
            [](Record& redo, Record&, Film& film) { putBack(redo, film); }};
}

Edit removal() {
    return {noteItem,
            [](Record& redo, const Record& undo, Film& film) {
                // The item is already gone when this runs, so its place is copied from the undo
                // record; the rows are those of the items that remain.
                redo.eType = undo.eType;
                redo.currentIndexFromTrack = undo.currentIndexFromTrack;
                redo.isHeaderCounted = undo.isHeaderCounted;
                noteRows(redo, film);
            },
            [](Record& undo, Record&, Film& film) { putBack(undo, film); },
            [](Record& redo, Record&, Film& film) {
                film.removeClip(itemOf(redo, film));
                bringBackRows(redo, film);
            }};
}

Edit replacement(Clip (*findOther)(const Record&, const Film&)) {
    const auto exchange = [](Record& record, Record& opposite, Film& film) {
        const Clip shown = opposite.deleteMediaObj;
        // A mosaic that follows a person may have been replaced by a new object, so the noted one
        // isn't in the film and its place is used instead.
        const bool wasMadeAnew = shown && shown->isRelateAi && film.findIndexClipInArray(shown) < 0;
        // Removed before the other is inserted, so that the noted place is counted without it. A
        // record with no object ends in a plain removal.
        film.removeClip(wasMadeAnew ? itemOf(opposite, film) : shown);
        if (record.deleteMediaObj) insert(record, film);
    };
    return {noteItem,
            [=](Record& redo, const Record& undo, Film& film) {
                noteItem(redo, findOther(undo, film), film);
            },
            exchange, exchange};
}

}  // namespace lumbrey::history
