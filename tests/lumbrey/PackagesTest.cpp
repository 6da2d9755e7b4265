/*
 * Checks what a clip makes of a package folder: the engine number it settles on, the models it
 * fills and the path it keeps. The tests write small files into an emptied folder, call one of the
 * clip's reading methods and then look at its fields. The JSON descriptions give the models their
 * values, while scene files lying beside them can change the engine and which model is filled.
 * Several tests read twice into one clip, so they also pin down what a second reading must replace
 * or clear.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "lumbrey/clip/JqPlayerClip.h"
#include "tests/support/FileContent.h"
#include "tests/support/TemporaryFile.h"

namespace {

namespace fs = std::filesystem;
using Kind = JqMediaType;

// GoogleTest builds a new fixture for each test, so each starts with a clip that has read nothing
// and a folder without files. A leftover 1.videofx would change the engine that is chosen.
struct PackagesTest : testing::Test {
    PackagesTest() {
        fs::remove_all(folder);
        fs::create_directories(folder);
        clip->needReplacePath = false;
    }
    // The stream is a temporary that closes at the end of the statement, so the file is complete
    // before a clip reads it. Writing the same name again replaces the text, which the tests use
    // to change a description.
    void write(const std::string& name, const std::string& text = "x") {
        std::ofstream(folder + "/" + name) << text;
    }

    // Has no slash at its end, so names need one in front, and folder + ".mp3" lies beside the
    // package, not in it.
    const std::string folder = temporaryFile("package");
    const std::shared_ptr<JqPlayerClip> clip = JqPlayerClip::create();
};

TEST_F(PackagesTest, EffectOfTheFirstGenerations) {
    clip->mediaType = Kind::kFx;
    write("sound.json",
          R"({"duration": 1500, "scale": 0.5, "width": 2, "height": 1,
              "sounds": [{"file": "pop.mp3", "end_time": 900}, {"file": "../../secret"}]})");
    clip->initFXJsonWithFolderPath(folder);
    EXPECT_EQ(clip->clipFilePath(), folder);
    EXPECT_EQ(clip->themeEngineType, 1);
    ASSERT_TRUE(clip->fxLocalData);
    EXPECT_EQ(clip->fxLocalData->duration, 1500);
    // The entry stays in the list with an empty name, so the sounds keep their positions.
    EXPECT_EQ(clip->fxLocalData->sounds[1]->file, "");  // lies outside
    EXPECT_EQ(clip->fxSoundData->file, "pop.mp3");
    EXPECT_FALSE(clip->fxData);

    // The scene file turns the same folder into a package of engine 2. The model now goes to
    // fxData, and what the first reading left in fxLocalData and fxSoundData must be gone, because
    // this description lists no sounds.
    write("1.videofx");
    write("sound.json", R"({"type": 1, "duration": 700})");
    clip->initFXJsonWithFolderPath(folder);
    EXPECT_EQ(clip->themeEngineType, 2);
    EXPECT_EQ(clip->fxData->duration, 700);
    EXPECT_FALSE(clip->fxLocalData);
    EXPECT_FALSE(clip->fxSoundData);
}

TEST_F(PackagesTest, EffectOfTheThirdGeneration) {
    clip->mediaType = Kind::kMosaic;
    write(
        "config.json",
        R"({"duration": 2000, "music": {"path": "a.mp3", "trimStartTime": 100, "trimEndTime": 900}})");
    clip->initFXJsonWithFolderPath(folder);
    EXPECT_EQ(clip->themeEngineType, 3);
    EXPECT_EQ(clip->fxData->duration, 2000);
    // The music's path and trimStartTime arrive as file and start_time. The volume is 1 although
    // the description gives none.
    EXPECT_EQ(clip->fxSoundData->file, "a.mp3");
    EXPECT_EQ(clip->fxSoundData->start_time, 100);
    EXPECT_EQ(clip->fxSoundData->volume, 1);
}

TEST_F(PackagesTest, Texts) {
    clip->mediaType = Kind::kFxSubtitle;
    write("config.json", R"({"duration": 900, "scale": 0.4, "textWidth": 3, "frameScale": 0.6,
                             "frameAspect": 1.5})");
    clip->initFXJsonWithFolderPath(folder);
    EXPECT_EQ(clip->themeEngineType, 1);
    EXPECT_EQ(clip->subtitleData->scale, 0.4F);
    EXPECT_EQ(clip->subtitleData->textWidth, 3);

    // With a scene file the same description is read by other keys: the scale comes from
    // frameScale (0.6) instead of scale (0.4), and the height from frameAspect (1.5).
    write("1.videofx");
    clip->initFXJsonWithFolderPath(folder);
    EXPECT_EQ(clip->themeEngineType, 3);
    EXPECT_EQ(clip->subtitleData->scale, 0.6F);
    EXPECT_EQ(clip->subtitleData->height, 1.5F);
    EXPECT_EQ(clip->subtitleData->duration, 900);
}

TEST_F(PackagesTest, Transitions) {
    clip->mediaType = Kind::kTransition;
    // The description alone decides the engine here, since the files stay the same: plain gives 1,
    // EngineType gives 2, and a slot count with a slot list gives 3 in either spelling. Engine 1
    // keeps the folder as its path, the others a scene file.
    const std::tuple<const char*, int, std::string> cases[] = {
        {R"({"duration": 800})", 1, folder},
        {R"({"duration": 800, "EngineType": true})", 2, folder + "/1.videofx"},
        {R"({"duration": 800, "slot_num": 1, "slot_list": []})", 3, folder + "/1.videofx"},
        {R"({"duration": 800, "userSlotNum": 1, "slotList": []})", 3, folder + "/1.videofx"}};
    write("2.videofx");
    for (const auto& [json, engine, path] : cases) {
        write("config.json", json);
        // The path of a file is passed, yet config.json is found beside it. The result isn't
        // simply the path handed in: the cases expect the folder or 1.videofx.
        clip->configJsonModelWithDir(folder + "/2.videofx");
        EXPECT_EQ(clip->themeEngineType, engine) << json;
        EXPECT_EQ(clip->clipFilePath(), path) << json;
        EXPECT_EQ(clip->themeModel->duration, 800);
    }
}

TEST_F(PackagesTest, MissingAndDamagedDescriptionsGiveNoModels) {
    for (const int kind : {Kind::kFx, Kind::kFxSubtitle, Kind::kTransition}) {
        for (const char* json : {"", "{\"duration\":", "[1]"}) {
            // The description of the round before must go first, because the empty string stands
            // for no file at all. "[1]" is valid JSON but not an object.
            fs::remove(folder + "/config.json");
            if (*json) write("config.json", json);
            const auto clip = JqPlayerClip::create();
            clip->needReplacePath = false;
            clip->mediaType = kind;
            kind == Kind::kTransition ? clip->configJsonModelWithDir(folder)
                                      : clip->initFXJsonWithFolderPath(folder);
            EXPECT_EQ(clip->clipFilePath(), folder);
            EXPECT_FALSE(clip->themeModel || clip->fxData || clip->fxSoundData ||
                         clip->subtitleData);
        }
    }
}

TEST_F(PackagesTest, AreRefusedForALinkOutOfTheirFolder) {
    clip->mediaType = Kind::kFx;
    write("sound.json", R"({"sounds": [{"file": "sounds/pop.mp3"}]})");
    write("1.videofx");
    fs::create_directory(folder + "/sounds");
    // A link's target is relative to the folder that holds the link, so this one leads to
    // 1.videofx within the package and is accepted.
    fs::create_symlink("../1.videofx", folder + "/sounds/inside");
    clip->initFXJsonWithFolderPath(folder);
    EXPECT_TRUE(clip->fxSoundData);

    // This target lies beside the package folder. One such link refuses the whole package: even
    // the scene search gives an empty path, although 1.videofx is there.
    fs::create_symlink(writeFile(folder + ".mp3", "private"), folder + "/sounds/pop.mp3");
    const auto refused = JqPlayerClip::create();
    refused->needReplacePath = false;
    refused->mediaType = Kind::kFx;
    refused->initFXJsonWithFolderPath(folder);
    EXPECT_FALSE(refused->fxSoundData);
    EXPECT_EQ(refused->checkBestVideofxFilePath(folder), "");
    EXPECT_EQ(refused->webpPath, "");
}

TEST_F(PackagesTest, FindsTheSceneForTheFilmsShape) {
    // Width to height decides: 1440 x 1080 is 4:3 and gets 3.videofx, its upright twin 5.videofx.
    // A size of zero gets the same scene as a square.
    const std::tuple<int, int, const char*> shapes[] = {
        {1080, 1920, "4.videofx"}, {1920, 1080, "2.videofx"}, {1080, 1080, "1.videofx"},
        {1440, 1080, "3.videofx"}, {1080, 1440, "5.videofx"}, {0, 0, "1.videofx"}};
    for (const auto& [width, height, scene] : shapes)
        EXPECT_EQ(JqPlayerClip::getScaleFilesWith(width, height), scene);

    clip->canvasSize = {1920, 1080};
    // 1920 x 1080 asks for 2.videofx, which isn't written yet, so the answer falls back to
    // 1.videofx. That one isn't there either: the fallback is named without being looked for.
    EXPECT_EQ(clip->checkBestVideofxFilePath(folder), folder + "/1.videofx");
    write("2.videofx");
    EXPECT_EQ(clip->checkBestVideofxFilePath(folder), folder + "/2.videofx");
    // Set by the same search, with the name of the scene that was chosen.
    EXPECT_EQ(clip->webpPath, folder + "/2.webp");
}

TEST_F(PackagesTest, LooksInFolders) {
    clip->mediaType = Kind::kImage;
    write("a_effect");
    clip->addClipFilterWithName(folder);
    EXPECT_EQ(clip->filterEngineType, 3);
    EXPECT_EQ(clip->filterPath, folder);
    // A .KzFilter file wins over a_effect, which is still in the folder, and the path then names
    // the file instead of the folder.
    write("warm.KzFilter");
    clip->addClipFilterWithName(folder);
    EXPECT_EQ(clip->filterEngineType, 1);
    EXPECT_EQ(clip->filterPath, folder + "/warm.KzFilter");
    // A path that doesn't exist leaves the filter that was set before. A bare name such as "sepia"
    // is taken as engine 0.
    clip->addClipFilterWithName(folder + "/gone");
    EXPECT_EQ(clip->filterPath, folder + "/warm.KzFilter");
    clip->addClipFilterWithName("sepia");
    EXPECT_EQ(clip->filterEngineType, 0);
    clip->removeFilter();
    EXPECT_EQ(clip->filterPath, "");
    EXPECT_EQ(clip->filterPower(), 0);
}

}  // namespace
