#pragma once

#include <functional>
#include <map>

#include "lumbrey/history/JqForwardAndUndoToolsModel.h"
#include "lumbrey/history/JqForwardAndUndoToolsType.h"
#include "lumbrey/session/JqPlayerManager.h"

// How each kind of edit is noted, undone and redone. A new kind is a row in one of the tables.
namespace lumbrey::history {

using Film = JqPlayerManager;
using Clip = JqFilm::Clip;
using Clips = JqFilm::Clips;
using Record = JqForwardAndUndoToolsModel;

struct Edit {
    // Before the user's edit, notes what it is about to change. What an edit adds is noted after
    // it.
    std::function<void(Record&, const Clip&, Film&)> note;
    // Before a step is undone for the first time, notes what redo will bring back.
    std::function<void(Record& redo, const Record& undo, Film&)> noteRedo;
    // Each brings back what its first record says; the second one is the opposite. Without them,
    // the host does it.
    std::function<void(Record&, Record&, Film&)> undo, redo;
    // After the host did its part of either, brings back what it can't know.
    std::function<void(Record&, Film&)> complete;
};

// One that notes the same before undo and redo, and brings back the same. Redo has no item to note.
Edit ofFilm(std::function<void(Record&, const Clip&, Film&)> note,
            const std::function<void(const Record&, Film&)>& bringBack);

using Edits = std::map<int, Edit>;  // by JqForwardAndUndoToolsType
Edits filmEdits();                  // canvas, cover, watermarks, subtitles made from speech
Edits themeEdits();
Edits structureEdits();  // which clips the main track has
Edits transitionEdits();
Edits splitEdits();    // one item becomes two
Edits clipEdits();     // what a clip of the main track, or a picture in it, looks and sounds like
Edits soundEdits();    // music, dubs and sounds
Edits textEdits();     // how texts read and look
Edits overlayEdits();  // which items lie over the clips, where and when

// Appends an empty record.
inline Record& addTo(std::vector<std::shared_ptr<Record>>& records) {
    return *records.emplace_back(std::make_shared<Record>());
}

// --- Where the item is ---

using ItemsOf = Clips (*)(const Film&, int mediaType);
// The list that a kind of item is counted in. The main track counts with the theme's header.
Clips itemsOfKind(const Film& film, int mediaType);
bool hasHeader(const Clips& items);
void notePlace(Record& record, const Clip& clip, const Film& film, ItemsOf list = itemsOfKind);
// The place today: the host may have made the theme anew, with a header or without.
int placeOf(const Record& record, const Film& film, ItemsOf list = itemsOfKind);
// Null where none is.
Clip itemOf(const Record& record, const Film& film, ItemsOf list = itemsOfKind);

// The same of an item that an edit added. Where the host told of it before it was in the film, the
// item itself says which it is.
Clip addedItem(const Record& record, const Film& film);

// --- Items that come and go ---

// An item that the edit added, and one that it removed.
Edit addition();
Edit removal();
// One that gave its place to another, which is found where it was.
Edit replacement(Clip (*findOther)(const Record&, const Film&) = addedItem);

// The steps that they are made of.
void noteItem(Record& record, const Clip& clip, const Film& film);
void putBack(Record& record, Film& film);
void takeAway(Record& record, Film& film);
// The rows of all items of the record's kind: others move up or down when one comes or goes.
void noteRows(Record& record, const Film& film);
void bringBackRows(const Record& record, const Film& film);

// --- What follows the main track: transitions, and a theme, which has something for each clip ---

void noteTransition(Record& record, const Clip& transition, const Film& film);  // for the host
void noteFollowers(Record& record, const Film& film);
// Makes the theme anew, with the header and tail that the record has. The user's transitions go;
// the next one brings them back.
void reloadTheme(const Record& record, Film& film);
void bringBackFollowers(const Record& record, Film& film, bool hasTrackChanged);
// An edit that they follow.
Edit ofMainTrack(const Edit& edit);

std::vector<Record::Times> timesOf(const Clips& items);
void bringBackTimes(const std::vector<Record::Times>& times, const Clips& items);

}  // namespace lumbrey::history
