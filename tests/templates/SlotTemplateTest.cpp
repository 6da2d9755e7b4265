/*
 * Writes whole template folders, loads them through setConfigPath() and checks both the drawn
 * pixels and what the template tells about itself. The shared scene lays four slots side by side,
 * so a slot can be judged by the pixel in its middle or by the bright pixels of its quarter. The
 * film is blue, the picture red, the solid colour green and the text white, so single channels
 * tell them apart. The last test draws nothing and looks at what TemplateFile::load() makes of odd
 * values.
 */
#include "kestrom/templates/slots/Engine3Subtitle.h"
#include "tests/support/SlotTemplate.h"
#include "tests/templates/TemplatePictures.h"
#include "tests/vfx/Scenes.h"

using namespace duzevuzuve;

namespace Engine3 {
namespace {

using Color = std::array<int, 3>;

class SlotTemplateTest : public TemplatePictures {
protected:
    // Two seconds with the film, a picture that has its alpha beside it, a colour and a text.
    static std::string writeTemplate(const std::string& name) {
        const std::string dir = folder(name);
        writeSlotScene(dir + "/1.videofx", {1, 2, 3, 80000});
        // The left half holds the alpha as a grey of 128 and the right half the colour, which is
        // the layout that the config calls lramp4. Together they are a half transparent red of 32
        // x 32.
        writePicture(dir + "/half.png", 64, 32, [](int x, int) {
            return x >= 32 ? std::array<uint8_t, 4>{255, 0, 0, 255}
                           : std::array<uint8_t, 4>{128, 128, 128, 255};
        });
        writeSlotText(dir + "/text.json", "HHH");
        // Not real sound: the tests look only at what the host is told about the music.
        writeFile(dir + "/song.m4a", "sound");
        // Only uniforms marked userParams are offered to the user. So dark is number 0 and
        // playbackSpeed number 1, and the one between them is left out.
        writeFile(dir + "/params.json", R"({"effects": [
            {"uniforms": [{"name": "dark", "userParams": true, "nameTW": "暗"},
                          {"name": "other", "index": 1}]},
            {"uniforms": [{"name": "playbackSpeed", "userParams": true, "index": 0}]}]})");
        // Times are in milliseconds. A slot without a startTime begins at 0. The slots overlap on
        // purpose: at 1.2 s the film, the picture and the colour show while the text is over.
        return writeFile(dir + "/config.json", R"({
            "compositeWidth": 300, "compositeHeight": 200, "duration": 2000, "path": "1.videofx",
            "effectData": "params.json",
            "music": {"path": "/song.m4a", "trimStartTime": 500, "playMode": 1},
            "slotList": [
                {"slotNum": 1, "endTime": 2000},
                {"slotNum": 2, "type": "builtin", "mediaSource": "half.png",
                 "layoutmode": "lramp4", "startTime": 500, "endTime": 1500},
                {"slotNum": 3, "type": "Solid", "startTime": 1000, "endTime": 2000},
                {"slotNum": 80000, "type": "text", "mediaSource": "text.json", "endTime": 1000}]})");
    }
    // What the middle of each slot shows; of a text, how much is white.
    Color slot(int i) const {
        // The middle of quarter i: with a width of 400 these are the columns 50, 150, 250 and 350.
        const int x = (2 * i + 1) * shown_.width / 8, y = shown_.height / 2;
        return {value(x, y, 0), value(x, y, 1), value(x, y, 2)};
    }
    // Counts the pixels in the last quarter whose green passes 128. The blue film has no green, so
    // white text counts and text in pure red doesn't.
    int countInk() const {
        int ink = 0;
        for (int y = 0; y < shown_.height; ++y) {
            for (int x = shown_.width * 3 / 4; x < shown_.width; ++x) ink += value(x, y, 1) > 128;
        }
        return ink;
    }
    void SetUp() override {
        TemplatePictures::SetUp();
        film = texture({400, 100}, [](uint32_t, uint32_t) {
            return std::array<uint8_t, 4>{0, 0, 255, 255};
        });
    }
    std::shared_ptr<KGLTexture> film;
};

constexpr Color kBlack{0, 0, 0}, kBlue{0, 0, 255}, kRed{255, 0, 0}, kGreen{0, 255, 0};

}  // namespace

TEST_F(SlotTemplateTest, FillsItsSlotsWhileTheyAreDue) {
    VideoEngine3Effect effect(host, "engine3", kEngineEffect);
    effect.setConfigPath(writeTemplate("template"));
    effect.setSolidSlotColor(3, {0, 1, 0, 1});
    effect.setSolidSlotColor(2, {1, 1, 1, 1});  // isn't a colour
    // The music is with the host as soon as the template is set, before anything is drawn.
    ASSERT_EQ(host->music.size(), 1U);

    // Several moments lie one microsecond apart on either side of a change, as a slot's start
    // belongs to it and its end doesn't: the picture is missing at 499'999, there at 500'000 and
    // gone at 1'500'000. The last moment goes back in time, and the text has to return.
    const struct {
        int64_t t;
        Color picture, color;
        bool text;
    } moments[] = {{0, kBlack, kBlack, true},          {499'999, kBlack, kBlack, true},
                   {500'000, kRed, kBlack, true},      {999'999, kRed, kBlack, true},
                   {1'000'000, kRed, kGreen, false},   {1'499'999, kRed, kGreen, false},
                   {1'500'000, kBlack, kGreen, false}, {250'000, kBlack, kBlack, true}};
    for (const auto& [t, picture, color, text] : moments) {
        draw(effect, film.get(), t);
        EXPECT_EQ(slot(0), kBlue) << t;
        // Red is expected in full although the alpha is 128, so the colour arrives without being
        // multiplied by it. The check for no green below would notice the grey half of the
        // picture, or the white set for slot 2.
        EXPECT_NEAR(slot(1)[0], picture[0], 2) << t;
        EXPECT_EQ(slot(1)[1], 0) << t;
        EXPECT_EQ(slot(2), color) << t;
        EXPECT_EQ(countInk() > 200, text) << t << ": " << countInk();
    }

    // Parameter 0 is dark; one half takes the film's blue from 255 to 128.
    effect.setUserEffectAdjust(0, 0.5F);
    draw(effect, film.get(), 0);
    EXPECT_NEAR(slot(0)[2], 128, 2);
    effect.setUserEffectAdjust(1, 0.5F);  // twice as fast
    // At double speed 0.6 s shows 1.2 s of the template, where slot 3 is due. Its green is only
    // 128 because dark still applies.
    draw(effect, film.get(), 600'000);
    EXPECT_NEAR(slot(2)[1], 128, 2);
    effect.resetUserParams();
    draw(effect, film.get(), 600'000);
    EXPECT_EQ(slot(0), kBlue);
    // At normal speed 0.6 s lies before slot 3's start at 1 s.
    EXPECT_EQ(slot(2), kBlack);

    // Whatever lies on the GPU can go.
    effect.deleteGpuResource(&graphic);
    // No setConfigPath() comes between, so this draw has to make the picture and the text again
    // from what the effect still knows.
    draw(effect, film.get(), 600'000);
    EXPECT_EQ(slot(1), kRed);
    EXPECT_GT(countInk(), 200);
    effect.deleteGpuResource(&graphic);
}

// Designers' programs expect straight alpha. This one mixes slot 2 into the film, as a glow would
// be; the scene has a transparent texture of its own in that place.
TEST_F(SlotTemplateTest, LaysMaterialsOverTheFilm) {
    const std::string dir = folder("glow");
    SceneWriter scene(25);
    const auto square = scene.addSquare();
    // Built from a count because a literal of zero bytes would end at the first of them.
    const auto transparent = scene.addTexture(1, 1, 2, std::string(4, '\0'));
    const auto mix = scene.addShader(kSquareVertex,
                                     "#version 300 es\n"
                                     "precision highp float; in vec2 uv; out vec4 color;"
                                     "uniform sampler2D film, glow;"
                                     "void main() {"
                                     "  vec4 over = texture(glow, uv);"
                                     "  color = mix(texture(film, uv), vec4(over.rgb, 1), over.a);"
                                     "}",
                                     {{"glow", SceneWriter::Texture2D}});
    // The transparent texture is bound to glow first, and slot 2 takes its place when it has a
    // material to show.
    scene.addFrame(SceneFrame()
                       .changeShader(mix, transparent)
                       .imageSlot(1, "film")
                       .imageSlot(2, "glow")
                       .drawMesh(square));
    scene.write(dir + "/1.videofx");

    // Half transparent red, in each way that a package can have it.
    using Rgba = std::array<uint8_t, 4>;
    // The last of these is red already multiplied by its alpha: 255 * 128 / 255 = 128.
    const Rgba alpha{128, 128, 128, 255}, red{255, 0, 0, 255}, multiplied{128, 0, 0, 255};
    writePicture(dir + "/rgba.png", 32, 32, [](int, int) { return Rgba{255, 0, 0, 128}; });
    writePicture(dir + "/lr.png", 32, 32, [&](int x, int) { return x < 16 ? alpha : red; });
    writePicture(dir + "/tb.png", 32, 32, [&](int, int y) { return y < 16 ? multiplied : alpha; });
    // Mixing with an alpha of 128 gives red 128 and leaves 127 of the blue. If the red came
    // multiplied, the alpha would count twice and leave about 64.
    constexpr Color kPurple{128, 0, 127};
    // Each string is pasted in behind "mediaSource", so it starts with a quoted name and can add
    // further keys. The alpha is on the left in lramp4 and below in tbamp4. With a missing file
    // the scene's own transparent texture stays, and the film shows unchanged.
    const std::pair<std::string, Color> materials[] = {
        {R"("rgba.png")", kPurple},
        {R"("lr.png", "layoutmode": "lramp4")", kPurple},
        {R"("tb.png", "layoutmode": "tbamp4", "premultied": true)", kPurple},
        {R"("missing.mp4")", kBlue},
    };
    for (const auto& [material, expected] : materials) {
        VideoEngine3Effect effect(host, "engine3", kEngineEffect);
        effect.setConfigPath(writeFile(dir + "/config.json", R"({
            "duration": 2000, "path": "1.videofx", "slotList": [{"slotNum": 1, "endTime": 2000},
            {"slotNum": 2, "endTime": 2000, "type": "builtin", "mediaSource": )" +
                                                                 material + "}]}"));
        draw(effect, film.get(), 0);
        // This scene has no quarters; slot(1) is just a point at which to look.
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(slot(1)[i], expected[i], 2) << material;
        effect.deleteGpuResource(&graphic);
    }
}

TEST_F(SlotTemplateTest, LeavesNothingOfTheTemplateBefore) {
    Engine3Subtitle title(host);
    title.setConfigPath(writeTemplate("template"));
    title.setInOutPoint(3'000'000, 5'000'000, true);
    // Has to stop the test on failure, as the lines below follow begin(), which an empty container
    // doesn't allow.
    ASSERT_EQ(host->music.size(), 1U);
    // The template's 500 ms become 500'000 microseconds, with no end. The range is the title's own
    // in and out point.
    EXPECT_EQ((*host->music.begin())->trim, AVTimeRange(500'000, kUnboundedEnd));
    EXPECT_FALSE((*host->music.begin())->loop);
    EXPECT_EQ((*host->music.begin())->range, AVTimeRange(3'000'000, 5'000'000));
    // Switching the title off mutes its music; the entry stays with the host.
    for (const bool on : {false, true}) {
        title.setEnable(on);
        EXPECT_EQ((*host->music.begin())->muted, !on);
    }
    EXPECT_EQ(title.getUserParamsCount(), 2);
    // This language picks nameTW. A language that has no name here, or none at all, gets the plain
    // name, and a number past the end gives an empty title.
    EXPECT_EQ(title.getParamsTitle(0, "zh-Hant"), "暗");
    EXPECT_EQ(title.getParamsTitle(0, ""), "dark");
    EXPECT_EQ(title.getParamsTitle(1, "de"), "playbackSpeed");
    EXPECT_EQ(title.getParamsTitle(2, "de"), "");
    EXPECT_EQ(title.getDefaultConfigString(0, "def_text"), "HHH");
    EXPECT_TRUE(title.hasUserSlots());

    // One that isn't a template changes nothing.
    title.setConfigPath(writeFile(temporaryFile("list.json"), "[1]"));
    title.setConfigPath(temporaryFile("nowhere.json"));
    EXPECT_EQ(title.getUserParamsCount(), 2);
    EXPECT_EQ(host->music.size(), 1U);

    const std::string plain = folder("plain");
    // Almost empty, but a template all the same, so it replaces the one before: the music leaves
    // the host, and the parameters and the text are gone. A solid slot alone isn't one for the
    // user.
    title.setConfigPath(writeFile(plain + "/config.json", R"({"slotList": [{"type": "solid"}]})"));
    EXPECT_TRUE(host->music.empty());
    EXPECT_EQ(title.getUserParamsCount(), 0);
    EXPECT_EQ(title.getParamsTitle(0, ""), "");
    EXPECT_EQ(title.getDefaultConfigString(0, "def_text"), "");
    EXPECT_FALSE(title.hasUserSlots());
}

TEST_F(SlotTemplateTest, TellsWhereItsTextsAre) {
    Engine3Subtitle title(host);
    title.setConfigPath(writeTemplate("template"));
    // Only the text counts among the four slots, and it is asked for by its place among the texts,
    // 0, not by its slotNum of 80000. An index past the end gives zeros.
    EXPECT_EQ(title.getSlotCount(), 1);
    EXPECT_EQ(title.getSlotBounds(0), Eigen::Vector4f(0.25F, 0.25F, 0.75F, 0.75F));
    EXPECT_EQ(title.getSlotBounds(1), Eigen::Vector4f(0, 0, 0, 0));
    const std::pair<const char*, int> numbers[] = {{"def_bold", 1},       {"def_lean", 0},
                                                   {"def_textsize", 120}, {"def_stroke_width", 4},
                                                   {"def_alignment", 2},  {"def_orientation", 0},
                                                   {"other", -1}};
    // An unknown key and an index without a text both give -1.
    for (const auto& [key, expected] : numbers) {
        EXPECT_EQ(title.getDefaultConfigInt(0, key), expected) << key;
        EXPECT_EQ(title.getDefaultConfigInt(5, key), -1) << key;
    }
    EXPECT_EQ(title.getDefaultConfigVec4(0, "def_stroke_color"), Eigen::Vector4f(1, 0, 0, 1));

    // On a square canvas the template's 3:2 leave a sixth above and below.
    const auto corners = title.mapInputFrameToScreen(0, 0, 0.5F, {0.5F, 0.5F}, false);
    EXPECT_TRUE(corners[0].isApprox(Eigen::Vector2f(0.375F, 0.5F - 1 / 12.F), 1e-4F)) << corners[0];
    EXPECT_TRUE(corners[3].isApprox(Eigen::Vector2f(0.625F, 0.5F + 1 / 12.F), 1e-4F)) << corners[3];
    // A quarter turn takes an offset (x, y) to (-y, x). The first corner's (-0.125, -1/12) becomes
    // (1/12, -0.125), added to the new centre (0.7, 0.5).
    const auto turned = title.mapInputFrameToScreen(0, 90, 0.5F, {0.7F, 0.5F}, false);
    EXPECT_TRUE(turned[0].isApprox(Eigen::Vector2f(0.7F + 1 / 12.F, 0.375F), 1e-4F)) << turned[0];
}

TEST_F(SlotTemplateTest, ShowsTheUsersWords) {
    Engine3Subtitle title(host);
    title.setConfigPath(writeTemplate("template"));
    // Draws at 0.1 s, while the text is due, so each call shows what the setters before it have
    // changed.
    const auto ink = [&] {
        draw(title, film.get(), 100'000);
        return countInk();
    };
    const int whole = ink();
    EXPECT_GT(whole, 200);
    title.setStringVal("text", "H");
    const int one = ink();
    // The letters are all alike, so the ink goes with their number: one of three gives a third,
    // within a tenth of the whole.
    EXPECT_NEAR(one, whole / 3, whole / 10);
    title.setVec4Val("tcolor", {1, 0, 0, 1});
    EXPECT_EQ(ink(), 0);
    title.setFloatVal("shadowraduis", 10);
    title.setVec2Val("shadowoffset", {10, 10});
    title.setVec4Val("shadowcolor", {1, 1, 1, 1});
    // The letters are still red and count for nothing; what is found is the white shadow that
    // shows beside them.
    EXPECT_GT(ink(), 10);
    title.setTemplateTextParam(0, {.text = "HH"});
    // Two thirds is what two white letters give. Had the red from before stayed, the letters
    // themselves would add nothing.
    EXPECT_NEAR(ink(), whole * 2 / 3, whole / 10);
    title.deleteGpuResource(&graphic);
}

TEST_F(SlotTemplateTest, ShowsTheUsersSizesAndGradients) {
    Engine3Subtitle title(host);
    const std::string config = writeTemplate("roomy");
    // The text file has to be replaced before setConfigPath() loads the template. The added keys
    // begin with a comma because they continue an object.
    writeSlotText(std::filesystem::path(config).replace_filename("text.json"), "HH",
                  R"(, "frame_width": 400, "frame_height": 200)");
    title.setConfigPath(config);
    struct Ink {
        int size = 0, left = INT_MAX, right = 0;
        double middle = 0;
    };
    // Measures the text in one channel, red or green. Blue would be of no use, as the film behind
    // the text is full of it.
    const auto look = [&](int channel) {
        draw(title, film.get(), 100'000);
        Ink ink;
        for (int y = 0; y < shown_.height; ++y) {
            for (int x = shown_.width * 3 / 4; x < shown_.width; ++x) {
                if (value(x, y, channel) < 100) continue;
                ++ink.size, ink.left = std::min(ink.left, x), ink.right = std::max(ink.right, x);
                // A running mean of the columns, for which size has to be raised first: columns
                // 310 and 312 give 310 and then 310 + 2 / 2 = 311.
                ink.middle += (x - ink.middle) / ink.size;
            }
        }
        return ink;
    };
    title.setFloatVal("fontsize", 120);
    const Ink large = look(1);
    title.setFloatVal("fontsize", 0);  // the template's, which is that
    EXPECT_EQ(look(1).size, large.size);
    title.setFloatVal("fontsize", 70);
    const Ink small = look(1);
    // Ink grows with the square of the size: 70 / 120 squared is about 0.34, well below a half.
    EXPECT_LT(small.size, large.size / 2);
    title.setFloatVal("kern", 30);
    const Ink wide = look(1);
    // Spacing moves the letters apart without changing them, so the width grows while the amount
    // of ink stays about the same.
    EXPECT_GT(wide.right - wide.left, small.right - small.left + 1);
    EXPECT_NEAR(wide.size, small.size, small.size / 4);

    // Green on the left, red on the right.
    title.setFloatVal("fontsize", 120);
    title.setGradientColor(false, {{{0, 1, 0, 1}, {0, 0, 1, 1}, {1, 0, 0, 1}}, {}});
    // Green ink has to lie on average more than 10 columns to the left of the red.
    EXPECT_LT(look(1).middle, look(0).middle - 10);
    // Without a gradient the text is white again, and red and green have the same middle.
    title.setGradientColor(false, {});
    EXPECT_NEAR(look(1).middle, look(0).middle, 1);
    title.deleteGpuResource(&graphic);
}

TEST_F(SlotTemplateTest, ReadsOnlyWhatFitsAndWhatItsFolderHolds) {
    const std::string dir = folder("odd");
    // This file exists one level above the template's folder, so an empty result below can't come
    // from its being missing.
    writeFile(dir + "/../secret.json", R"({"attrs": [{"text": "secret"}]})");
    writeFile(dir + "/flat.json", R"({"composite_width": 0, "frame_width": 10})");
    // Values of a wrong type or size don't stop the loading. A height of 0 becomes 1, the huge
    // duration 0 and the huge scale 1, while 1280.0 is accepted as a whole number. Both paths that
    // climb out with ".." come back empty; in "x/../../secret.json" the first step up only cancels
    // the x.
    const auto file = TemplateFile::load(writeFile(dir + "/config.json", R"({
        "compositeWidth": 1280.0, "compositeHeight": 0, "duration": 1e300, "path": "../a.videofx",
        "frameScale": 1e99, "music": ["/x"], "effectData": 5,
        "slotList": [7, {"slotNum": 1, "type": "text", "mediaSource": "x/../../secret.json",
                         "loop": 1, "startTime": 10},
                     {"slotNum": 2, "type": "text", "mediaSource": "flat.json"},
                     {"slotNum": 2, "type": "TEXT", "mediaSource": "/flat.json", "endTime": 1.5}]
    })"));
    ASSERT_TRUE(file);
    EXPECT_EQ(file->compositeWidth, 1280);
    EXPECT_EQ(file->compositeHeight, 1);
    EXPECT_EQ(file->duration, 0);
    EXPECT_EQ(file->scenePath, "");
    EXPECT_EQ(file->frameScale, 1);
    EXPECT_EQ(file->slots.size(), 3U);
    EXPECT_EQ(file->slots.at(1).material, "");
    // The number 1 isn't taken for true.
    EXPECT_FALSE(file->slots.at(1).config.loop);
    // A start at 10 without an end leaves no time at all.
    EXPECT_TRUE(file->slots.at(1).range.empty());
    // A leading slash still means the template's folder, so both spellings of this file lead to
    // the same path.
    EXPECT_EQ(file->slots.at(2).material, dir + "/flat.json");
    // The text of slot 1 lies outside the folder and isn't read, which leaves the one of slot 2.
    ASSERT_EQ(file->texts.size(), 1U);
    // With a composite width of 0 the frame can't be given as a part of the whole, so it is all
    // zeros.
    EXPECT_EQ(file->texts.at(2).frame, Eigen::Vector4f(0, 0, 0, 0));
}

}  // namespace Engine3
