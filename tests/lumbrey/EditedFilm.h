#pragma once

#include <map>
#include <sstream>

#include "lumbrey/history/JqForwardAndUndoTools.h"
#include "tests/lumbrey/EngineValues.h"
#include "tests/lumbrey/Packages.h"

using Type = JqForwardAndUndoToolsType;
using Kind = JqMediaType;
using Clip = JqFilm::Clip;
using Clips = JqFilm::Clips;

// The values that differ, each with the one that it ought to be.
inline std::string difference(const std::string& wanted, const std::string& found) {
    std::istringstream left(wanted), right(found);
    std::string result, value, other;
    for (int count = 0; std::getline(left, value, ',') && std::getline(right, other, ',');)
        if (value != other && ++count < 8) result += other + " (" + value + ") ";
    return result;
}

// A film with an item of every kind, and a host that tells the history of each edit.
struct EditedFilm {
    explicit EditedFilm(bool hasTheme = false) {
        history.cleanAllDataArray();
        for (const char name : {'r', 'g', 'b'}) film.insertClipAtLast(Session::clip(name));
        const std::string grey = picture({0.5, 0.5, 0.5, 1});
        film.insertClip(Session::item(Kind::kImage, grey), 1);
        for (const Clip& clip : film.videoArray) clip->setClipScale(0.8);
        film.addTransition(join(), 0);
        film.addTransition(join(), 2);
        for (const int kind :
             {Kind::kMusic, Kind::kDub, Kind::kSound, Kind::kPipVideo, Kind::kPipImage,
              Kind::kSticker, Kind::kDrawing, Kind::kSubtitle, Kind::kDynSubtitle,
              Kind::kFxSubtitle, Kind::kFx, Kind::kMosaic, Kind::kImageWatermark}) {
            for (int row = 0; row < (kind == Kind::kImageWatermark ? 1 : 3); ++row) {
                const Clip item = make(kind);
                film.insertClipAtLast(item);
                place(item, row);
            }
        }
        if (hasTheme) addTheme();
    }
    void addTheme() {
        film.addThemeTimeline(writeTheme(temporaryFile("theme")), "Hello", "Bye",
                              JqPlayerManager::kOrdinary);
    }
    static std::string join(const std::string& name = "join") {
        const std::string folder = writeTemplate(temporaryFile(name), color("0.2,0.7,0.4"));
        writeText(folder + "/config.json", R"({"duration": 400})");
        return folder;
    }
    void removeTheme() {
        film.removeCurrentTheme();
        film.themeEngineType = 0;
    }
    int placeOf(const Clip& clip) const {
        const Clips track = film.mainTrackVideoArray();
        return int(std::ranges::find(track, clip) - track.begin());
    }
    static Clip make(int kind) {
        const bool isFilm = kind <= Kind::kSound || kind == Kind::kPipVideo;
        const bool isText = kind == Kind::kSubtitle || kind == Kind::kDynSubtitle;
        if (kind == Kind::kFxSubtitle) return Session::item(kind, textPackage());
        if (kind == Kind::kFx) return Session::item(kind, fxPackage());
        return Session::item(kind, isText || kind == Kind::kMosaic ? ""
                                   : isFilm                        ? Session::media('g')
                                                                   : picture({1, 1, 1, 1}));
    }
    static constexpr int kOpen = 2;  // the row of items without an end; the dub follows another one
    static void place(const Clip& item, int row) {
        const int kind = item->mediaType;
        if (item->isOnMainTrack()) return;
        if (row != kOpen || kind != Kind::kDub) item->setClipInTrackIn(row * 1.5);
        if (row != kOpen) item->setClipInTrackOut(row * 1.5 + 1);
        item->setClipText("W" + std::to_string(row));
        item->setClipSizeToZero({0.2, 0.2});
        item->setClipPositionToZero({0.06 * (kind - 5), 0.2 + 0.1 * (kind % 3)});
        item->indexPath = lumbrey::IndexPath{kind, row};
    }
    // What the history leaves to the host.
    void complete(const JqForwardAndUndoToolsModel& step) {
        if (step.toolsType == Type::AddTheme) {
            removeTheme();
            if (step.isContainTheme)
                film.addThemeTimeline(step.themePathStr, step.themeHeaderTextStr,
                                      step.themeTailTextStr, step.timelineType);
        }
        for (const Clip& item : step.currentAddTextArray) film.insertClipAtLast(item);
    }
    static std::string picture(lumbrey::Color color) {
        static std::map<float, std::string> made;
        std::string& path = made[color.x + 2 * color.z];
        if (path.empty()) {
            path = temporaryFile("picture" + std::to_string(made.size()) + ".jpg");
            platform::writeJpeg(path, JqPlayerManager::imageWithColor(color, {0, 0, 16, 9}));
        }
        return path;
    }

    std::string archive() const { return archive(film); }
    static std::string archive(const JqPlayerManager& film) {
        return record(film) + ", " + EngineValues(film).text();
    }
    static std::string record(const JqFilm& film) {
        std::string text = lumbrey::archive(film);
        for (size_t at = 0; (at = text.find("\"preUUID\"", at)) != text.npos;)
            text.erase(at, text.find_first_of(",}", at) - at);
        return text;
    }
    // What a draft brings back otherwise. What the last export was isn't asked.
    std::string differenceAsDraft() const {
        const auto opened = film.mutableCopy();
        opened->exportSettings = film.exportSettings;
        return difference(archive(), archive(*opened));
    }
    // Empty where the film can't be exported: random cuts may leave a clip without a picture.
    std::vector<uint8_t> frame() const {
        const auto wanted = session->settings("frame.jpg");
        const int ends = session->ends, errors = session->errors;
        film.startExportWithSettings(wanted);
        EXPECT_TRUE(
            session->waitFor([&] { return session->ends + session->errors > ends + errors; }));
        if (session->errors > errors) return {};
        return platform::readImage(wanted->filePath)->rgba;
    }

    // Comes first in its lane; the rows of the others follow.
    Clip add(int kind) {
        const Clips others = film.getMediaArrayWithClip(make(kind));
        const auto first = std::ranges::find(others, kind, &JqPlayerClip::mediaType);
        const Clip item = make(kind);
        moveRows(kind, {kind, 0}, 1);
        film.insertClip(item, int(first - others.begin()));
        place(item, 0);
        return item;
    }
    void remove(const Clip& item) {
        film.removeClip(item);
        if (item->indexPath) moveRows(item->mediaType, *item->indexPath, -1);
    }
    // A host keeps the rows of a lane without gaps.
    void moveRows(int kind, lumbrey::IndexPath from, int by) {
        for (const Clip& item : film.getMediaArrayWithClipType(kind))
            if (auto& place = item->indexPath;
                place && place->section == from.section && place->row >= from.row)
                place->row += by;
    }
    // In the same lane. A theme's music is in none.
    void placeBehind(const Clip& item, const Clip& before) {
        item->indexPath.reset();
        if (!before->indexPath) return;
        const lumbrey::IndexPath place{before->indexPath->section, before->indexPath->row + 1};
        moveRows(item->mediaType, place, 1);
        item->indexPath = place;
    }
    void reverse(int type, const Clip& item) {
        history.recordeEveryThingChangedWithType(type, item, film);
        bool isReversed = false;
        item->reverseVideoClipWithOutputStr(temporaryFile("reversed.mp4"), [&](int status, double) {
            isReversed |= status == JqPlayerClip::kFinished;
        });
        item->startReverseVideoClip();
        EXPECT_TRUE(session->waitFor([&] { return isReversed; }));
    }
    size_t steps() const { return history.undoDataArray.size(); }
    void undo() {
        history.undoToRecordeWithCurrentTimeline(film, [&](const auto& step) { complete(*step); });
    }
    void redo() {
        history.forwardToRecordeWithCurrentTimeline(film,
                                                    [&](const auto& step) { complete(*step); });
    }

    const std::shared_ptr<Session> session = Session::create();
    JqPlayerManager& film = *session->film;
    JqForwardAndUndoTools& history = JqForwardAndUndoTools::shareInstance();
};
