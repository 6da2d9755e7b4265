#include "lumbrey/history/JqForwardAndUndoTools.h"

#include <syslog.h>

#include <algorithm>

#include "lumbrey/history/Edit.h"
#include "platform/NotificationCenter.h"

using namespace lumbrey::history;
using Type = JqForwardAndUndoToolsType;

namespace {

// Null for a kind that changes nothing here.
const Edit* editOf(int type) {
    static const Edits all = [] {
        Edits edits;
        for (const auto& table : {filmEdits, themeEdits, structureEdits, transitionEdits,
                                  splitEdits, clipEdits, soundEdits, textEdits, overlayEdits})
            edits.merge(table());
        return edits;
    }();
    const auto found = all.find(type);
    return found == all.end() ? nullptr : &found->second;
}

// One step for the user, told as two. Undo begins with the later one, redo with the earlier one.
bool isPair(int earlier, int later) {
    constexpr std::pair<int, int> kPairs[] = {
        {Type::ClipSplit, Type::ClipRatedAdd},
        {Type::SwitchClipDelete, Type::SwitchOverlayVideoAdd},
        {Type::SwitchOverlayVideoDelete, Type::SwitchOverlayClipAdd},
        {Type::AudioSeparation, Type::MusicAdd}};
    return std::ranges::find(kPairs, std::pair(earlier, later)) != std::end(kPairs);
}

}  // namespace

JqForwardAndUndoTools& JqForwardAndUndoTools::shareInstance() {
    static auto& history = *new JqForwardAndUndoTools;  // apps may still clean it while they end
    static const auto drafts = platform::NotificationCenter::addObserver(
        kNotificationDraftOpened, [](const auto&) { history.cleanAllDataArray(); });
    return history;
}

// --- Edits ---

JqForwardAndUndoTools::Step JqForwardAndUndoTools::append(int type) {
    cleanForwardDataArray();
    undoDataArray.push_back(std::make_shared<JqForwardAndUndoToolsModel>());
    undoDataArray.back()->toolsType = type;
    return undoDataArray.back();
}

JqForwardAndUndoTools::Step JqForwardAndUndoTools::append(int type, const Clip& item,
                                                          JqPlayerManager& film) {
    const Step step = append(type);
    if (const Edit* edit = editOf(type); edit && edit->note) edit->note(*step, item, film);
    return step;
}

void JqForwardAndUndoTools::tellOfEdit() const {
    if (canClickUndoBlock) canClickUndoBlock(true);
    if (canClickForwardBlock) canClickForwardBlock(false);
}

namespace {

void notify() {
    platform::NotificationCenter::post(
        "kNotificationForwardOrUndo",
        {{"kNotificationKeyForward", false}, {"kNotificationKeyUndo", true}});
}

}  // namespace

void JqForwardAndUndoTools::recordeEveryThingChangedWithType(int type, const Clip& item,
                                                             JqPlayerManager& film) {
    append(type, item, film);
    tellOfEdit();
    notify();
}

void JqForwardAndUndoTools::recordeThemeTextChangedWithType(int type, const std::string& header,
                                                            const std::string& tail,
                                                            const Clip& item,
                                                            JqPlayerManager& film) {
    const Step step = append(type, item, film);
    step->themeHeaderTextStr = header;
    step->themeTailTextStr = tail;
    // The items that show them may show the new ones already.
    for (const Step& text : step->modelArray)
        text->text = text->startTimeOfTrack == 0 ? header : tail;
    tellOfEdit();
    notify();
}

void JqForwardAndUndoTools::recordeTransitionChangedWithType(int type, const Clip& transition,
                                                             JqPlayerManager& film, int index) {
    append(type, transition, film)->currentIndexOfTrans = index;
    tellOfEdit();
    notify();
}

void JqForwardAndUndoTools::recordeClipAddClipWithCurrentMediaObjIndex(int index, int count,
                                                                       JqPlayerManager& film) {
    appendAddedClips(Type::ClipAddClip, index, count, film);
}

void JqForwardAndUndoTools::recordeClipAddRatedWithCurrentMediaObjIndex(int index, int count,
                                                                        JqPlayerManager& film) {
    appendAddedClips(Type::ClipRatedAdd, index, count, film);
}

void JqForwardAndUndoTools::appendAddedClips(int type, int index, int count,
                                             JqPlayerManager& film) {
    const Step step = append(type, nullptr, film);
    step->currentIndexFromTrack = index;
    step->splitAddObjAtIndex = count;
    tellOfEdit();
}

void JqForwardAndUndoTools::recordeMediaObjCopyWithCurrentObj(const Clip& copy, double time,
                                                              JqPlayerManager& film,
                                                              bool isMusicTrack) {
    const Step step = append(isMusicTrack ? Type::MusicCopy : Type::OverlayCopy);
    noteItem(*step, copy, film);
    step->splitAddObjAtIndex = step->currentIndexFromTrack;
    step->copyObjAddTime = time;
    tellOfEdit();
}

namespace {

void noteMove(Record& record, const Clip& item, const JqForwardAndUndoTools::Place& from,
              const JqForwardAndUndoTools::Place& to, JqPlayerManager& film) {
    if (!item) return;
    editOf(item->isOnMainTrack() ? Type::ClipIndexPathChange : Type::StickerIndexPathChange)
        ->note(record, item, film);
    record.toIndexFromTrack = to.index;
    record.indexPath = from.path;
    record.toindexPath = to.path;
    record.startTimeOfTrack = from.start;
    record.endTimeOfTrack = from.end;
    record.times = {from.start, from.end};
    if (item->isOnMainTrack()) return;
    --record.indexPath->section;  // the host counts the main track as a lane, too
    --record.toindexPath->section;
}

}  // namespace

void JqForwardAndUndoTools::recordeStickerIndexPathChangedWithCurrentMediaObj(
    const Clip& item, const Place& from, const Place& to, JqPlayerManager& film) {
    const bool isClip = item && item->isOnMainTrack();
    noteMove(*append(isClip ? Type::ClipIndexPathChange : Type::StickerIndexPathChange), item, from,
             to, film);
    tellOfEdit();
}

void JqForwardAndUndoTools::recordeTextToAudioChangeWithCurrentTextClip(
    const Clip& text, const Clip& dub, const Place& from, const Place& to, JqPlayerManager& film,
    bool needReloadIndex) {
    const Step step = append(Type::TextToAudio);
    step->isReloadTrackIndex = needReloadIndex;
    editOf(Type::TextToAudio)->note(*step, text, film);
    if (needReloadIndex) noteMove(*step->modelArray[0], text, from, to, film);
    noteItem(*step->modelArray[1], dub, film);
    tellOfEdit();
}

void JqForwardAndUndoTools::recordeAudioToTextWithDeleteTextObjArray(const Clips& removed,
                                                                     const Clips& added) {
    const Step step = append(Type::AudioToText);
    step->deleteTextArray = removed;
    step->addTextArray = added;
    tellOfEdit();
}

void JqForwardAndUndoTools::recordeAudioToTextWithDeleteBatchArray(const Clips& removed) {
    append(Type::BatchAudioToText)->deleteTextArray = removed;
    tellOfEdit();
}

// --- Undo and redo ---

void JqForwardAndUndoTools::undoToRecordeWithCurrentTimeline(JqPlayerManager& film,
                                                             const Action& action) {
    if (undoDataArray.empty()) return updateForwardAndUndoStatus();
    const Step step = undoDataArray.back();
    const int type = step->toolsType;
    const Edit* edit = editOf(type);
    if (!step->forwardModel) {
        step->forwardModel = std::make_shared<JqForwardAndUndoToolsModel>();
        if (edit && edit->noteRedo) edit->noteRedo(*step->forwardModel, *step, film);
        step->forwardModel->toolsType = type;
    }
    if (edit && edit->undo) edit->undo(*step, *step->forwardModel, film);
    undoDataArray.pop_back();
    forwardDataArray.push_back(step);
    if (!undoDataArray.empty() && isPair(undoDataArray.back()->toolsType, type))
        return undoToRecordeWithCurrentTimeline(film, action);
    if (action) action(step);
    if (edit && edit->complete) edit->complete(*step, film);
    updateForwardAndUndoStatus();
}

void JqForwardAndUndoTools::forwardToRecordeWithCurrentTimeline(JqPlayerManager& film,
                                                                const Action& action) {
    if (forwardDataArray.empty()) return updateForwardAndUndoStatus();
    const Step step = forwardDataArray.back();
    const Edit* edit = editOf(step->toolsType);
    if (edit && edit->redo) edit->redo(*step->forwardModel, *step, film);
    forwardDataArray.pop_back();
    undoDataArray.push_back(step);
    if (!forwardDataArray.empty() && isPair(step->toolsType, forwardDataArray.back()->toolsType))
        return forwardToRecordeWithCurrentTimeline(film, action);
    if (action) action(step->forwardModel);
    if (edit && edit->complete) edit->complete(*step->forwardModel, film);
    updateForwardAndUndoStatus();
}

void JqForwardAndUndoTools::updateForwardAndUndoStatus() const {
    if (canClickUndoBlock) canClickUndoBlock(!undoDataArray.empty());
    if (canClickForwardBlock) canClickForwardBlock(!forwardDataArray.empty());
}

void JqForwardAndUndoTools::cleanAllDataArray() {
    cleanUndoDataArray();
    cleanForwardDataArray();
}
