// Makes a film with transitions, a theme, a text, a sticker and music out of three clips, the way
// the buttons of an editor do it. docs/packages.md says what is in the packages' folders.

#include <chrono>
#include <iostream>

#include "kestrom/app/KestromEnvironment.h"
#include "lumbrey/history/JqForwardAndUndoTools.h"
#include "platform/MainQueue.h"

namespace {

using Kind = JqMediaType;

// What the user picked, before it is in the film.
JqFilm::Clip makeVideo(const std::string& file) {
    const auto item = JqPlayerClip::create();
    item->mediaType = Kind::kVideo;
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

// session FOLDER_OF_SAMPLES TRANSITION THEME ANIMATED_TEXT FILM
int main(int argc, char** argv) {
    if (argc != 6) {
        std::cerr << "Start it by ./run --session\n";
        return 1;
    }
    const std::string samples = argv[1], transition = argv[2], theme = argv[3],
                      animatedText = argv[4], film = argv[5];
    const auto session = JqPlayerManager::create();
    KestromEnvironment::setLogLevel(3);       // errors only, such as a package that is damaged
    session->setTimelineWindowSize({16, 9});  // the film's shape

    // Three clips: the first one is trimmed, the last one plays faster. Times are seconds.
    const auto first = makeVideo(samples + "/one.mp4");
    first->setClipTrimin(1);
    first->setClipTrimout(4);
    const auto middle = makeVideo(samples + "/two.mp4");
    const auto last = makeVideo(samples + "/one.mp4");
    for (const auto& clip : {first, middle, last}) session->insertClipAtLast(clip);
    last->setSpeed(1.6);

    // A package is a folder. The transition follows the first clip and the second one, and the
    // theme frames it all and writes a header and a tail.
    for (const int clip : {0, 1}) session->addTransition(transition, clip);
    session->addThemeTimeline(theme, "Hello, Lumbrey", "The end", JqPlayerManager::kOrdinary);

    // Over the middle clip. Places count from 0 to 1, from the top left corner.
    const auto label =
        session->addFxSubtitleWithfxPath(animatedText, "Day two: the hills", Kind::kFxSubtitle);
    label->setTextColor(lumbrey::Color{1, 1, 1, 1});
    label->setTextBold(true);
    label->setClipPositionToZero({0.25, 0.8});
    showFrom(label, 2.9, 5.5);

    const auto sun = session->addStickerWithPath(samples + "/sun.png", Kind::kSticker);
    sun->setClipPositionToZero({0.8, 0.25});
    sun->setClipScale(0.3);
    showFrom(sun, 3, 5.5);
    constexpr int kEntering = 1, kLeaving = 3, kGrow = 2, kShrink = 10;
    sun->setStickerAnimationType(kEntering, kGrow, 0.4);
    sun->setStickerAnimationType(kLeaving, kShrink, 0.4);

    // The clips' own sound makes way for the music, which fades out at the film's end.
    const auto music = session->addSoundClipWithPath(samples + "/music.m4a", Kind::kMusic);
    showFrom(music, 0, session->timelineDuration());
    music->setAudioFadeout(true);
    session->setVideoAudioSwtich(false);

    // The user turns the sun, takes that back, and does it again after all. The history hears of
    // this edit before it is made, as of most: docs/editing.md says which are told afterwards.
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
    settings->videoSize = {1280, 720};
    opened->startExportWithSettings(settings);
    while (!exporter->done && !exporter->failed)
        platform::MainQueue::pump(std::chrono::milliseconds(100));
    if (exporter->failed) {
        std::cerr << opened->getErrorText() << '\n';
        return 1;
    }
    std::cout << "wrote " << film << ": " << opened->timelineDuration() << " s\n";
}
