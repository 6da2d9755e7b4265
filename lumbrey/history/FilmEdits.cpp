// What concerns the whole film: canvas, cover, watermarks, and subtitles made from speech.
#include <algorithm>
#include <functional>

#include "lumbrey/history/Edit.h"

namespace lumbrey::history {

namespace {

Edit canvas() {
    return ofFilm(
        [](Record& record, const Clip&, Film& film) {
            record.proportionType = film.proportionType;
        },
        [](const Record& record, Film& film) { film.proportionType = record.proportionType; });
}

// A film has one watermark of the user's. It may have been changed as well as replaced: a copy has
// what it was like.
Edit watermark() {
    const auto note = [](Record& record, const Clip& clip, Film& film) {
        const Clip old = clip ? clip : JqFilm::getClipFromArray(0, film.customWarterMarkArray);
        if (old) record.deleteMediaObj = old->copy();
    };
    const auto bringBack = [](const Record& record, Film& film) {
        film.removeClipAtIndex(0, film.customWarterMarkArray);
        if (!record.deleteMediaObj) return;
        film.insertClip(record.deleteMediaObj->copy(), 0);  // later edits may change the copy
    };
    return ofFilm(note, bringBack);
}

void remove(const Clips& clips, Film& film) {
    for (const Clip& clip : clips) film.removeClip(clip);
}

// The host has put them at the end. Each goes back to where it was when it left, the last one that
// did so first.
void bringBackOrder(Record& record, Film& film) {
    Clips texts = record.currentAddTextArray;
    std::ranges::sort(texts, std::greater(),
                      [](const Clip& text) { return text->departure.number; });
    for (const Clip& text : texts) {
        if (std::erase(film.subTitleArray, text) == 0) continue;
        const size_t place = std::min(text->departure.place, film.subTitleArray.size());
        film.subTitleArray.insert(film.subTitleArray.begin() + long(place), text);
        film.stackClip(text, text->departure.placeInLayer);
    }
}

// Subtitles were made from speech, in place of older ones. What is to be shown again is for the
// host to add.
Edit subtitlesFromSpeech() {
    return {nullptr,
            [](Record& redo, const Record& undo, Film&) {
                redo.deleteTextArray = undo.deleteTextArray;
                redo.addTextArray = undo.addTextArray;
            },
            [](Record& undo, Record&, Film& film) {
                remove(undo.addTextArray, film);
                undo.currentAddTextArray = undo.deleteTextArray;
            },
            [](Record& redo, Record&, Film& film) {
                remove(redo.deleteTextArray, film);
                redo.currentAddTextArray = redo.addTextArray;
            },
            bringBackOrder};
}

}  // namespace

Edits filmEdits() {
    using Type = JqForwardAndUndoToolsType;
    return {
        {Type::CanvasChange, canvas()},
        {Type::CustomWatermark, watermark()},
        {Type::CustomWatermarkClip, watermark()},
        {Type::AudioToText, subtitlesFromSpeech()},
        {Type::BatchAudioToText, subtitlesFromSpeech()},
        {Type::FrontCover, {}},
    };
}

}  // namespace lumbrey::history
