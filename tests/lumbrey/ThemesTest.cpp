/*
 * Exercises themes on a film: packages of scenes, transitions, music and texts that are laid over
 * the user's clips and taken off again. The helpers write small theme folders, each a config.json
 * with scenes drawn in plain colors. A test then adds such a folder with addThemeTimeline, exports
 * the film and reads the colors at one point as a string with a letter for each half second, so
 * that "rrrrgg" means two seconds of red and one of green. The same strings thus check what is
 * shown, when it is shown and how long the film is. Several tests also compare an archive, a copy
 * or a reloaded film with the earlier state, since a theme must leave the user's own work as it
 * was.
 */
#include <map>

#include "lumbrey/clip/Handles.h"
#include "tests/lumbrey/EngineValues.h"
#include "tests/lumbrey/Packages.h"
#include "tests/lumbrey/Pictures.h"
#include "tests/support/SlotTemplate.h"

using Kind = JqMediaType;
using Clip = JqFilm::Clip;

namespace {

// Three clips, a title over the second one, and a look on the first one.
std::shared_ptr<Session> makeFilm() {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    // Each clip lasts two seconds, so the three start at 0, 2 and 4 s and the film has twelve
    // half-second samples. The colors expected in the tests below rest on this order and these
    // lengths.
    for (const char name : {'r', 'g', 'b'}) film.insertClipAtLast(Session::clip(name));
    film.videoArray[0]->addClipFilterWithName("sepia");
    const Clip title = film.addSubTitleWithText("H");
    title->setClipSizeToZero({1, 0.2});
    title->setClipPositionToZero({0.5, 0.8});
    // From 2 to 4 s is just the time of the second clip. Tests look at this start to see whether
    // the title follows its clip when a header moves everything back.
    title->setClipInTrackIn(2);
    title->setClipInTrackOut(4);
    return session;
}

// A scene that shows the film, or a clip of it, on the left and white on the right.
std::string writeScene(const std::string& folder, int duration, bool hasFilm) {
    std::filesystem::create_directories(folder);
    // Slot 1 takes the film and slot 2 the white picture. Without the film the only slot is the
    // white one, which then covers the left part too.
    writeSlotScene(folder + "/1.videofx", hasFilm ? std::vector{1, 2} : std::vector{2});
    // The picture has the shape of a lying film. Overwriting matters when a folder is written a
    // second time, because copy would otherwise throw on the existing white.png.
    std::filesystem::copy(JqPlayerManager::createImgWithColor({1, 1, 1, 1}, {0, 0, 16, 9}, folder),
                          folder + "/white.png", std::filesystem::copy_options::overwrite_existing);
    // Times are in milliseconds. The flag hasFilm becomes the number 1 or 0 here, so userSlotNum
    // agrees with the slot list, where the user's slot is left out when there is no film. Both
    // slots end at 9000, later than any duration used here.
    return writeFile(folder + "/config.json",
                     R"({"eeVersion": "", "path": "1.videofx", "duration": )" +
                         std::to_string(duration) + R"(, "userSlotNum": )" +
                         std::to_string(hasFilm) + R"(, "slotList": [)" +
                         (hasFilm ? R"({"slotNum": 1, "type": "user", "endTime": 9000},)" : "") +
                         R"({"slotNum": 2, "type": "buildIn", "mediaSource": "white.png",
                             "endTime": 9000}]})");
}

// For lying films: a look and a scene for clips, one between them, a header and a tail.
std::string writeSceneTheme() {
    const std::string folder = temporaryFile("scenes");
    writeScene(folder + "/16-9/clip", 2000, true);
    writeScene(folder + "/16-9/look", 2000, true);
    writeScene(folder + "/16-9/join", 400, false);
    writeScene(folder + "/16-9/end", 1000, false);
    // The paths in here are resolved inside the folder for the film's shape, so
    // "/look/config.json" is found under 16-9. The theme also names 9-16, but only the 16-9 scenes
    // are written, so it suits lying films alone. Header and tail share one scene of a second.
    writeFile(folder + "/config.json", R"({"eeVersion": "1",
        "supportAspect": [{"aspect": "9-16"}, {"aspect": "16-9"}],
        "filter": {"pathList": [{"configPath": "/look/config.json"}]},
        "pip": [{"configPath": "/clip/config.json"}],
        "transition": {"pathList": [{"configPath": "/join/config.json"}]},
        "header": {"configPath": "/end/config.json"}, "tail": {"configPath": "/end/config.json"}})");
    return folder;
}

// Two slots for the user's clips, side by side, one after the other.
std::string writeBeatTheme() {
    const std::string folder = temporaryFile("beat");
    std::filesystem::create_directories(folder);
    writeSlotScene(folder + "/1.videofx", {1, 2});
    std::filesystem::copy(Session::media('b'), folder + "/song.mp4",
                          std::filesystem::copy_options::overwrite_existing);
    // The slots split the time at 1.2 s: the first clip gets 0 to 1.2 s, the second 1.2 to 2.5 s.
    // There is no slot for a third clip, which follows at 2.5 s with its own length.
    writeFile(folder + "/config.json", R"({"duration": 3500, "userSlotNum": 2, "slotList": [
        {"slotNum": 1, "type": "user", "endTime": 1200, "ratio": 1.7778},
        {"slotNum": 2, "type": "user", "startTime": 1200, "endTime": 2500, "ratio": 1.7778}],
        "music": {"path": "song.mp4"}})");
    return folder;
}

// One scene, which shows each clip, and what a transition joins, in two places side by side. It is
// described with the theme, in the older spelling.
std::string writeSlotTheme() {
    const std::string folder = temporaryFile("slots");
    std::filesystem::create_directories(folder + "/scene");
    writeSlotScene(folder + "/scene/1.videofx", {1, 2});
    // The effects of type 5 and 2 name no path of their own, so both use the scene given at the
    // top. Only two lengths are listed for three clips, and the third clip keeps all of its two
    // seconds.
    writeFile(folder + "/config.json", R"({"path": "scene", "slot_num": 2, "slot_list": [
        {"slot_num": 1, "type": "user", "end_time": 9000},
        {"slot_num": 2, "type": "user", "end_time": 9000}], "clip_duration": [1000, 1500],
        "effectList": [{"type": 5}, {"type": 2, "duration": 500}]})");
    return folder;
}

// Of the second generation: a scene shows each clip twice, side by side, and another one both clips
// of a transition.
std::string writeSecondTheme() {
    const std::string folder = temporaryFile("second");
    for (const char* name : {"/twice", "/both"}) std::filesystem::create_directories(folder + name);
    writeSlotScene(folder + "/twice/2.videofx", {1, 1});  // for lying films
    // The transition has only a scene 1, without one made for lying films, and it must play in a
    // lying film all the same.
    writeSlotScene(folder + "/both/1.videofx", {1, 2});
    writeFile(folder + "/config.json", R"({"EngineType": true, "effectList": [
        {"type": 5, "path": "twice", "duration": 1000},
        {"type": 2, "path": "both", "duration": 1000}]})");
    return folder;
}

// One scene over the whole film, by the key that the theme has for it.
std::string writeGlobalTheme(const std::string& key, bool hasFilm) {
    const std::string folder = temporaryFile(key);
    writeScene(folder + "/16-9/all", 1000, hasFilm);
    writeFile(folder + "/config.json",
              R"({"eeVersion": "1", ")" + key + R"(": [{"configPath": "/all/config.json"}]})");
    return folder;
}

// A text on red at the right edge.
std::string writeTextTheme() {
    const std::string folder = temporaryFile("texts");
    writeTemplate(folder + "/texts",
                  "<material shader='texture' texture_id='-101' color='1,1,1,1'/>",
                  "position='0.9,0,0' scale='0.2,2,1'");
    // The first effect names a folder "none" that is not written here; only "texts" has a scene.
    // The text's red background is what the test looks for, as its letters would be hard to tell
    // by a single point.
    writeFile(folder + "/config.json", R"({"effectList": [
        {"type": 1, "path": "none", "duration": 1000, "end_time": 99999999, "isglobal": true},
        {"type": 6, "path": "texts", "end_time": 99999999, "textPicList": [
            {"text_content_en": "Sea", "text_bg_color": "#FF0000", "text_width": 2,
             "text_height": 9, "text_scale": 0.1}]}]})");
    return folder;
}

}  // namespace

TEST(Themes, DressTheWholeFilm) {
    const auto session = makeFilm();
    JqPlayerManager& film = *session->film;
    // Both texts are set before the record is taken, and they equal the ones passed with the
    // theme, so they give the two archives no reason to differ.
    film.trackHeader = "Hello";
    film.trackTail = "Bye";
    // The voice lies over the second clip from 2 to 3 s, like the title, and must move with it.
    const Clip voice = film.addSoundClipWithPath(Session::media('b'), Kind::kDub);
    voice->setClipInTrackIn(2);
    voice->setClipInTrackOut(3);
    const std::string record = lumbrey::archive(film);
    const auto before = readFrames(session->exported());

    film.addThemeTimeline(writeTheme(temporaryFile("theme")), "Hello", "Bye",
                          JqPlayerManager::kOrdinary);
    const auto themed = readFrames(session->exported());
    // Sixteen letters are eight seconds: one of header, two for each clip and one of tail. The
    // header's second is also what shifts the title and the voice from 2 to 3.
    EXPECT_EQ(colorsAt(themed, 4, 45), "kkyyyyccccyyyykk");
    EXPECT_EQ(colorsAt(themed, 80, 1), "kkwwwwwwwwwwwwkk");
    EXPECT_EQ(colorAt(themed[29], 80, 45), 'm') << "a transition";
    EXPECT_EQ(film.subTitleArray[0]->clipInTrackIn(), 3) << "the title stays on its clip";
    EXPECT_EQ(voice->clipInTrackIn(), 3) << "so does what was said to it";
    ASSERT_EQ(film.musicArray.size(), 1U);
    EXPECT_EQ(film.musicArray[0]->musicName, "Waves");
    EXPECT_DOUBLE_EQ(film.musicArray[0]->clipInTrackOut(), film.timelineDuration());

    // Switching the header off only shows after a reload. The film then loses its first two
    // samples, the title is back at 2 s, and the music is replaced, not added a second time.
    film.trackHeaderFlag = false;
    film.reloadCurrentTheme(film.themePath);
    EXPECT_EQ(colorsAt(readFrames(session->exported()), 4, 45), "yyyyccccyyyykk");
    EXPECT_EQ(film.subTitleArray[0]->clipInTrackIn(), 2);
    EXPECT_EQ(film.musicArray.size(), 1U);

    film.trackHeaderFlag = true;
    film.removeCurrentTheme();
    // The record was taken before the first export. What exporting leaves in the settings is
    // cleared so that it does not count as a difference.
    film.exportSettings = nullptr;
    EXPECT_EQ(lumbrey::archive(film), record);
    EXPECT_TRUE(readFrames(session->exported()) == before);
}

TEST(Themes, MakeWayForOneAnother) {
    const auto session = makeFilm();
    JqPlayerManager& film = *session->film;
    // The extra text is put among the other members of the theme's config.json, which is why it
    // begins with a comma.
    const std::string fixed =
        writeTheme(temporaryFile("fixed"), R"(, "clip_duration": [1000, 1500])");
    const struct {
        std::string folder;
        int type;
        int x;
        std::string colors;
    } themes[] = {
        // The clips lie in the left quarter, all else is white.
        {writeSceneTheme(), JqPlayerManager::kOrdinary, 10, "wwrrrrgggwbbbww"},
        {writeSceneTheme(), JqPlayerManager::kOrdinary, 60, "wwwwwwwwwwwwwww"},
        // The right half shows the second clip from 1.2 to 2.5 s. The third one is seen as it is.
        {writeBeatTheme(), JqPlayerManager::kBeatSync, 90, "kkkggkkkw"},
        {writeBeatTheme(), JqPlayerManager::kBeatSync, 20, "kkkkkbbbb"},
        // A second, one and a half, and all of the third clip.
        {fixed, JqPlayerManager::kFixedLengths, 4, "wwyycccyyyyww"},
        // The right half shows the next clip as soon as its transition begins.
        {writeSlotTheme(), JqPlayerManager::kFixedLengths, 90, "kggbbbb"},
        {writeTextTheme(), JqPlayerManager::kPictureTexts, 146, "rrrrrrrrr"},
    };
    for (const auto& theme : themes) {
        // No theme is removed before the next one is added. Each has to clear away the one before
        // it, or the colors of the older theme would show up in the samples.
        film.addThemeTimeline(theme.folder, {}, {}, theme.type);
        // A strength in there is that of the user's look, not of the theme's.
        film.videoArray[0]->setKeyFrameArray({std::make_shared<JqKeyFrameModel>()});
        const auto frames = readFrames(session->exported());
        EXPECT_EQ(colorsAt(frames, theme.x, 45), theme.colors);

        // A copy of the dressed film has to export the same frames as the film itself. It gets a
        // session of its own, which must also be its delegate, so that the export goes through
        // that session and not the first one.
        const auto again = Session::create();
        again->film = film.mutableCopy();
        again->film->playExportDelegate = again;
        EXPECT_TRUE(readFrames(again->exported()) == frames) << theme.colors;
        // These make their texts' pictures anew.
        if (theme.type == JqPlayerManager::kPictureTexts) continue;
        EXPECT_EQ(EngineValues(*again->film).text(), EngineValues(film).text());
    }
    EXPECT_EQ(film.pipTextArray, std::vector<std::string>{"Sea"});
    film.removeCurrentTheme();
    // The lengths from the last theme with fixed ones are still in force: 1 s gives kk, 1.5 s ggg
    // and 2 s bbbb. The first clip reads k and not r because the user's sepia look shows again.
    EXPECT_EQ(colorsAt(readFrames(session->exported()), 20, 45), "kkgggbbbb");
    EXPECT_TRUE(film.themeHTTextArray.empty() && film.themeHeadandTailArray.empty() &&
                film.transitionArray.empty() && film.musicArray.empty());
}

TEST(Themes, PlayScenesOnClipsAndOverTheFilm) {
    const struct {
        std::string folder;
        std::map<int, std::string> colors;  // by x
    } themes[] = {
        {writeSecondTheme(), {{10, "rrrrggbb"}, {90, "rrggbbbb"}}},
        {writeGlobalTheme("global", true), {{10, "rrrrggggbbbb"}, {90, "wwwwwwwwwwww"}}},
        // A sticker ends with its scene.
        {writeGlobalTheme("global_sticker", false), {{10, "wwrrggggbbbb"}}},
    };
    for (const auto& theme : themes) {
        SCOPED_TRACE(theme.folder);
        const auto session = makeFilm();
        // Without the sepia look the first clip can be told by its plain red.
        session->film->videoArray[0]->removeFilter();
        session->film->addThemeTimeline(theme.folder, {}, {}, JqPlayerManager::kOrdinary);
        const auto frames = readFrames(session->exported());
        for (const auto& [x, colors] : theme.colors) EXPECT_EQ(colorsAt(frames, x, 45), colors);
        session->film->removeCurrentTheme();
        EXPECT_EQ(colorsAt(readFrames(session->exported()), 60, 45), "rrrrggggbbbb");
    }
}

// The header is heard, and the theme's music waits for its end.
TEST(Themes, BeginWithAFilmOfTheirOwn) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    film.insertClipAtLast(Session::clip('r'));
    const std::string folder = temporaryFile("opening");
    writeText(folder + "/config.json", R"({"music": {"path": "song.mp4", "isClipPlay": 1},
        "effectList": [{"type": 3, "path": "head", "duration": 2000, "is_append_clip": 3}]})");
    std::filesystem::create_directories(folder + "/head");
    std::filesystem::copy(Session::media('g'), folder + "/head/0.mp4");
    std::filesystem::copy(Session::media('b'), folder + "/song.mp4");
    film.addThemeTimeline(folder, {}, {}, JqPlayerManager::kOrdinary);
    EXPECT_EQ(session->story(), "g0 g5 g10 g15 r0 r5 r10 r15 ");
    const auto sound = Session::sound(session->exported());
    // The tone at 1200 belongs to song.mp4, a copy of the blue clip's file. The header takes the
    // first two seconds, so the tone must be missing at 1.5 s and present at 2.5 s.
    EXPECT_LT(Session::tone(sound, 1.5, 1200), 0.01);
    EXPECT_GT(Session::tone(sound, 2.5, 1200), 0.05);
}

TEST(Themes, LetGoOfClipsThatHaveLeftTheirSlots) {
    const auto session = makeFilm();
    JqPlayerManager& film = *session->film;
    film.addThemeTimeline(writeBeatTheme(), {}, {}, JqPlayerManager::kBeatSync);
    // After this a clip that had a slot stands at index 2, behind both slots. It must give up the
    // start that the slot gave it and follow its neighbor without a gap or an overlap.
    film.exchangeClipAtIndex(2, 0, true);
    film.reloadCurrentTheme(film.themePath);
    EXPECT_EQ(film.videoArray[2]->clipInTrackIn(), film.videoArray[1]->clipInTrackOut());
}

// Music and transitions of a theme that fixes the clips' lengths take the place of the user's.
TEST(Themes, GiveBackWhatTheyReplace) {
    const auto session = makeFilm();
    JqPlayerManager& film = *session->film;
    const std::string folder =
        writeTheme(temporaryFile("fixed"), R"(, "clip_duration": [1000, 1500])");
    // The length of 0.3 s marks this transition as the user's, so the check at the end can tell it
    // from one of the theme's at the same place.
    film.adjustTransitionDuration(0.3, film.addTransition(folder + "/join", 1));
    film.addSoundClipWithPath(Session::media('g'), Kind::kMusic);
    film.addThemeTimeline(folder, {}, {}, JqPlayerManager::kFixedLengths);
    ASSERT_EQ(film.musicArray.size(), 1U);
    EXPECT_EQ(film.musicArray[0]->musicName, "Waves");

    // The copy is made while the theme is still on, before either film is undressed. It must
    // therefore carry along the replaced music and transition, and not just what is visible.
    // Undressing the copy first also shows that it takes nothing from the original.
    for (const auto& dressed : {film.mutableCopy(), session->film}) {
        dressed->removeCurrentTheme();
        ASSERT_EQ(dressed->transitionArray.size(), 1U);
        EXPECT_EQ(dressed->getTransitionClip(dressed->videoArray[1])->duration(), 0.3);
        ASSERT_EQ(dressed->musicArray.size(), 1U);
        EXPECT_EQ(dressed->musicArray[0]->clipFilePath(), Session::media('g'));
    }
}

// Packages of the second generation have a scene for each shape of film: here in white for lying
// ones, in blue for upright ones.
TEST(Themes, FollowTheFilmsShape) {
    const std::string folder = temporaryFile("shapes");
    for (const char* part : {"/fx", "/join", "/over"}) {
        std::filesystem::create_directories(folder + part);
        for (const char* name : {"/1.videofx", "/2.videofx", "/4.videofx"}) {
            // The digit in the file name picks the color: 1 is green, 2 white and 4 blue. Green is
            // never expected, so a film that falls back to scene 1 fails the test, whichever shape
            // it has.
            const char* color = name[1] == '1' ? "0,1,0" : name[1] == '2' ? "1,1,1" : "0,0,1";
            SceneWriter scene(25);
            const std::string fill =
                "#version 300 es\nprecision highp float; out vec4 color;"
                "void main() { color = vec4(" +
                std::string(color) + ", 1); }";
            // The position goes out unchanged, and the square spans -1 to 1 both ways, so the
            // scene fills the picture whatever its shape.
            const auto shader = scene.addShader(
                "#version 300 es\nlayout(location = 0) in vec3 position;"
                "void main() { gl_Position = vec4(position, 1); }",
                fill.c_str(), {});
            const auto square = scene.addMesh(
                {{-1, -1, 0, 0, 0}, {1, -1, 0, 1, 0}, {1, 1, 0, 1, 1}, {-1, 1, 0, 0, 1}},
                {0, 1, 2, 0, 2, 3});
            SceneFrame frame;
            frame.changeShader(shader).drawMesh(square);
            scene.addFrame(frame);
            scene.write(folder + part + name);
        }
        writeText(folder + part + "/sound.json",
                  R"({"duration": 1000, "width": 1, "height": 1, "scale": 1})");
    }
    // A theme that animates the whole film has a folder for each shape.
    for (const auto& [shape, scene] : {std::pair("/16-9", "/2.videofx"), {"/9-16", "/4.videofx"}}) {
        writeText(folder + "/whole" + shape + "/config.json",
                  R"({"eeVersion": "", "path": "1.videofx", "duration": 500, "slotList": []})");
        // In this kind of package the folder tells the shape, not the file name. Both folders have
        // a 1.videofx, white under 16-9 and blue under 9-16.
        std::filesystem::copy(folder + "/fx" + scene, folder + "/whole" + shape + "/1.videofx");
    }
    writeText(folder + "/whole/config.json",
              R"({"eeVersion": "1", "supportAspect": [{"aspect": "9-16"}, {"aspect": "16-9"}],
                  "transition": {"pathList": [{"configPath": "/config.json"}]},
                  "header": {"configPath": "/config.json"}})");
    writeText(folder + "/own/config.json", R"({"duration": 300})");

    // Within this test the name stands for this lambda and hides the helper of the same name. Each
    // call replaces the one config.json, so a theme must be added right after its text is written,
    // as dress does.
    const auto writeTheme = [&](const std::string& effects) {
        writeText(folder + "/config.json",
                  R"({"EngineType": true, "clip_duration": [2000, 2000], "effectList": [)" +
                      effects + "]}");
    };
    const auto dress = [&](JqPlayerManager& film, const std::string& effect) {
        writeTheme(effect);
        film.addThemeTimeline(folder, {}, {}, JqPlayerManager::kFixedLengths);
    };
    // Each entry puts a scene into the film in another way: as an effect, as a mosaic, through a
    // theme's effects of type 5, 2 and 1, and through a theme with a folder for each shape. All of
    // them go through the same checks below.
    const std::function<void(JqPlayerManager&)> uses[] = {
        [&](auto& film) { film.addFXClipWithFilePath(folder + "/fx"); },
        [&](auto& film) { film.addMosicaClipWithFilePath(folder + "/fx"); },
        [&](auto& film) {
            film.videoArray[0]->removeFilter();
            film.videoArray[0]->addAiMosaicItemWithMeshFile(mesh(), folder + "/fx", 1, 2);
        },
        [&](auto& film) { dress(film, R"({"type": 5, "path": "fx", "duration": 1000})"); },
        [&](auto& film) { dress(film, R"({"type": 2, "path": "join", "duration": 3000})"); },
        [&](auto& film) {
            dress(film, R"({"type": 1, "path": "over", "duration": 1000, "end_time": 99999999})");
        },
        [&](auto& film) {
            film.addThemeTimeline(folder + "/whole", {}, {}, JqPlayerManager::kOrdinary);
            // Here the user changes the theme's transitions: one is removed, one made longer, and
            // one of the user's own is put at index 0. Comparing the archives later shows whether
            // these changes outlast a change of shape and back.
            film.removeTransitionClip(film.transitionArray[1]);
            film.adjustTransitionDuration(1.8, film.transitionArray[0]);
            film.addTransition(folder + "/own", 0);
        },
    };
    const auto shown = [](Session& session) {
        // The point 70, 45 lies inside both a 160 by 90 and a 90 by 160 picture, so one check
        // serves both shapes.
        return colorAt(readFrames(session.exported())[10], 70, 45);
    };
    for (const auto& use : uses) {
        // The difference of the pointers is the index in uses, which names the failing entry, as
        // the lambdas have no names.
        SCOPED_TRACE(&use - uses);
        const auto session = makeFilm();
        JqPlayerManager& film = *session->film;
        use(film);
        // What the user has made of the clips and the theme is as before.
        film.videoArray[0]->setClipTrimin(0.1);
        // The archive is taken with the film lying and before any export. After the turn to
        // upright and back it must come out the same, once the export settings are cleared.
        const std::string lying = lumbrey::archive(film);
        EXPECT_EQ(shown(*session), 'w');
        film.setTimelineWindowSize({90, 160});
        EXPECT_EQ(shown(*session), 'b');
        film.setTimelineWindowSize({160, 90});
        EXPECT_EQ(shown(*session), 'w');
        film.exportSettings = nullptr;
        EXPECT_EQ(lumbrey::archive(film), lying);

        // A film that is upright before the scene is added must choose the blue scene at once, not
        // only when its shape changes.
        const auto upright = makeFilm();
        upright->film->setTimelineWindowSize({90, 160});
        use(*upright->film);
        EXPECT_EQ(shown(*upright), 'b');
    }
}

// However a transition goes, what is written on the tail stays on it.
TEST(Themes, KeepTheTailsText) {
    const auto session = makeFilm();
    JqPlayerManager& film = *session->film;
    film.addThemeTimeline(writeTheme(temporaryFile("theme")), "", "Bye",
                          JqPlayerManager::kOrdinary);
    // The clips are held here from before the removals, so the checks follow the same tail and the
    // same text and not whatever comes last later on.
    const Clip tail = film.mainTrackVideoArray().back(), text = film.themeHTTextArray.back();
    ASSERT_EQ(text->clipText(), "Bye");
    const double before = tail->clipInTrackIn();
    film.removeClip(film.transitionArray.front());
    // The tail must really have moved, or the next check would also pass for a text that stays
    // where it was.
    EXPECT_GT(tail->clipInTrackIn(), before);
    EXPECT_EQ(text->clipInTrackIn(), tail->clipInTrackIn());
    film.removeClipWithType(Kind::kTransition);
    EXPECT_TRUE(film.transitionArray.empty());
    EXPECT_EQ(text->clipInTrackIn(), tail->clipInTrackIn());
}

// What chance has chosen stays, and so does what the user has chosen.
TEST(Themes, KeepTheirTransitions) {
    const auto session = Session::create();
    JqPlayerManager& film = *session->film;
    // Twelve clips have eleven joins. One gets the user's transition, and the theme fills the
    // other ten with a choice of three. Were these drawn evenly again, the same result would come
    // up by luck only once in 3 to the power of 10, or 59049, times.
    for (int i = 0; i < 12; ++i) film.insertClipAtLast(Session::clip('r'));
    const std::string folder = temporaryFile("chance");
    std::string effects;
    for (const char* name : {"a", "b", "c"})
        effects += R"({"type": 2, "duration": 100, "path": ")" + std::string(name) + "\"},";
    // The loop leaves a comma after the last effect, which would not be valid JSON. It is turned
    // into the bracket that closes the list.
    effects.back() = ']';
    writeText(folder + "/config.json", R"({"isTransRand": true, "effectList": [)" + effects + "}");
    writeText(folder + "/own/config.json", R"({"duration": 300})");
    const Clip own = film.addTransition(folder + "/own", 3);

    const auto chosen = [](const JqFilm& film) {
        std::map<int, std::string> paths;
        // The paths are stored by the index of the join, so two transitions at the same join would
        // count once. A size of 11 therefore means that every join has one.
        for (const Clip& transition : film.transitionArray)
            paths[transition->clipTransitionIndex] = transition->clipFilePath();
        return paths;
    };
    film.addThemeTimeline(folder, {}, {}, JqPlayerManager::kOrdinary);
    const auto first = chosen(film);
    ASSERT_EQ(first.size(), 11U);
    EXPECT_EQ(first.at(3), folder + "/own");
    film.reloadCurrentTheme(film.themePath);
    EXPECT_EQ(chosen(film), first);
    EXPECT_EQ(chosen(*film.mutableCopy()), first);
    film.removeCurrentTheme();
    EXPECT_EQ(film.transitionArray, JqFilm::Clips{own});
}

TEST(Themes, DoWithoutSoundsThatNoFolderCanHold) {
    const auto session = makeFilm();
    JqPlayerManager& film = *session->film;
    // A name of 300 characters is longer than the 255 that common file systems allow. Looking it
    // up can then fail with an error instead of simply finding no file, and the theme has to be
    // added in spite of that.
    const std::string folder = temporaryFile("silent"), tooLong(300, 'a');
    writeText(folder + "/config.json", R"({"music": {"path": ")" + tooLong + "\"}}");
    film.addThemeTimeline(folder, {}, {}, JqPlayerManager::kOrdinary);
    EXPECT_EQ(film.themePath, folder);
    EXPECT_TRUE(film.musicArray.empty());

    const std::string effect = fxPackage();
    writeText(effect + "/sound.json",
              R"({"duration": 1000, "sounds": [{"file": ")" + tooLong + "\"}]}");
    // The same holds for the sound of a single effect: adding it must work, and the effect just
    // has no living sound clip.
    EXPECT_FALSE(lumbrey::isAlive(film.addFXClipWithFilePath(effect)->audioClip));
}
