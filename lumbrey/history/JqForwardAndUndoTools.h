#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "lumbrey/history/JqForwardAndUndoToolsModel.h"
#include "lumbrey/history/JqForwardAndUndoToolsType.h"
#include "lumbrey/session/JqPlayerManager.h"

// Takes the user's edits back and makes them again. It doesn't watch the film: the host tells of
// an edit just before it makes it. Of two kinds it tells just afterwards: of whatever an edit adds,
// and of a cut of music, a dub or a sound (MusicSplit, with the first half). docs/editing.md has
// each kind with its call.
//
//   history.recordeEveryThingChangedWithType(JqForwardAndUndoToolsType::ClipVolume, clip, film);
//   clip->setVolume(0.5);
//   history.undoToRecordeWithCurrentTimeline(film);
//
// Main thread only. Opening a draft empties the history.
class LUMBREY_API JqForwardAndUndoTools {
public:
    using Clip = JqFilm::Clip;
    using Clips = JqFilm::Clips;
    using Step = JqForwardAndUndoToolsModel::Step;
    using IndexPath = lumbrey::IndexPath;

    static JqForwardAndUndoTools& shareInstance();

    // --- Edits: each ends the chance to redo what was undone before ---

    // Any kind but moves to another place, with its item; null for edits of the whole film. Posts
    // "kNotificationForwardOrUndo".
    void recordeEveryThingChangedWithType(int type, const Clip& item, JqPlayerManager& film);

    // The texts that the theme's header and tail have had, and the item that shows one of them.
    void recordeThemeTextChangedWithType(int type, const std::string& header,
                                         const std::string& tail, const Clip& item,
                                         JqPlayerManager& film);
    // A transition, and a number for the host.
    void recordeTransitionChangedWithType(int type, const Clip& transition, JqPlayerManager& film,
                                          int index);
    // Clips were added in a row, from a place of mainTrackVideoArray() on. The second one is for
    // clips that another one was cut in two for.
    void recordeClipAddClipWithCurrentMediaObjIndex(int index, int count, JqPlayerManager& film);
    void recordeClipAddRatedWithCurrentMediaObjIndex(int index, int count, JqPlayerManager& film);
    // An item that was made as a copy of another one, at a time of the film.
    void recordeMediaObjCopyWithCurrentObj(const Clip& copy, double time, JqPlayerManager& film,
                                           bool isMusicTrack);

    // An item moves. Where it was: its row among those of its kind, as the host counts them, and
    // when it was seen. A clip of the main track has its place in videoArray as row.
    struct Place {
        int index = 0;  // in the item's list
        IndexPath path;
        double start = 0, end = 0;
    };
    void recordeStickerIndexPathChangedWithCurrentMediaObj(const Clip& item, const Place& from,
                                                           const Place& to, JqPlayerManager& film);
    // A subtitle was spoken: a dub was added, and the subtitle gets other times, or, with
    // `needReloadIndex`, another place.
    void recordeTextToAudioChangeWithCurrentTextClip(const Clip& text, const Clip& dub,
                                                     const Place& from, const Place& to,
                                                     JqPlayerManager& film, bool needReloadIndex);

    // Subtitles were made from speech, in place of others; or many of them were removed.
    void recordeAudioToTextWithDeleteTextObjArray(const Clips& removed, const Clips& added);
    void recordeAudioToTextWithDeleteBatchArray(const Clips& removed);

    // --- Undo and redo ---

    // The host hears what was brought back, and completes it where the film can't: a theme, the
    // canvas, subtitles, the cover. What the user had made of a theme comes back after that.
    using Action = std::function<void(const Step&)>;
    void undoToRecordeWithCurrentTimeline(JqPlayerManager& film, const Action& action = {});
    void forwardToRecordeWithCurrentTimeline(JqPlayerManager& film, const Action& action = {});

    // Hear whether there is something to undo or to redo.
    std::function<void(bool)> canClickUndoBlock, canClickForwardBlock;
    void updateForwardAndUndoStatus() const;

    // The newest step is the last one.
    std::vector<Step> undoDataArray, forwardDataArray;
    void cleanAllDataArray();
    void cleanUndoDataArray() { undoDataArray.clear(); }
    void cleanForwardDataArray() { forwardDataArray.clear(); }

private:
    Step append(int type);
    Step append(int type, const Clip& item, JqPlayerManager& film);  // with what its kind notes
    void appendAddedClips(int type, int index, int count, JqPlayerManager& film);
    void tellOfEdit() const;
};
