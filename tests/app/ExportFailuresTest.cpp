// Every way to fail ends with one error that names what is wrong. The older film at the path stays
// as it is, and nothing half-written lies beside it.

#include <sys/resource.h>

#include <algorithm>
#include <csignal>
#include <filesystem>
#include <functional>

#include "tests/app/Host.h"
#include "tests/support/FileContent.h"
#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

namespace fs = std::filesystem;

namespace {

// Times and durations in these tests are in microseconds.
constexpr int64_t kSecond = 1000000;

// One export that is to fail, with what its author may spoil.
struct Attempt {
    // The body can use the members declared further down because their initialisers have already
    // run. The spoiling function starts from these settings: a 320 by 180 film that is to replace
    // film.mp4 in the working directory.
    Attempt() {
        context->exporterDelegate = host;
        context->getTimeline()->changeVideoSize(320, 180);
        settings->path = "film.mp4";
        settings->vsetting->width = 320;
        settings->vsetting->height = 180;
    }

    // With a mosaic where the file says.
    void cover(const std::string& meshes) const {
        // Takes the clip at index 0, so the film must already have one. The test appends red.mp4
        // before it spoils anything.
        const auto mosaic =
            film->getClipByIndex(0)->getVideoPreNormEffectMgr()->addAdvanceMosaicEffect(0);
        mosaic->createDefaultMosAic();
        mosaic->setMeshConfig(meshes, false);
    }

    const std::shared_ptr<Host> host = std::make_shared<Host>();
    const std::shared_ptr<UxTimelineContext> context = UxTimelineContext::create();
    // Is made from the context, so it has to stay declared after it.
    const std::shared_ptr<OrielVideoTrack> film = context->getTimeline()->appendVideoTrack();
    // Not const like its neighbours, because one case passes no settings at all and sets this to
    // null.
    std::shared_ptr<ExportSettings> settings = ExportSettings::create();
    // Undoes what a case changed for the whole process. It is empty unless the case fills it, and
    // it runs after the checks.
    std::function<void()> afterwards;
};

class ExportFailures : public testing::Test {
protected:
    // Builds the folder anew for each test and moves into it, so the cases can use bare names and
    // the expected messages can begin with them.
    ExportFailures() {
        // Leftovers of an earlier run have to go first: copying red.mp4 and making the link would
        // both throw if the target were already there.
        fs::remove_all(folder);
        fs::create_directories(folder);
        fs::current_path(folder);
        writeFile("film.mp4", "the older film");
        fs::copy_file(fixture("red.mp4"), "red.mp4");
        // A second name for red.mp4. Comparing paths as text wouldn't show that an export to it
        // hits a file the film uses.
        fs::create_symlink("red.mp4", "link.mp4");
        fs::create_directory("folder.mp4");
        writeFile("text.mp4", "This is no film.");

        const std::string whole = contentOf(fixture("header_first.mp4"));
        // Keeps the first half of the bytes. The film can still be opened, and the loss shows only
        // once reading gets to the cut.
        writeFile("half.mp4", whole.substr(0, whole.size() / 2));
        std::string damaged = whole;
        // Zeroes three tenths of the file from four tenths on and keeps its length: of 1000 bytes,
        // 400 to 699. Beginning and end stay whole, so this is damage in the middle and not a cut.
        std::fill_n(damaged.begin() + long(whole.size()) * 4 / 10, whole.size() * 3 / 10, '\0');
        writeFile("damaged.mp4", damaged);
        std::string foreign = whole;
        // Looks for the codec's name only after "stsd", since "avc1" can also stand among the
        // brands at the start of an MP4 file. The new name has four letters too, so no size or
        // offset in the file shifts.
        foreign.replace(foreign.find("avc1", foreign.find("stsd")), 4, "av01");
        writeFile("foreign.mp4", foreign);
        std::string endless = contentOf(fixture("bframes.mkv"));
        const std::string length = "\x44\x89\x88";  // a double follows
        // Replaces two of the double's eight bytes, the ones with its sign, exponent and highest
        // digits. The file keeps its size but claims to last far longer than its content does.
        endless.replace(endless.find(length) + length.size(), 2, "\x41\xff");
        writeFile("endless.mkv", endless);
        const std::string sound = contentOf(fixture("sound.flac"));
        writeFile("half.flac", sound.substr(0, sound.size() / 2));
    }
    // Steps out of the folder, which would otherwise stay the working directory of whatever test
    // runs next.
    ~ExportFailures() override { fs::current_path("/"); }

    // Directory iteration has no fixed order, so the names are sorted to make two listings
    // comparable.
    static std::vector<std::string> listing() {
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator("."))
            names.push_back(entry.path().filename());
        std::sort(names.begin(), names.end());
        return names;
    }

    const std::string folder = temporaryFile("failures");
};

}  // namespace

TEST_F(ExportFailures, SayWhatIsWrongAndLeaveTheOlderFilm) {
    struct {
        // The error has to begin with this. A case can so leave out what may vary, such as the
        // digits after "breaks off after 2.".
        const char* text;
        // Runs when the film already holds red.mp4 and before the export starts. It can change
        // that clip, add others or replace the settings.
        std::function<void(Attempt&)> spoil;
    } const cases[] = {
        {"gone.mp4: there is no such file", [](Attempt& a) { a.film->appendClip("gone.mp4"); }},
        {"gone.mp4: there is no such file",
         [](Attempt& a) { a.film->appendClip("gone.mp4")->setTrackDuration(kSecond); }},
        {"gone.jpg: there is no such file",
         [](Attempt& a) { a.film->appendClip("gone.jpg")->setTrackDuration(kSecond); }},
        {"song.mp3: there is no such file",
         [](Attempt& a) { a.context->getTimeline()->appendAudioTrack()->appendClip("song.mp3"); }},
        {"gone.png: there is no such file",
         [](Attempt& a) {
             const auto place = a.film->getClipByIndex(0)->getNormEffect();
             place->setScale({0.5, 0.5});
             place->setBackGroundMode(2);
             place->setBackGroundImage("gone.png");
         }},
        {"gone.mesh: there is no such file", [](Attempt& a) { a.cover("gone.mesh"); }},
        {"text.mp4: this isn't a file of meshes", [](Attempt& a) { a.cover("text.mp4"); }},
        {"folder.mp4: this is a folder", [](Attempt& a) { a.film->appendClip("folder.mp4"); }},
        {"text.mp4: this is no film and no sound, or it is damaged",
         [](Attempt& a) { a.film->appendClip("text.mp4"); }},
        {"half.mp4: breaks off after 2.",  // its sound a little before its pictures
         [](Attempt& a) { a.film->appendClip("half.mp4"); }},
        {"half.flac: breaks off after 6.7 of 14 seconds",
         [](Attempt& a) {
             // The pictures have to last beyond 6.7 seconds, or the export could end before it
             // gets to where the sound breaks off.
             a.film->appendClip("red.mp4")->setTrackDuration(9 * kSecond);
             a.context->getTimeline()->appendAudioTrack()->appendClip("half.flac");
         }},
        {"half.flac: breaks off after 6.7 of 14 seconds",
         [](Attempt& a) {
             a.film->appendClip("red.mp4")->setTrackDuration(9 * kSecond);
             // A looped sound begins again at its end. The break mustn't pass for that end, so the
             // same error is due.
             a.context->getTimeline()->appendAudioTrack()->appendClip("half.flac")->setLoop(true);
         }},
        {"endless.mkv: breaks off after 4", [](Attempt& a) { a.film->appendClip("endless.mkv"); }},
        {"damaged.mp4: its ", [](Attempt& a) { a.film->appendClip("damaged.mp4"); }},
        {"foreign.mp4: this build can't decode av1",
         [](Attempt& a) { a.film->appendClip("foreign.mp4"); }},
        {"red.mp4: the film itself uses this file",
         [](Attempt& a) { a.settings->path = "red.mp4"; }},
        {"link.mp4: the film itself uses this file",
         [](Attempt& a) { a.settings->path = "link.mp4"; }},
        {"folder.mp4: this is a folder", [](Attempt& a) { a.settings->path = "folder.mp4"; }},
        {"out/film.mp4: there is no folder out",
         [](Attempt& a) { a.settings->path = "out/film.mp4"; }},
        {"out/film.jpg: there is no folder out",
         [](Attempt& a) { a.settings->path = "out/film.jpg"; }},
        {"/sys/film.mp4: ", [](Attempt& a) { a.settings->path = "/sys/film.mp4"; }},
        {"film.doc: films don't have this ending",
         [](Attempt& a) { a.settings->path = "film.doc"; }},
        {"film.mp3: this kind of file can't hold the film",
         [](Attempt& a) { a.settings->path = "film.mp3"; }},
        {"film.mp4: the file would be larger than it may be here",
         [](Attempt& a) {
             // Going over the size limit raises this signal, which ends the process by default.
             // Once it is ignored, the write fails with an error that the export can report.
             std::signal(SIGXFSZ, SIG_IGN);
             rlimit old{};
             getrlimit(RLIMIT_FSIZE, &old);
             // Lowers only the soft limit, to 3000 bytes. A process without privileges couldn't
             // raise a lowered hard limit again.
             const rlimit small{3000, old.rlim_max};
             setrlimit(RLIMIT_FSIZE, &small);
             // Copies the old limit, as the local variable is gone when this runs. The limit holds
             // for the whole process, so later cases would fail on it too.
             a.afterwards = [old] { setrlimit(RLIMIT_FSIZE, &old); };
         }},
        {"the film is empty", [](Attempt& a) { a.film->removeAllClips(); }},
        {"there is no path to export to", [](Attempt& a) { a.settings->path.clear(); }},
        {"there is no path to export to", [](Attempt& a) { a.settings = nullptr; }},
        {"there is no encoder called vp9",
         [](Attempt& a) { a.settings->vsetting->codecname = "vp9"; }},
        {"there is no encoder for these settings",
         [](Attempt& a) {
             a.settings->vsetting->hwencoder = false;
             a.settings->vsetting->preset = "hasty";
         }},
    };
    // Taken once, before the first attempt, so whatever any case leaves behind shows up as a
    // difference.
    const auto before = listing();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        {
            // The attempt lives in a block of its own, so its context is gone before the files are
            // compared.
            Attempt attempt;
            attempt.film->appendClip("red.mp4");
            c.spoil(attempt);
            attempt.context->compile(attempt.settings);
            EXPECT_TRUE(
                pumpUntil([&] { return !attempt.host->calls.empty(); }, std::chrono::seconds(10)));
            EXPECT_TRUE(attempt.context->getErrorText().starts_with(c.text))
                << attempt.context->getErrorText();
            // Taking back a failed export mustn't add an abort to the error. The queue is pumped
            // once more so that such a call would arrive before the calls are counted.
            attempt.context->abortExport();
            platform::MainQueue::pump();
            EXPECT_EQ(attempt.host->calls.size(), 1U) << attempt.host->calls.back();
            EXPECT_TRUE(attempt.host->calls[0].starts_with("export error"));
            if (attempt.afterwards) attempt.afterwards();
        }
        EXPECT_EQ(contentOf("film.mp4"), "the older film");
        // Matters most for the cases that export to red.mp4 itself or through the link.
        EXPECT_EQ(contentOf("red.mp4"), contentOf(fixture("red.mp4")));
        EXPECT_EQ(listing(), before);
    }
}

// A preview shows what there is, and tells of each file once.
TEST_F(ExportFailures, OnlyTellThePreviewsListener) {
    Attempt attempt;
    attempt.context->editorDelegate = attempt.host;
    const auto window = UxLiveWindow::create();
    window->resize({320, 180});
    window->enterWindow();
    attempt.context->connectWindow(window);
    // With this clip of 0.2 seconds and the next of 0.6, the timeline lasts 0.8 seconds.
    attempt.film->appendClip("gone.mp4")->setTrackDuration(kSecond / 5);
    // Plays the source from 1.8 to 2.4 seconds, so the break at 2.0 falls inside the clip.
    attempt.film->appendClip("half.mp4", 9 * kSecond / 5, 12 * kSecond / 5);
    // The second round meets both bad files again, yet the counts below must stay at one. Each
    // round also has to get to the end of the timeline in spite of them.
    for (int i = 0; i < 2; ++i) {
        attempt.context->play();
        EXPECT_TRUE(pumpUntil([&] { return attempt.host->count("end of timeline") == i + 1; }));
        attempt.context->seek(0);
    }
    EXPECT_EQ(attempt.host->count("editor error gone.mp4: there is no such file"), 1);
    EXPECT_EQ(attempt.host->count("editor error half.mp4: breaks off after 2.0 of 6 seconds"), 1);
}
