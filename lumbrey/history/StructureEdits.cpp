// Which clips the main track has, and in which order.
#include <algorithm>

#include "lumbrey/history/Edit.h"

namespace lumbrey::history {

namespace {

// Clips were added, one or several in a row. Undo finds them by their place, and redo has them.
//   A B  ->  A x y B        place 1, two clips
// Where the host told of one before it was in the film, that one says where it is now.
void noteAdded(Record& redo, const Record& undo, Film& film) {
    const int count = std::max(undo.splitAddObjAtIndex, 1);
    const Clips track = film.mainTrackVideoArray();
    const int first = undo.currentIndexFromTrack >= 0
                          ? placeOf(undo, film)
                          : int(std::ranges::find(track, undo.deleteMediaObj) - track.begin());
    for (int i = first; i < int(track.size()) && int(redo.applyToAllArray.size()) < count; ++i)
        if (!track[i]->mbCreateByTheme) noteItem(addTo(redo.applyToAllArray), track[i], film);
}

// Where the host told of the clips when they were there, the transitions were noted with them:
//   A ~ x ~ B  ->  A ~ B
void leaveOut(const Record& added, Record& record) {
    const Record& clip = *added.applyToAllArray.front();
    const int first =
        clip.currentIndexFromTrack - int(clip.isHeaderCounted) + int(record.isHeaderCounted);
    const int count = int(added.applyToAllArray.size());
    if (record.mainTrackCount != added.mainTrackCount) return;
    record.mainTrackCount -= count;
    for (int& place : record.themeReplacedPlaces)
        if (place >= first + count) place -= count;
    for (size_t i = record.transitionIndexArray.size(); i-- > 0;) {
        int& place = record.transitionIndexArray[i];
        if (place >= first + count) {
            place -= count;
        } else if (place >= first) {
            record.transitionObjArray.erase(record.transitionObjArray.begin() + long(i));
            record.transitionDurations.erase(record.transitionDurations.begin() + long(i));
            record.transitionIndexArray.erase(record.transitionIndexArray.begin() + long(i));
        }
    }
}

// Whether the host has let the theme follow before it told of the clips. Then what the theme made
// of the film was noted with them, and it has to follow once more when they go.
bool isThemeAhead(const Clip& added, const Film& film) {
    if (!film.themeModel) return false;
    return added ? added->isDressed
                 : std::ranges::all_of(film.videoArray, &JqPlayerClip::isDressed);
}

Edit clipsAdded() {
    Edit edit = ofMainTrack({[](Record& record, const Clip& clip, Film& film) {
                                 record.isHeaderCounted = hasHeader(film.mainTrackVideoArray());
                                 if (!clip) return;
                                 notePlace(record, clip, film);
                                 record.deleteMediaObj = clip;
                             },
                             noteAdded,
                             [](Record& undo, Record& redo, Film& film) {
                                 if (redo.applyToAllArray.empty()) return;
                                 for (const auto& added : redo.applyToAllArray)
                                     film.removeClip(added->deleteMediaObj);
                                 leaveOut(redo, undo);
                             },
                             [](Record& redo, Record&, Film& film) {
                                 for (const auto& added : redo.applyToAllArray)
                                     putBack(*added, film);
                             }});
    edit.note = [note = edit.note](Record& record, const Clip& clip, Film& film) {
        note(record, clip, film);
        record.isThemeAhead = isThemeAhead(clip, film);
    };
    edit.undo = [undo = edit.undo](Record& record, Record& redo, Film& film) {
        undo(record, redo, film);
        if (record.isThemeAhead) film.reloadCurrentTheme(film.themePath);
    };
    return edit;
}

Edit clipRemoved() {
    Edit edit = removal();
    edit.note = [note = edit.note](Record& record, const Clip& clip, Film& film) {
        note(record, clip, film);
        if (!clip) return;
        record.isLastMediaObj = !film.videoArray.empty() && film.videoArray.back() == clip;
        record.splitAddObjAtIndex = record.currentIndexFromTrack + 1;
        if (const Clip transition = film.getTransitionClip(clip))
            noteTransition(addTo(record.applyToAllArray), transition, film);
    };
    edit.noteRedo = [note = edit.noteRedo](Record& redo, const Record& undo, Film& film) {
        note(redo, undo, film);
        redo.isLastMediaObj = undo.isLastMediaObj;
    };
    return ofMainTrack(edit);
}

// A clip was moved, from one row of videoArray to another.
Edit clipMoved() {
    const auto moveBack = [](Record& record, Record&, Film& film) {
        if (record.indexPath && record.toindexPath)
            film.exchangeClipAtIndex(record.indexPath->row, record.toindexPath->row, true);
    };
    return ofMainTrack({[](Record&, const Clip&, Film&) {},
                        [](Record& redo, const Record& undo, Film&) {
                            redo.eType = undo.eType;
                            redo.indexPath = undo.toindexPath;
                            redo.toindexPath = undo.indexPath;
                        },
                        moveBack, moveBack});
}

}  // namespace

Edits structureEdits() {
    using Type = JqForwardAndUndoToolsType;
    return {
        {Type::ClipRatedAdd, clipsAdded()},       {Type::ClipCopy, clipsAdded()},
        {Type::ClipAddClip, clipsAdded()},        {Type::SwitchOverlayClipAdd, clipsAdded()},
        {Type::ClipDelete, clipRemoved()},        {Type::SwitchClipDelete, clipRemoved()},
        {Type::ClipIndexPathChange, clipMoved()},
    };
}

}  // namespace lumbrey::history
