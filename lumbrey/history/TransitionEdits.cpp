// The transitions between the clips.
#include <algorithm>
#include <cmath>
#include <map>

#include "lumbrey/history/ClipValues.h"
#include "platform/Bundle.h"

namespace lumbrey::history {

namespace {

// Searches by the slot that a transition carries, not by its position in the array: with slots 0
// and 2 taken, index 2 gives the second element and index 1 gives null.
Clip transitionAfter(int index, const Film& film) {
    const auto found = std::ranges::find(film.transitionArray, index, [](const Clip& transition) {
        return transition->clipTransitionIndex;
    });
    return found == film.transitionArray.end() ? nullptr : *found;
}

// Themes of old drafts name their transitions by materials that come with the app, some of which
// have other names today. Empty where there is none.
std::string currentMaterial(const std::string& path) {
    // Keys are compared with the whole path, not with its last part. Names that map to themselves
    // have to be listed too, since a name not found here gives an empty result.
    static const std::map<std::string, std::string> kNewNames = {{"buttom_1s", "down_1s"},
                                                                 {"top_1s", "up_1s"},
                                                                 {"left_1s", "left_1s"},
                                                                 {"right_1s", "right_1s"},
                                                                 {"1", "fade_2s"},
                                                                 {"2", "clock"},
                                                                 {"3", "shutter_1s"},
                                                                 {"4", "disssolve"},
                                                                 {"5", "black_1s"},
                                                                 {"6", "white_1s"},
                                                                 {"7", "circle_1s"},
                                                                 {"blink_2s", "blink_2s"},
                                                                 {"bubble_2s", "bubble_2s"},
                                                                 {"cross_3s", "cross_2s"},
                                                                 {"float_3s", "float_2s"},
                                                                 {"flower_3s", "flower_2s"},
                                                                 {"hexagram_3s", "hexagram_2s"},
                                                                 {"draw_2s", "draw_2s"},
                                                                 {"leap_1s", "leap_1s"},
                                                                 {"love_3s", "love_2s"},
                                                                 {"meteor_2s", "meteor_2s"},
                                                                 {"mix_3s", "mix_2s"},
                                                                 {"simple_3s", "simple_2s"},
                                                                 {"wave_3s", "wave_2s"}};
    // A file that is still there wins over the materials of the app.
    if (JqPlayerClip::fileExists(path)) return path;
    const platform::Bundle& app = platform::Bundle::main();
    // Without the trailing slash, the search for the last one finds the bundle's own name:
    // "a/b.bundle/" gives "b.bundle". A path with no slash at all is taken whole, as npos + 1 is
    // 0.
    const std::string folder = path.ends_with('/') ? path.substr(0, path.size() - 1) : path;
    if (folder.ends_with(".bundle")) return app.find(folder.substr(folder.rfind('/') + 1), "");
    const auto renamed = kNewNames.find(path);
    return renamed == kNewNames.end() ? "" : app.find(renamed->second, "bundle");
}

// The same item, with another object of the engine.
void insert(const Clip& transition, int index, Film& film) {
    // Only what a theme made is looked up among the app's materials; a user's transition goes in
    // with the path it has.
    if (transition->mbCreateByTheme) {
        const std::string path = currentMaterial(transition->clipFilePath());
        // With no material to show, the slot stays empty, and bringBackFollowers() passes over it
        // when it builds the final list.
        if (path.empty()) return;
        if (path != transition->clipFilePath()) transition->configJsonModelWithDir(path);
    }
    film.initTransEngineWithClip(transition, index);
}

// Whether the theme changes the clips themselves.
bool dressesClips(const Film& film) {
    // Decides whether noteFollowers() notes each clip's dress. The film needs a theme, and that
    // theme either sets the timeline type to one of these two or has a background colour other
    // than 0.
    return film.themeModel &&
           (film.timelineType == Film::kFixedLengths || film.timelineType == Film::kBeatSync ||
            film.themeModel->backgroundColor != 0);
}

Values dress() {
    using Item = JqPlayerClip;
    return Values{{&Record::startTimeOfTrack, &Item::inClipTrackIn},
                  {&Record::endTimeOfTrack, &Item::inClipTrackOut}} +
           length() + trims() + place() + background();
}

// Each kept record points to the clip it was noted from. Clips that have left the film since are
// skipped.
void bringBackDress(const Record& record, const Film& film) {
    for (const auto& kept : record.dressedClipArray)
        if (film.findIndexClipInArray(kept->deleteMediaObj) >= 0)
            dress().bringBack(*kept, *kept->deleteMediaObj);
}

// Edits of transitions leave the clips of the track as they are, hence false: the theme is
// reloaded only if one of its transitions is missing.
void bringBackTransitions(const Record& record, Film& film) {
    bringBackFollowers(record, film, false);
}

// One transition came, went, was exchanged, or takes another time.
Edit oneTransition() {
    const auto note = [](Record& record, const Clip& transition, Film& film) {
        noteTransition(record, transition, film);
        noteFollowers(record, film);
    };
    Edit edit = ofFilm(note, bringBackTransitions);
    // The transition now in the old one's slot is noted, which after an exchange is another
    // object. After a removal there is none, and the old one is noted again. The slot must come
    // from the undo record's object, as the film may no longer have it.
    edit.noteRedo = [=](Record& redo, const Record& undo, Film& film) {
        const Clip old = undo.deleteMediaObj;
        const Clip shown = old ? transitionAfter(old->clipTransitionIndex, film) : nullptr;
        note(redo, shown ? shown : old, film);
        redo.currentIndexOfTrans = undo.currentIndexOfTrans;
    };
    return edit;
}

Edit allTransitions() {
    const auto note = [](Record& record, const Clip&, Film& film) {
        // A clip without a transition still gets its record, left blank by noteTransition(), so
        // that row i here belongs to row i of videoArray.
        for (const Clip& clip : film.videoArray)
            noteTransition(addTo(record.applyToAllArray), film.getTransitionClip(clip), film);
        noteFollowers(record, film);
    };
    return ofFilm(note, bringBackTransitions);
}

// The start of the last clip on the main track, or 0 for an empty track. transitionAdded()
// compares it before and after undo.
double beginOfLast(const Film& film) {
    const Clips track = film.mainTrackVideoArray();
    return track.empty() ? 0 : track.back()->clipInTrackIn();
}

// The host tells of a new transition when it is there: before, the film had all but that one.
Edit transitionAdded() {
    Edit edit = oneTransition();
    edit.note = [note = edit.note](Record& record, const Clip& transition, Film& film) {
        note(record, transition, film);
        record.startTimeOfTrack = beginOfLast(film);
        // The new transition is taken out of all three lists at the same row, because they are
        // read in parallel. Its row is worked out before erase() makes the iterator invalid.
        const auto added = std::ranges::find(record.transitionObjArray, transition);
        if (added == record.transitionObjArray.end()) return;
        const auto place = added - record.transitionObjArray.begin();
        record.transitionObjArray.erase(added);
        record.transitionIndexArray.erase(record.transitionIndexArray.begin() + place);
        record.transitionDurations.erase(record.transitionDurations.begin() + place);
    };
    // What lies over the theme's tail was noted where that was with the transition.
    edit.undo = [bringBack = edit.undo](Record& record, Record& redo, Film& film) {
        // Has to be read before bringBack changes the film.
        record.isTransitionRemove = film.findIndexClipInArray(redo.deleteMediaObj) >= 0;
        bringBack(record, redo, film);
        constexpr double kRounding = 0.001;
        // How far the last clip moved when the transition went. If it began at 9 and now begins at
        // 10, an item noted from 9 to 12 is set to 10 to 13. This follows bringBack, which sets
        // the noted times on these same items and would otherwise undo the shift.
        const double shift = beginOfLast(film) - record.startTimeOfTrack;
        for (const Clip& item : film.themeHTTextArray) {
            Record::Times times = item->customTrackTimes();
            // Only items that begin together with the last clip are moved; the tolerance allows
            // for rounding in the times.
            if (!times.in || std::abs(*times.in - record.startTimeOfTrack) > kRounding) continue;
            *times.in += shift;
            if (times.out) *times.out += shift;
            item->setCustomTrackTimes(times);
        }
    };
    return edit;
}

}  // namespace

// Null leaves the record untouched, which allTransitions() relies on. A transition with no
// duration is noted as 0.
void noteTransition(Record& record, const Clip& transition, const Film& film) {
    if (!transition) return;
    notePlace(record, transition, film);
    record.deleteMediaObj = transition;
    record.transitionDuration = transition->transitionDuration.value_or(0);
}

// Notes what bringBackFollowers() needs to rebuild everything that hangs on the clips. Most lists
// are appended to, so it should run once on a fresh record; a second run would put the parallel
// lists out of step.
void noteFollowers(Record& record, const Film& film) {
    record.transitionObjArray = film.transitionArray;
    // The objects are shared with the film and may change after this, so slot and duration are
    // noted apart from them, row by row.
    for (const Clip& transition : film.transitionArray) {
        record.transitionIndexArray.push_back(transition->clipTransitionIndex);
        record.transitionDurations.push_back(transition->transitionDuration.value_or(0));
    }
    record.themeReplacedArray = film.themeReplacedArray;
    // The slot is noted for the same reason: bringBackFollowers() writes to it.
    for (const Clip& item : film.themeReplacedArray)
        record.themeReplacedPlaces.push_back(item->clipTransitionIndex);
    record.themeTimes = timesOf(film.themeHTTextArray);
    record.mainTrackCount = int(film.videoArray.size());
    // Copies, unlike the transitions above, so later changes to the film's clips don't reach the
    // record.
    for (const Clip& clip : film.themeHeadandTailArray)
        record.themeClipArray.push_back(clip->copy());
    record.ownLookArray = film.findOwnLooks();
    // Everything below is only for themes that change the clips, so this has to stay behind the
    // notes that every film needs.
    if (!dressesClips(film)) return;
    for (const Clip& clip : film.videoArray) {
        Record& kept = addTo(record.dressedClipArray);
        kept.deleteMediaObj = clip;
        dress().note(kept, *clip);
    }
}

void reloadTheme(const Record& record, Film& film) {
    // Goes over a copy of the list, since removing a transition changes the film's own.
    for (const Clip& shown : Clips(film.transitionArray)) film.removeTransitionClip(shown);
    bringBackDress(record, film);  // the theme asks for the slots that the clips were in
    film.reloadCurrentTheme(film.themePath, true);
    // A second time, because the reload may dress the clips anew.
    bringBackDress(record, film);
    film.replaceThemeClips(record.themeClipArray);
}

// Only a theme can make its transitions, and it makes all of them. The user's replace some.
void bringBackFollowers(const Record& record, Film& film, bool hasTrackChanged) {
    // First the theme's own transitions are made complete, then surplus ones go and the user's are
    // put in. Only then can order, durations and places be set, as they need the final objects.
    // Row i of wanted, places and transitionDurations is one transition.
    const Clips& wanted = record.transitionObjArray;
    const std::vector<int>& places = record.transitionIndexArray;
    // Without a theme in the film this is false for all, so transitions that a former theme made
    // are put in one by one through insert().
    const auto isThemes = [&](const Clip& transition) {
        return transition && film.themeModel && transition->mbCreateByTheme;
    };
    // A changed track always calls for a reload. Otherwise one is needed only where the record has
    // a theme's transition and that slot now has none, or a user's.
    bool isThemeComplete = !hasTrackChanged;
    for (size_t i = 0; i < wanted.size(); ++i)
        if (isThemes(wanted[i]) && !isThemes(transitionAfter(places[i], film)))
            isThemeComplete = false;
    if (film.themeModel && !isThemeComplete) reloadTheme(record, film);
    // Removes what stands in slots that the record doesn't know, again from a copy of the list.
    for (const Clip& shown : Clips(film.transitionArray))
        if (std::ranges::find(places, shown->clipTransitionIndex) == places.end())
            film.removeTransitionClip(shown);
    // Compares objects, not just slots: another transition in the same slot is replaced, while the
    // right one is left alone.
    for (size_t i = 0; i < wanted.size(); ++i)
        if (!isThemes(wanted[i]) && transitionAfter(places[i], film) != wanted[i])
            insert(wanted[i], places[i], film);
    // These clips had a look of their own when noted, so a theme filter they show now is taken
    // off. It has to follow the reload.
    for (const Clip& clip : record.ownLookArray)
        if (clip->showsThemeFilter()) clip->removeThemeFilter();

    // The list is built anew in the record's order from what is really in the film, so slots that
    // could not be filled drop out.
    Clips inOrder;
    for (size_t i = 0; i < wanted.size(); ++i) {
        const Clip shown = transitionAfter(places[i], film);
        if (!shown) continue;
        inOrder.push_back(shown);
        if (shown->transitionDuration != record.transitionDurations[i])
            film.adjustTransitionDuration(record.transitionDurations[i], shown);
    }
    film.transitionArray = inOrder;
    film.themeReplacedArray = record.themeReplacedArray;
    for (size_t i = 0; i < record.themeReplacedPlaces.size(); ++i) {
        // A place is also the row of the clip before it on the main track, whose id is stored
        // along with it; -1 stands for no such clip.
        const int place = record.themeReplacedPlaces[i];
        const Clip before = Film::getClipFromArray(place, film.mainTrackVideoArray());
        record.themeReplacedArray[i]->clipTransitionIndex = place;
        record.themeReplacedArray[i]->preUUID = before ? before->clipUUID() : -1;
    }
    // Comes last, so that the noted times prevail over whatever the steps above did to these
    // items.
    bringBackTimes(record.themeTimes, film.themeHTTextArray);
}

// TransitionAdd has its own edit because its record is made when the transition is already there.
// Change, delete and duration share one, since it restores the whole set of transitions whichever
// of them happened.
Edits transitionEdits() {
    using Type = JqForwardAndUndoToolsType;
    return {
        {Type::TransitionChange, oneTransition()},
        {Type::TransitionAdd, transitionAdded()},
        {Type::TransitionDelete, oneTransition()},
        {Type::TransitionApplyToAll, allTransitions()},
        {Type::TransitionChangeDuration, oneTransition()},
    };
}

}  // namespace lumbrey::history
