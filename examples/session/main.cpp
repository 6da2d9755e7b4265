// Makes a film with a title, a sticker and music out of three clips, the way the buttons of an
// editor do it.

#include <chrono>
#include <iostream>

#include "kestrom/app/KestromEnvironment.h"
#include "lumbrey/history/JqForwardAndUndoTools.h"
#include "platform/MainQueue.h"

namespace {

using Kind = JqMediaType;

// What the user picked, before it is in the film.
JqFilm::Clip makeItem(int kind, const std::string& file) {
    const auto item = JqPlayerClip::create();
    item->mediaType = kind;
    item->setClipFilePath(file);
    return item;
}

void showFrom(const JqFilm::Clip& item, double begin, double end) {
    item->setClipInTrackIn(begin);
    item->setClipInTrackOut(end);
}

struct Exporter : JqPlayerManagerExportControlDelegate {
    void jqplayerDidFinishExport() override { done = true; }
    void jqplayerExportError() override { failed = true; }
    bool done = false, failed = false;
};

}  // namespace

// session FOLDER_OF_SAMPLES FILM
int main(int argc, char** argv) {
    if (argc != 3) {
        std::cerr << "Start it by ./run --session\n";
        return 1;
    }
    const std::string samples = argv[1], film = argv[2];
    const auto session = JqPlayerManager::create();
    KestromEnvironment::setLogLevel(5);
    session->setTimelineWindowSize({640, 360});  // the film's shape

    // Three clips: the middle one is a second long, the last one plays at double speed.
    const auto first = makeItem(Kind::kVideo, samples + "/one.mp4");
    const auto middle = makeItem(Kind::kVideo, samples + "/two.mp4");
    middle->setClipTrimin(1);
    middle->setClipTrimout(2);
    const auto last = makeItem(Kind::kVideo, samples + "/one.mp4");
    for (const auto& clip : {first, middle, last}) session->insertClipAtLast(clip);
    last->setSpeed(2);

    // Places and sizes count from 0 to 1: the title is in the middle, and a fifth of the film high.
    const auto title = makeItem(Kind::kSubtitle, "");
    session->insertClipAtLast(title);
    title->setClipText("Hello, Lumbrey");
    title->setClipPositionToZero({0.5, 0.5});
    title->setTextFontSize(30);
    title->setClipSizeToZero({1, 0.2});
    title->setTextColor(lumbrey::Color{1, 1, 1, 1});
    title->setTextShadow(true);
    showFrom(title, 0, 2);

    const auto sun = makeItem(Kind::kSticker, samples + "/sun.png");
    session->insertClipAtLast(sun);
    sun->setClipPositionToZero({0.85, 0.25});
    sun->setClipScale(0.3);
    showFrom(sun, 2, session->timelineDuration());

    // The clips' own sound makes way for the music, which fades out at the film's end.
    const auto music = session->addSoundClipWithPath(samples + "/music.m4a", Kind::kMusic);
    showFrom(music, 0, session->timelineDuration());
    music->setAudioFadeout(true);
    session->setVideoAudioSwtich(false);

    // The user turns the sun, takes that back, and does it again after all. The history hears of
    // each edit before it is made.
    auto& history = JqForwardAndUndoTools::shareInstance();
    history.recordeEveryThingChangedWithType(JqForwardAndUndoToolsType::StickerRotate, sun,
                                             *session);
    sun->setClipRotate(45);
    history.undoToRecordeWithCurrentTimeline(*session);
    history.forwardToRecordeWithCurrentTimeline(*session);

    // The film is put away. The next time, the app opens it as it was.
    const std::string draft = samples + "/session.draft";
    if (!session->saveDraft(draft)) {
        std::cerr << "can't write " << draft << '\n';
        return 1;
    }
    const auto opened = JqPlayerManager::openDraft(draft);

    const auto exporter = std::make_shared<Exporter>();
    opened->playExportDelegate = exporter;
    const auto settings = std::make_shared<JqExportData>();
    settings->filePath = film;
    settings->videoSize = {640, 360};
    opened->startExportWithSettings(settings);
    while (!exporter->done && !exporter->failed)
        platform::MainQueue::pump(std::chrono::milliseconds(100));
    if (exporter->failed) {
        std::cerr << opened->getErrorText() << '\n';
        return 1;
    }
    std::cout << "wrote " << film << ": " << opened->timelineDuration() << " s\n";
}
