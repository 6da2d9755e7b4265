// The theme, and the texts that the user gave it.
#include <algorithm>

#include "lumbrey/history/ClipValues.h"

namespace lumbrey::history {

namespace {

Clips themeItems(const Film& film, int) {
    return film.themeHTTextArray;
}

// The items that show the texts are made anew whenever the theme is applied.
Values textOfItem() {
    return Values{{&Record::strFilePath, &JqPlayerClip::clipFilePath,
                   &JqPlayerClip::setClipFilePath}} +
           words() + font() + textColor();
}

void noteItems(Record& record, const Film& film) {
    record.modelArray.clear();
    for (const Clip& item : film.themeHTTextArray) {
        if (item->mediaType != JqMediaType::kFxSubtitle) continue;
        Record& text = addTo(record.modelArray);
        textOfItem().note(text, *item);
        text.startTimeOfTrack = item->clipInTrackIn();
    }
}

// Header and tail may come from the same folder, but only one of them begins with the film.
bool shows(const JqPlayerClip& item, const Record& text) {
    return item.clipFilePath() == text.strFilePath &&
           (item.clipInTrackIn() == 0) == (text.startTimeOfTrack == 0);
}

void reload(const Record& items, Film& film) {
    if (!film.themeModel) return;
    reloadTheme(items, film);
    for (const auto& text : items.modelArray)
        for (const Clip& item : film.themeHTTextArray)
            if (shows(*item, *text)) textOfItem().bringBack(*text, *item);
}

void noteTexts(Record& record, const Film& film) {
    record.themeHeaderTextStr = film.trackHeader;
    record.themeTailTextStr = film.trackTail;
    record.themeHeaderStatus = film.trackHeaderFlag;
    record.themeTailStatus = film.trackTailFlag;
}

// A header moves all that belongs to the clips. What would begin before the film
// can't move as far as the others, so all of them get their times again.
Edit themeTexts() {
    const auto note = [](Record& record, const Clip&, Film& film) {
        noteTexts(record, film);
        noteItems(record, film);
        noteFollowers(record, film);
        record.overlayTimes = timesOf(film.companions());
    };
    const auto bringBack = [](const Record& record, Film& film) {
        film.trackHeader = record.themeHeaderTextStr;
        film.trackTail = record.themeTailTextStr;
        film.trackHeaderFlag = record.themeHeaderStatus;
        film.trackTailFlag = record.themeTailStatus;
        reload(record, film);
        bringBackFollowers(record, film, false);
        bringBackTimes(record.overlayTimes, film.companions());
    };
    return ofFilm(note, bringBack);
}

void noteMusic(Record& record, const Film& film) {
    for (const Clip& item : film.musicArray) noteItem(addTo(record.musicArray), item, film);
}

void bringBackMusic(const Record& record, Film& film) {
    for (const Clip& shown : Clips(film.musicArray)) film.removeClip(shown);
    for (const auto& item : record.musicArray) putBack(*item, film);
}

// A theme came, or went. The host applies the one that was there, or removes it. Then the film gets
// back what the user had made of it since, and the clips what the other theme has changed.
Edit theme() {
    const Edit texts = themeTexts();
    const auto isClip = [](const JqPlayerClip&) { return true; };
    const Edit clips = changeOfAll(length() + trims() + place() + background(), isClip, userClips);
    const auto note = [=](Record& record, const Clip&, Film& film) {
        texts.note(record, nullptr, film);
        clips.note(record, nullptr, film);
        noteMusic(record, film);
        record.timelineType = film.timelineType;
        record.pipTextArray = film.pipTextArray;
        record.isContainTheme = film.themeModel != nullptr;
        if (!film.themeModel) return;
        record.isContainThemeMusic = std::ranges::any_of(
            film.musicArray, [](const Clip& clip) { return clip->mbCreateByTheme; });
        record.themePathStr = film.themePath;
        record.themeTitle = film.themeModel->title;
        record.themeDraw = film.themeDraw;
    };
    return {note, [=](Record& redo, const Record&, Film& film) { note(redo, nullptr, film); },
            nullptr, nullptr,
            [=](Record& record, Film& film) {
                if (film.themePath != record.themePathStr) return;  // the host let it be
                film.timelineType = record.timelineType;
                film.themeDraw = record.themeDraw;
                film.pipTextArray = record.pipTextArray;
                clips.undo(record, record, film);
                texts.undo(record, record, film);
                bringBackMusic(record, film);
            }};
}

}  // namespace

Edits themeEdits() {
    using Type = JqForwardAndUndoToolsType;
    return {
        {Type::AddTheme, theme()},
        {Type::ThemeClipStatus, themeTexts()},
        {Type::ThemeClipStatus2, themeTexts()},
        {Type::ThemeClipStatus3, themeTexts()},
        {Type::ThemeClipStatus4, themeTexts()},
        {Type::ThemeOverlayText, themeTexts()},
        {Type::ThemeOverlayEditFont, change(font(), themeItems)},
        {Type::ThemeOverlayEditTextColor, change(textColor(), themeItems)},
    };
}

}  // namespace lumbrey::history
