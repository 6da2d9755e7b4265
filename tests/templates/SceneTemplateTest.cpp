/*
 * Renders small hand-made scenes through effects, filters, stickers, transitions and subtitles and
 * judges them by the pixels read back. One scene shows its own time as brightness, so a test can
 * tell which moment was played; another is a white square, whose bounds over a red film tell where
 * a sticker went. Several tests change a value on an object that has already drawn and draw again,
 * so they also cover what it keeps from the draw before.
 */
#include "kestrom/templates/scenes/Engine2SubtitleSticker.h"
#include "kestrom/templates/slots/VideoEngine3Effect.h"
#include "tests/support/SlotTemplate.h"
#include "tests/templates/TemplatePictures.h"

using namespace duzevuzuve;

namespace {

// The version directive needs a line to itself, hence the line break after it; the rest may share
// one line. The position passes through untouched, so a mesh is given directly in clip space.
constexpr char kVertex[] =
    "#version 300 es\n"
    "layout(location = 0) in vec3 position; layout(location = 4) in vec2 texCoord; out vec2 uv;"
    "void main() { uv = texCoord; gl_Position = vec4(position, 1); }";

class SceneTemplateTest : public TemplatePictures {
protected:
    // Four seconds that tell the time: each tenth is brighter by 5.
    static std::string clockScene() {
        // Forty frames have to make four seconds, so the 10 is frames per second.
        SceneWriter scene(10);
        const auto square = scene.addSquare();
        const auto shader = scene.addShader(kVertex,
                                            "#version 300 es\n"
                                            "precision highp float; uniform float time;"
                                            "out vec4 color;"
                                            "void main() { color = vec4(vec3(time), 1); }",
                                            {{"time", SceneWriter::Float}});
        // Frame i is drawn with 5 * i of 255. The last one gives 39 * 5 = 195, so the brightness
        // never reaches its limit and each frame can be told from its neighbours.
        for (int i = 0; i < 40; ++i)
            scene.addFrame(SceneFrame().changeShader(shader, i * 5 / 255.f).drawMesh(square));
        return scene.write(temporaryFile("clock.videofx"));
    }
    // The scene's time in tenths of a second.
    int timeAt(VideoEffect& effect, int64_t t) {
        draw(effect, film_.get(), t);
        // Adding 1 before the integer division forgives a channel that comes back one too low: 99
        // for frame 20 gives 100 / 5 = 20. Up to three too high does no harm either, as 104 / 5 is
        // still 20.
        return (value(5, 5, 0) + 1) / 5;
    }

    // A white square, up to that far from the middle, which its own matrix enlarges.
    static std::string squareScene(const std::string& path, float half,
                                   const Eigen::Vector2f& scale) {
        SceneWriter scene(10);
        // Each vertex is x, y, z and two texture coordinates. The indices make two triangles that
        // share the diagonal from corner 0 to corner 2.
        const auto square = scene.addMesh({{-half, -half, 0, 0, 0},
                                           {half, -half, 0, 1, 0},
                                           {half, half, 0, 1, 1},
                                           {-half, half, 0, 0, 1}},
                                          {0, 1, 2, 0, 2, 3});
        const auto white = scene.addShader(
            "#version 300 es\n"
            "layout(location = 0) in vec3 position; uniform mat4 hlslcc_mtx4x4unity_ObjectToWorld;"
            "void main() { gl_Position = vec4(position, 1) * hlslcc_mtx4x4unity_ObjectToWorld; }",
            "#version 300 es\n"
            "precision mediump float; out vec4 color; void main() { color = vec4(1); }",
            {{"hlslcc_mtx4x4unity_ObjectToWorld", SceneWriter::Matrix4x4}});
        // A diagonal matrix is its own transpose, so it makes no difference here that the shader
        // puts the vector before the matrix. A translation would notice.
        const Eigen::Matrix4f matrix = Eigen::Vector4f(scale.x(), scale.y(), 1, 1).asDiagonal();
        scene.addFrame(SceneFrame().changeShader(white, matrix).drawMesh(square));
        return scene.write(path);
    }
    // The centre and the size of what is white over the film, in pixels, y downwards.
    using Place = std::array<int, 4>;
    // Draws the sticker over the red film and returns the box round the white pixels. If nothing
    // is white, the start values remain and the result is {500, 500, -1000, -1000}, which matches
    // no expected place.
    Place placeOf(VideoEffect& sticker, int64_t t = 0) {
        sticker.setSticker(true);
        unchanged(film_.get());
        VideoCommRenderEnv env{.states = &states_, .graphic = &graphic};
        VideoCustomRenderInfo info(true, t, 2'000'000, target_.get(), true);
        EXPECT_TRUE(sticker.render(env, info).rendered);
        read();
        int left = 1000, right = 0, top = 1000, bottom = 0;
        for (int y = 0; y < shown_.height; ++y) {
            for (int x = 0; x < shown_.width; ++x) {
                // Red and white both have a full red channel, so this holds with or without the
                // sticker on a pixel. It fails if the sticker darkens the film, at its edges for
                // example.
                EXPECT_GT(value(x, y, 0), 250) << "the film is red";
                // Only green tells white from red.
                if (value(x, y, 1) < 128) continue;
                // The right and lower bounds lie one past the last white pixel, so a subtraction
                // gives the size: columns 36 to 59 give 60 - 36 = 24, with the centre at (36 + 60)
                // / 2 = 48.
                left = std::min(left, x), right = std::max(right, x + 1);
                top = std::min(top, y), bottom = std::max(bottom, y + 1);
            }
        }
        return {(left + right) / 2, (top + bottom) / 2, right - left, bottom - top};
    }

    // An override replaces the base's SetUp, so that one has to be called by hand.
    void SetUp() override {
        TemplatePictures::SetUp();
        film_ = plain({255, 0, 0, 255});
    }
    std::shared_ptr<KGLTexture> film_;
};

}  // namespace

// Effects here are two seconds long.
TEST_F(SceneTemplateTest, PlaysInTheTemplatesTime) {
    struct Case {
        int64_t duration, start, end, mode;
        std::map<int64_t, int> times;  // tenths of a second, of the effect and of the scene
    };
    // Stretched spreads the part over the effect's two seconds: of 4 s, the time 1.9 s shows 3.8
    // s. Looped starts the part again: with a part of 1 s, 1.3 s shows 0.3 s. Once stays on the
    // last frame, tenth 9. INT64_MAX as the end leaves the whole duration to play, and a part that
    // ends before it starts stands still at its start.
    for (const Case& c : {
             Case{4'000'000, 0, INT64_MAX, kPlayStretched, {{0, 0}, {10, 20}, {19, 38}}},
             Case{1'000'000, 0, INT64_MAX, kPlayLooped, {{3, 3}, {13, 3}}},
             Case{1'000'000, 0, INT64_MAX, kPlayOnce, {{3, 3}, {13, 9}}},
             Case{10'000'000, 1'000'000, 3'000'000, kPlayStretched, {{0, 10}, {10, 20}}},
             Case{10'000'000, 1'000'000, 2'000'000, kPlayLooped, {{5, 15}, {15, 15}}},
             Case{10'000'000, 2'000'000, 1'000'000, kPlayStretched, {{5, 20}, {15, 20}}},
         }) {
        Engine2::VideoEngine2Effect effect(host, "engine2", kEngineEffect);
        effect.setVideoFxFile(clockScene(), false);
        effect.setIntVal("jsondur", c.duration);
        effect.setIntVal("jsonstime", c.start);
        effect.setIntVal("jsonetime", c.end);
        effect.setIntVal("jsonplaymode", c.mode);
        // The map hands out its times in rising order, so the effect's own time never goes back
        // within a case.
        for (const auto& [t, expected] : c.times)
            EXPECT_EQ(timeAt(effect, t * 100'000), expected)
                << c.duration << ' ' << c.mode << ' ' << t;
    }
}

TEST_F(SceneTemplateTest, PlaysAnEarlierPartInstead) {
    Engine2::VideoEngine2Effect effect(host, "engine2", kEngineEffect);
    effect.setVideoFxFile(clockScene(), false);
    effect.setIntVal("jsondur", 4'000'000);
    // The same effect plays 3 s to 4 s first and 0 s to 1 s afterwards, so the scene has to go
    // back. Halfway through the effect is halfway through the part: tenth 35, then tenth 5.
    for (const int start : {3, 0}) {
        // In the second round the part is 0 s to 4 s between these two calls; nothing is drawn
        // until both are set.
        effect.setIntVal("jsonstime", start * 1'000'000);
        effect.setIntVal("jsonetime", (start + 1) * 1'000'000);
        EXPECT_EQ(timeAt(effect, 1'000'000), start * 10 + 5);
    }
}

TEST_F(SceneTemplateTest, StandsAtTheMomentThatItsPowerChooses) {
    Engine2::VideoEngine2Filter filter(host);
    filter.setVideoFxFile(clockScene(), false);
    filter.setIntVal("jsondur", 4'000'000);
    filter.setIntVal("jsonetime", 2'000'000);
    // Half the power chooses the middle of the part that ends at 2 s, so tenth 10 shows at both
    // times of the film.
    filter.setFloatVal("power", 0.5);
    EXPECT_EQ(timeAt(filter, 0), 10);
    EXPECT_EQ(timeAt(filter, 1'500'000), 10);
    // With a time as third argument the value becomes a key. 0 at the start and 1 after a second
    // give 0.5 at half a second, which is tenth 10 again.
    filter.setFloatVal("power", 0, 0);
    filter.setFloatVal("power", 1, 1'000'000);
    EXPECT_EQ(timeAt(filter, 500'000), 10);
    // Now the film's time counts: 0.7 s shows tenth 7, where the power, 0.7 by then, would have
    // chosen 14.
    filter.setIntVal("filtertype", 3);
    EXPECT_EQ(timeAt(filter, 700'000), 7);

    Engine3::VideoEngine3Filter still(host);
    // Called only for the file it writes, which the copy below finds under the same temporary
    // name.
    clockScene();
    const std::string dir = folder("still");
    std::filesystem::copy(temporaryFile("clock.videofx"), dir);
    // The unnamed stream closes at the end of this statement, so the file is complete before
    // setConfigPath() gets its path. The JSON counts in milliseconds, unlike the microseconds
    // given to setIntVal().
    std::ofstream(dir + "/config.json")
        << R"({"duration": 4000, "path": "clock.videofx", "fxType": 5})";
    still.setConfigPath(dir + "/config.json");
    // As long as no power is set, the last frame shows. A power of 0.25 then chooses 1 s of the
    // four.
    EXPECT_EQ(timeAt(still, 500'000), 39);
    still.setFloatVal("power", 0.25);
    EXPECT_EQ(timeAt(still, 500'000), 10);
    // Type 1 follows the film's time, so 0.5 s shows tenth 5 although the power would still choose
    // 10.
    still.setIntVal("filtertype", 1);
    EXPECT_EQ(timeAt(still, 500'000), 5);
}

TEST_F(SceneTemplateTest, StandsStillWhileItsTextIsEdited) {
    states_.setStatus(kStreamingPreview);
    states_.setSubtitleEditMode(true);
    Engine2::VideoEngine2Effect effect(host, "engine2", kEngineEffect);
    effect.setVideoFxFile(clockScene(), false);
    effect.setIntVal("jsondur", 4'000'000);
    // During editing the scene stands at this time, 1.5 s, and not at the time of the draw. With
    // edit mode off, four seconds are stretched over two again and 0.2 s shows tenth 4.
    effect.setIntVal("jsonettime", 1'500'000);
    EXPECT_EQ(timeAt(effect, 200'000), 15);
    states_.setSubtitleEditMode(false);
    EXPECT_EQ(timeAt(effect, 200'000), 4);
}

TEST_F(SceneTemplateTest, PutsStickersWhereTheUserDoes) {
    Engine2::VideoEngine2Effect sticker(host, "eng2sticker", kEngineSticker);
    // Corners at 0.5 times a matrix of 2 reach 1, the edge of the scene's frame. The white box is
    // therefore the sticker's whole frame.
    sticker.setVideoFxFile(squareScene(temporaryFile("square.videofx"), 0.5F, {2, 2}), false);
    // The width is 0.25 of the film's 96 pixels, 24, and the aspect of 2 to 1 makes the height 12.
    sticker.setFloatVal("jsonscale", 0.25);
    sticker.setVec2Val("jsonaspect", {2, 1});
    EXPECT_EQ(placeOf(sticker), (Place{48, 32, 24, 12}));  // of 96 x 64 pixels
    // Positions count from the middle in halves of the film, with y upwards: 48 + 0.5 * 48 = 72
    // and 32 - 0.5 * 32 = 16.
    sticker.setVec3Val("position", {0.5F, 0.5F, 0});
    EXPECT_EQ(placeOf(sticker), (Place{72, 16, 24, 12}));
    sticker.setVec2Val("scale", {2, 2});
    EXPECT_EQ(placeOf(sticker), (Place{72, 16, 48, 24}));
    // Turned by 90 degrees, 48 x 24 becomes 24 x 48. Round row 16 that reaches from -8 to 40, and
    // the film shows only what lies from 0 on, so the box is 40 high with its centre at 20.
    sticker.setVec4Val("rotate", {90, 0, 0, 1});
    EXPECT_EQ(placeOf(sticker), (Place{72, 20, 24, 40})) << "reaches over the upper edge";

    // As a part of another effect it covers all that there is.
    sticker.setNested(true);
    EXPECT_EQ(placeOf(sticker), (Place{48, 32, 96, 64}));
}

TEST_F(SceneTemplateTest, PutsOnlySomeStickersOfTheThirdGeneration) {
    for (const bool local : {true, false}) {
        const std::string dir = folder("local" + std::to_string(local));
        // The square fills the frame without being enlarged, and turning it upside down maps it
        // onto itself.
        squareScene(dir + "/1.videofx", 1, {1, -1});
        Engine3::VideoEngine3Sticker sticker(host);
        // The composite size gives the aspect and frameScale the width, so a local sticker is 24 x
        // 12 as in the test before. Type 12 is local; type 1 covers the film and ignores the
        // position.
        sticker.setConfigPath(writeFile(dir + "/config.json",
                                        R"({"compositeWidth": 200, "compositeHeight": 100, "path":
            "1.videofx", "frameScale": 0.25, "duration": 2000, "fxType": )" +
                                            std::string(local ? "12}" : "1}")));
        EXPECT_EQ(sticker.isLocalEffect(), local);
        // Two keys: x stays at 72 while y rises from row 32 to row 16 within a second.
        sticker.setVec3Val("position", {0.5F, 0, 0}, 0);
        sticker.setVec3Val("position", {0.5F, 0.5F, 0}, 1'000'000);
        const Place all{48, 32, 96, 64};
        EXPECT_EQ(placeOf(sticker), local ? (Place{72, 32, 24, 12}) : all);
        EXPECT_EQ(placeOf(sticker, 1'000'000), local ? (Place{72, 16, 24, 12}) : all);
    }
}

TEST_F(SceneTemplateTest, LeavesTheFilmAloneWithoutAScene) {
    Engine2::VideoEngine2Effect effect(host, "engine2", kEngineEffect);
    draw(effect, film_.get());
    EXPECT_EQ(value(5, 5, 0), 255);
    effect.setVideoFxFile(clockScene(), true);
    // The clock is black at its start, so this shows that the scene has replaced the film. The red
    // film would read as 256 / 5 = 51.
    EXPECT_EQ(timeAt(effect, 0), 0);
    // A missing file and an empty path both drop the scene loaded before, so red returns and not
    // the clock's black.
    for (const std::string& path : {std::string("/nowhere"), std::string()}) {
        effect.setVideoFxFile(path, false);
        draw(effect, film_.get());
        EXPECT_EQ(value(5, 5, 0), 255) << path;
    }
}

TEST_F(SceneTemplateTest, JoinsClips) {
    const auto blue = plain({0, 0, 255, 255});
    const auto look = [&](VideoTransition& transition) {
        constexpr int64_t kSecond = 1'000'000;
        target_ = gpu()->createRenderTarget(film_->size);
        VideoCommRenderEnv env{.states = &states_, .graphic = &graphic};
        // The multiplication comes first, so this is 1.5 s, the middle of the second in which both
        // clips run.
        VideoTransRenderInfo info(true, kSecond * 3 / 2, 3 * kSecond, target_.get(), false);
        info.pushRenderResult(0, 7, {0, 2 * kSecond}, film_.get());
        info.pushRenderResult(1, 8, {kSecond, 3 * kSecond}, blue.get());
        info.checkTransitionState();
        EXPECT_TRUE(transition.render(env, info).rendered);
        read();
        std::string colors;
        // Column 48 is the first of the right half, so two equal halves read "rbb". The three
        // columns also lie in three different thirds.
        for (const int x : {10, 48, 86}) {
            // Inside the loop blue is a channel's value and hides the texture of that name.
            // Anything but a nearly full red or blue becomes a dot.
            const int red = value(x, 32, 0), blue = value(x, 32, 2);
            colors += red > 250 ? 'r' : blue > 250 ? 'b' : '.';
        }
        transition.deleteGpuResource(&graphic);
        return colors;
    };
    Engine2::Engine2Transition second(host);
    // Without a scene render() still reports success, but neither clip shows at the three points.
    EXPECT_EQ(look(second), "...");
    second.setVideoFxFile(writeSlotScene(temporaryFile("join.videofx"), {1, 2}), false);
    EXPECT_EQ(look(second), "rbb");

    // Each slot takes the next clip, whatever its time.
    Engine3::Engine3Transition third(host);
    third.setVideoFxFile(writeSlotScene(temporaryFile("third.videofx"), {4, 5, 6}), false);
    Engine3::EngineSlots slots;
    // Three slots meet two clips, and their ranges are empty. The last slot is expected to show
    // the second clip too.
    for (const int number : {4, 5, 6}) slots[number] = {.slotNum = number, .range = {0, 0}};
    third.setSlotInfo(slots);
    EXPECT_EQ(look(third), "rbb");
}

TEST_F(SceneTemplateTest, BringsLettersOneByOne) {
    SceneWriter scene(10);
    scene.addSquare();
    const auto letter = scene.addShader(
        "#version 300 es\n"
        "layout(location = 0) in vec3 position; layout(location = 4) in vec2 texCoord;"
        "uniform mat4 matrix, glyphMatrix, animationMatrix; out vec2 uv;"
        "void main() { uv = texCoord;"
        "  gl_Position = matrix * glyphMatrix * animationMatrix * vec4(position, 1); }",
        "#version 300 es\n"
        "precision mediump float; in vec2 uv; uniform sampler2D _MainTex; out vec4 color;"
        "void main() { color = vec4(texture(_MainTex, uv).r); }",
        {});
    // A zero matrix collapses all corners of a letter into one, so nothing is drawn. Only the last
    // of the ten steps is the identity, and the letter appears at once, not gradually.
    std::vector<Eigen::Matrix4f> appear(10, Eigen::Matrix4f::Zero());
    appear.back().setIdentity();
    const auto clip = scene.addClip(0.1F, appear);
    Eigen::Matrix4f small = Eigen::Vector4f(0.3F, 0.6F, 1, 1).asDiagonal();
    for (int i = 0; i < 40; ++i) {
        scene.addFrame(SceneFrame().changeShader(letter).drawText(
            {.shader = letter, .first = small, .duration = 4, .clips = {clip}}));
    }
    Engine2::Engine2SubtitleSticker title(host);
    title.setSticker(true);
    title.setVideoFxFile(scene.write(temporaryFile("title.videofx")), false);
    title.setIntVal("jsondur", 4'000'000);
    // Four letters are to be seen: neither the space nor the line break takes a turn of its own.
    title.setStringVal("text", "I I\nII");
    // Counts the steps from dark to bright along row 38, one for each upright stroke. The loop
    // starts at 1 because each pixel is compared with its left neighbour.
    const auto countLetters = [&](int64_t t) {
        target_ = gpu()->createRenderTarget({400, 100});
        gpu()->clearRenderTargetColor(target_.get(), {0, 0, 0, 1});
        VideoCommRenderEnv env{.states = &states_, .graphic = &graphic};
        VideoCustomRenderInfo info(true, t, 2'000'000, target_.get(), true);
        EXPECT_TRUE(title.render(env, info).rendered);
        read();
        int letters = 0;
        for (int x = 1; x < 400; ++x)
            letters += value(x, 38, 0) > 128 && value(x - 1, 38, 0) <= 128;
        return letters;
    };
    // Times are in milliseconds. Four seconds of scene pass in two, so each letter has 500 ms and
    // shows in the last tenth of them, from 450, 950, 1450 and 1950 on. So 400 shows none, 850 one
    // and 1990 all four.
    for (const auto& [t, letters] :
         {std::pair{0, 0}, {400, 0}, {550, 1}, {850, 1}, {1050, 2}, {1550, 3}, {1990, 4}})
        EXPECT_EQ(countLetters(t * 1000), letters) << t;

    // At a speed of its own: four seconds of the scene for as many letters, 0.1 s for each.
    title.setIntVal("jsonscndur", 4'000'000);
    // With 100 ms for each, the letters show from 90, 190, 290 and 390 ms on, so 250 ms has two of
    // them.
    title.setIntVal("jsonchardur", 100'000);
    EXPECT_EQ(countLetters(50'000), 0);
    EXPECT_EQ(countLetters(250'000), 2);
    EXPECT_EQ(countLetters(1'000'000), 4);
    title.deleteGpuResource(&graphic);
}
