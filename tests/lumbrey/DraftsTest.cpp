#include <random>
#include <regex>

#include "lumbrey/history/JqForwardAndUndoTools.h"
#include "platform/Device.h"
#include "platform/PhotoLibrary.h"
#include "tests/lumbrey/Packages.h"
#include "tests/lumbrey/Pictures.h"
#include "tests/lumbrey/Session.h"

using Kind = JqMediaType;
using Clip = JqFilm::Clip;
namespace fs = std::filesystem;

namespace {

// A folder with all that a film is made of, and the film: speed curves and steps, another voice,
// looks, overlays of most kinds, transitions and a theme.
struct Trip {
    Trip() {
        fs::remove_all(folder);
        fs::create_directories(folder + "/media");
        for (const char name : {'r', 'g', 'b'}) fs::copy(Session::media(name), folder + "/media");
        fs::rename(JqPlayerManager::createImgWithColor({1, 1, 0, 1}, {0, 0, 16, 9}, folder),
                   folder + "/sun.png");
        fs::copy(makeMedia("photo.png", "-f lavfi -i testsrc=s=160x90 -frames:v 1"), folder);
        writeTheme(folder + "/theme");
    }
    Clip clip(char name) const {
        return Session::item(Kind::kVideo, folder + "/media/" + name + ".mp4");
    }
    std::string effect(const std::string& name, const std::string& rgb) const {
        const std::string package = writeTemplate(folder + name, color(rgb));
        writeText(package + "/sound.json", R"({"width": 2, "height": 1, "scale": 0.2})");
        return package;
    }
    std::shared_ptr<Session> make() const {
        const auto session = Session::create();
        JqPlayerManager& film = *session->film;
        const Clip r = clip('r'), g = clip('g'), b = clip('b'), last = clip('r');
        for (const Clip& clip : {r, g, b, last}) film.insertClipAtLast(clip);
        r->setMediaCurveSpeedArray({{speed(0, 0, 0.5), speed(0, 1, 2)}});
        g->setMediaSpeedArray({speed(0, 0, 1), speed(1, 0, 2), speed(2, 0, 2)});
        g->setPitch(4);
        b->setClipScale(0.5);
        b->addClipFilterWithName("sepia");
        last->setClipTrimin(0.5);
        last->setClipTrimout(1.5);
        const Clip face = last->addAiMosaicItemWithMeshFile(mesh(), "", 0.5, 1);
        face->setClipPositionToZero({0.4, 0.3});
        face->setClipSizeToZero({0.2, 0.1});
        face->setStickerAnimationType(2, 3, 0.5);
        film.adjustTransitionDuration(0.4, film.addTransition(folder + "/theme/join", 0));
        film.adjustTransitionDuration(0, film.addTransition(folder + "/theme/join", 1));

        const Clip photo = Session::item(Kind::kImage, folder + "/photo.png");
        film.insertClipAtLast(photo);
        film.addTransition(folder + "/theme/join", 3);
        photo->setPhotoClipAnimation(2);

        const Clip sticker = film.addStickerWithPath(folder + "/sun.png", Kind::kSticker);
        const Clip title = film.addSubTitleWithText("Sea");
        // As long as the film, however long that becomes.
        const Clip drawing = film.addStickerWithPath(folder + "/sun.png", Kind::kDrawing);
        drawing->setClipScale(0.1);
        drawing->setClipPositionToZero({0.1, 0.9});
        drawing->setStickerAnimationType(2, 3, 0.5);
        for (const Clip& item : {sticker, title}) {
            item->setClipSizeToZero({0.4, 0.2});
            item->setClipPositionToZero({item == title ? 0.7 : 0.3, 0.3});
            item->setClipInTrackIn(1);
            item->setClipInTrackOut(3);
        }
        // In one layer, the later one lies over the other.
        film.addFXClipWithFilePath(effect("/white", "1,1,1"));
        film.addMosicaClipWithFilePath(effect("/pink", "1,0,1"));
        const Clip music = film.addSoundClipWithPath(folder + "/media/b.mp4", Kind::kMusic);
        music->setClipInTrackOut(film.timelineDuration() + 3);  // its fade isn't heard to the end
        music->setAudioFadeout(true);
        music->setVolume(0.5);
        film.addThemeTimeline(folder + "/theme", "Hello", {}, JqPlayerManager::kOrdinary);
        g->addClipFilterWithName("sepia");  // in place of the theme's
        film.themeHeadandTailArray[0]->setMinDuration(1.4);
        film.addTransition(folder + "/theme/join", 0);
        film.trackHeaderFlag = false;  // from the next time on that the theme is applied
        return session;
    }
    static std::shared_ptr<JqSpeedModel> speed(double time, double share, double value) {
        const auto point = std::make_shared<JqSpeedModel>();
        point->currentTime = time;
        point->percentTime = share;
        point->speedValue = value;
        return point;
    }

    const std::string folder = temporaryFile("trip");
};

struct Export {
    explicit Export(Session& session)
        : frames(readFrames(session.exported())), sound(readSound(temporaryFile("exported.mp4"))) {}
    std::vector<std::string> frames;
    std::string sound;
};

// Without the engine's numbers for clips, which are new in each session.
std::string recordOf(const JqFilm& film) {
    return std::regex_replace(lumbrey::archive(film), std::regex("\"preUUID\":[0-9]+"), "");
}

// The session of a draft, exported.
Export open(const std::string& path) {
    const auto session = Session::create();
    session->film = JqPlayerManager::openDraft(path);
    EXPECT_TRUE(session->film);
    session->film->playExportDelegate = session;
    return Export(*session);
}

}  // namespace

TEST(Drafts, BringBackTheSameFilm) {
    const Trip trip;
    const std::string draft = trip.folder + "/film.draft";
    const auto session = trip.make();
    ASSERT_TRUE(session->film->saveDraft(draft));
    const std::string record = recordOf(*session->film);
    const Export made(*session);
    EXPECT_GT(made.frames.size(), 60);

    const Export opened = open(draft);
    EXPECT_TRUE(opened.frames == made.frames);
    EXPECT_TRUE(opened.sound == made.sound);
    auto& history = JqForwardAndUndoTools::shareInstance();
    history.undoDataArray.push_back(std::make_shared<JqForwardAndUndoToolsModel>());
    const auto again = JqPlayerManager::openDraft(draft);
    EXPECT_TRUE(history.undoDataArray.empty());
    EXPECT_EQ(recordOf(*again), record);
    EXPECT_EQ(recordOf(*again->mutableCopy()), record);

    // Elsewhere, with its media.
    const std::string elsewhere = temporaryFile("elsewhere");
    fs::remove_all(elsewhere);
    fs::rename(trip.folder, elsewhere);
    const Export moved = open(elsewhere + "/film.draft");
    EXPECT_TRUE(moved.frames == made.frames);
    EXPECT_TRUE(moved.sound == made.sound);
}

// A song without an end is repeated until another one follows.
TEST(Drafts, LeaveEndsOpen) {
    const auto session = Session::create();
    for (const char name : {'r', 'g'}) session->film->insertClipAtLast(Session::clip(name));
    session->film->addSoundClipWithPath(Session::media('b'), Kind::kMusic);
    for (const auto& film : {session->film, session->film->mutableCopy()}) {
        EXPECT_EQ(film->musicArray[0]->clipInTrackOut(), film->timelineDuration());
        const Clip next = film->addSoundClipWithPath(Session::media('r'), Kind::kMusic);
        EXPECT_NEAR(next->clipInTrackIn(), 2, 0.1);
    }
}

TEST(Drafts, OpenWithoutWhatIsMissing) {
    const Trip trip;
    const std::string draft = trip.folder + "/film.draft";
    ASSERT_TRUE(trip.make()->film->saveDraft(draft));

    // What is saved while the media is away is whole when that comes back.
    const std::string record = recordOf(*JqPlayerManager::openDraft(draft));
    const std::string media = trip.folder + "/media", away = trip.folder + "/away";
    fs::rename(media, away);
    EXPECT_TRUE(JqPlayerManager::openDraft(draft)->saveDraft(draft));
    fs::rename(away, media);
    EXPECT_EQ(recordOf(*JqPlayerManager::openDraft(draft)), record);

    for (const char* gone : {"/media/g.mp4", "/sun.png", "/theme"})
        fs::remove_all(trip.folder + gone);
    const auto film = JqPlayerManager::openDraft(draft);
    ASSERT_TRUE(film);
    EXPECT_EQ(film->videoArray.size(), 5U);
    EXPECT_TRUE(film->themeHeadandTailArray.empty());
    EXPECT_EQ(film->subTitleArray[0]->clipInTrackIn(), 1) << "no header pushes it back";

    // The rest plays once the user takes the missing clip out.
    const auto session = Session::create();
    session->film = film;
    film->playExportDelegate = session;
    film->removeClip(film->videoArray[1]);
    for (const int kind : {Kind::kSticker, Kind::kDrawing, Kind::kTransition})
        film->removeClipWithType(kind);
    EXPECT_GT(Export(*session).frames.size(), 40U);
}

TEST(Drafts, FindTheirMediaFromAnyFolder) {
    const std::string folder = temporaryFile("work"), latin1 = "M\xFCnchen.mp4";
    fs::create_directories(folder + "/sepia");  // not the look of that name
    for (const std::string& name : {std::string("sea.mp4"), latin1})
        fs::copy(Session::media('r'), folder + "/" + name);
    const fs::path before = fs::current_path();
    fs::current_path(folder);
    const auto film = Session::create()->film;
    for (const std::string& path : {std::string("sea.mp4"), folder + "/" + latin1})
        film->insertClipAtLast(Session::item(Kind::kVideo, path));
    film->videoArray[0]->addClipFilterWithName("sepia");
    EXPECT_TRUE(film->saveDraft("../apart.draft"));
    writeText(folder + "/older.draft", lumbrey::archive(*film));  // has relative paths
    fs::current_path(before);

    for (const std::string& draft : {temporaryFile("apart.draft"), folder + "/older.draft"}) {
        SCOPED_TRACE(draft);
        const JqFilm::Clips clips = JqPlayerManager::openDraft(draft)->videoArray;
        EXPECT_TRUE(fs::exists(clips[0]->clipFilePath()));
        EXPECT_EQ(clips[0]->filterPath, "sepia");
        EXPECT_EQ(clips[1]->clipFilePath(), folder + "/" + latin1);
    }
}

// Another home, machine or container: the whole folder lies elsewhere, and the draft in a part of
// it of its own. Older drafts don't say which folder it was, and find one of the usual name.
TEST(Drafts, FollowTheAppsDocuments) {
    struct Case {
        std::string name, media;
        bool isOlder = false;
    };
    std::string& documents = platform::Device::current().documents;
    const std::string before = documents, onStick = temporaryFile("stick/Documents");
    for (const auto& [name, media, isOlder] : {Case{"Documents", "/media", true},
                                               {"Dokumente", "/media"},
                                               {"Documents", "/Old Documents"}}) {
        SCOPED_TRACE(name + media);
        const std::string old = temporaryFile("before/" + name);
        const std::string today = temporaryFile("today/" + name);
        const std::string draft = today + "/drafts/film.draft";
        for (const std::string& folder : {old, today, onStick}) fs::remove_all(folder);
        for (const std::string& folder : {old + media, today + "/drafts", onStick + media})
            fs::create_directories(folder);
        for (const char clip : {'r', 'g'}) fs::copy(Session::media(clip), old + media);
        fs::copy(Session::media('r'), onStick + media);

        documents = old;
        const auto film = Session::create()->film;
        for (const std::string& folder : {old, onStick})
            film->insertClipAtLast(Session::item(Kind::kVideo, folder + media + "/r.mp4"));
        film->videoArray[0]->audioChangeFile = old + media + "/g.mp4";
        EXPECT_TRUE(film->saveDraft(draft));
        if (isOlder) writeText(draft, lumbrey::archive(*film));

        documents = today;
        fs::remove_all(onStick);
        fs::rename(old + media, temporaryFile("media on its way"));
        EXPECT_TRUE(isOlder || JqPlayerManager::openDraft(draft)->saveDraft(draft));
        fs::rename(temporaryFile("media on its way"), today + media);
        const JqFilm::Clips clips = JqPlayerManager::openDraft(draft)->videoArray;
        EXPECT_EQ(clips[0]->clipFilePath(), today + media + "/r.mp4");
        EXPECT_EQ(clips[0]->audioChangeFile, today + media + "/g.mp4");
        EXPECT_TRUE(isOlder || clips[1]->clipFilePath() == onStick + media + "/r.mp4");
    }
    documents = before;
}

// A copy of a session goes on where that is; a draft has no listeners.
TEST(Drafts, LackWhatACopyHas) {
    const auto session = Session::create();
    session->film->isAutoCircle = false;
    const auto copy = session->film->mutableCopy();
    EXPECT_FALSE(copy->isAutoCircle || copy->playControlDelegate.expired());
    ASSERT_TRUE(session->film->saveDraft(temporaryFile("plain.draft")));
    const auto opened = JqPlayerManager::openDraft(temporaryFile("plain.draft"));
    EXPECT_TRUE(opened->isAutoCircle && opened->playControlDelegate.expired());
}

TEST(Drafts, TellWhichMediaAreOnlyInTheCloud) {
    using Library = platform::PhotoLibrary;
    const auto before = std::exchange(
        Library::current().find, [](const std::string& name) -> std::optional<Library::Asset> {
            if (name == "unknown") return {};
            return Library::Asset{.isVideo = true, .isInCloud = name == "cloud"};
        });
    const auto film = Session::create()->film;
    const auto inCloud = [&] {
        EXPECT_TRUE(film->saveDraft(temporaryFile("cloud.draft")));
        JqFilm::Clips missing;
        int calls = 0;
        const auto opened = JqPlayerManager::openDraft(
            temporaryFile("cloud.draft"), [&](const auto& assets, bool any, const auto& items) {
                ++calls;
                EXPECT_EQ(assets.size(), items.size());
                EXPECT_EQ(any, !items.empty());
                missing = items;
            });
        EXPECT_EQ(calls, 1);
        std::vector<int> places;
        for (const Clip& item : missing) places.push_back(opened->findIndexClipInArray(item));
        return places;
    };
    for (const char* name : {"here", "cloud", "unknown", "cloud"}) {
        film->insertClipAtLast(Session::clip('r'));
        film->videoArray.back()->assetIdentifier = name;
    }
    EXPECT_EQ(inCloud(), std::vector<int>()) << "none is from the library";
    for (const Clip& clip : film->videoArray) clip->mbFromAssetLibrary = true;
    EXPECT_EQ(inCloud(), (std::vector{1, 3}));
    Library::current().find = before;
}

TEST(Drafts, AreWrittenWholeOrNotAtAll) {
    const auto film = JqPlayerManager::create();
    const std::string folder = temporaryFile("draftfolder");
    fs::create_directories(folder);
    EXPECT_FALSE(film->saveDraft(folder));
    EXPECT_FALSE(film->saveDraft(folder + "/none/film.draft"));
    EXPECT_TRUE(film->saveDraft(folder + "/film.draft"));
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
    EXPECT_FALSE(JqPlayerManager::openDraft(folder));
    EXPECT_FALSE(JqPlayerManager::openDraft(folder + "/none"));
}

// Bytes and numbers of a draft are wrong, one after the other.
TEST(Drafts, SurviveDamage) {
    const Trip trip;
    const std::string text = lumbrey::archive(*trip.make()->film);
    const std::string draft = trip.folder + "/film.draft";
    const std::regex number("-?[0-9]+(\\.[0-9]+)?");
    const std::vector<std::smatch> numbers(std::sregex_iterator(text.begin(), text.end(), number),
                                           {});
    std::minstd_rand chance(1);
    const char* const wrong[] = {"-1",    "0",          "3",  "17",    "1e300",
                                 "-9e18", "2147483647", "[]", "\"x\"", "{}"};
    for (int i = 0; i < 150; ++i) {
        std::string damaged = text;
        if (i % 3 == 0) {
            damaged[chance() % text.size()] = char(chance());
        } else {
            const std::smatch& place = numbers[chance() % numbers.size()];
            damaged.replace(size_t(place.position()), size_t(place.length()), wrong[chance() % 10]);
        }
        std::ofstream(draft) << damaged;
        JqPlayerManager::openDraft(draft);
    }
}
