/*
 * Draws small theme packages over a film of one colour and compares single pixels with values
 * worked out by hand. The fixture writes each package to a folder of its own, makes the film and
 * checks the picture of the last draw; a test passes the folder to setEffectDir, draws and then
 * looks. Most tests put a theme around the film, two move text with a sticker instead. The last
 * three tests draw nothing: they check how the XML is read, how curves are evaluated and how a
 * theme's time follows that of its effect.
 */
#include "kestrom/templates/Engine1SubtitleSticker.h"
#include "kestrom/templates/Engine1Transition.h"
#include "tests/support/Fixtures.h"
#include "tests/templates/TemplatePictures.h"

using namespace duzevuzuve;

namespace Engine1 {
namespace {

using Color = std::array<uint8_t, 4>;
constexpr Color kRed{255, 0, 0, 255}, kGreen{0, 255, 0, 255}, kBlue{0, 0, 255, 255},
    kWhite{255, 255, 255, 255}, kBlack{0, 0, 0, 255};

// One material of each kind, on squares of 0.4 that stand in two rows around the film.
constexpr char kAllKinds[] = R"(<?xml version="1.0"?>
<root version="0.2">
  <textures><texture file="half.png"/><texture file="sheet.png"/></textures>
  <meshes><mesh/></meshes>
  <materials>
    <material shader="texture" texture_id="-100" color="1,1,1,1"/>
    <material shader="texture" texture_id="1" mask_id="0" color="1,1,1,1"/>
    <material shader="Blend_Additive" texture_id="-1" color="0.5,0,0,1"/>
    <material shader="blend_multiply" texture_id="0"/>
    <material shader="color" color="0,0,1,0.5"/>
    <material shader="matte" texture_id="-100" mask_id="0" color="1,0,1,1"/>
  </materials>
  <scene duration="2" frame_rate="10" play_mode="2"><screens>
    <screen aspect="1.7778">
      <object material_id="0" mesh_id="0"><transform scale="1.8,1.8,1"/></object>
      <object material_id="1" mesh_id="0">
        <transform position="-0.6,0.6,0" scale="0.4,0.4,1"/>
        <animations><curve name="sprite_pos">0,1,2,3</curve></animations>
        <MCEObject SubU="2" SubV="2"/>
      </object>
      <object material_id="2" mesh_id="0"><transform position="0,0.6,0" scale="0.4,0.4,1"/></object>
      <object material_id="3" mesh_id="0"><transform position="0.6,0.6,0" scale="0.4,0.4,1"/></object>
      <object material_id="4" mesh_id="0"><transform position="-0.6,-0.6,0" scale="0.4,0.4,1"/></object>
      <object material_id="5" mesh_id="0"><transform position="0,-0.6,0" scale="0.4,0.4,1"/></object>
      <object material_id="2" mesh_id="0">
        <transform position="0,0,0" scale="0.2,0.2,1"/>
        <animations><curve name="position.x">-0.5; 0.5</curve></animations>
      </object>
    </screen>
    <screen aspect="0.5625">
      <object material_id="0" mesh_id="0"><transform scale="1,1,1"/></object>
    </screen>
  </screens></scene>
</root>)";

// The film, which fills the frame, or what else the first slot holds.
constexpr char kSlot[] = R"(<root>
  <meshes><mesh/></meshes>
  <materials><material shader="texture" texture_id="-100" color="1,1,1,1"/></materials>
  <scene duration="4"><screens><screen>
    <object material_id="0" mesh_id="0"><transform scale="2,2,1"/></object>
  </screen></screens></scene>
</root>)";

// Coordinates in the tests run from -1 to 1 like those in the XML. A mesh without vertices is a
// square of side 1 around its middle, so a scale of 2 fills the frame and a scale of 1.8 ends at
// 0.9 on each side.
class ThemeTest : public TemplatePictures {
protected:
    static std::string writeTheme(const std::string& xml) {
        // Each call gets a new folder name, so a test can hold several themes at once. With one
        // name for all, folder() would empty the theme written before.
        static int count = 0;
        const std::string dir = folder("theme" + std::to_string(++count));
        // White on the left, black on the right. As a mask or matte it lets only the left half of
        // an object through.
        writePicture(dir + "/half.png", 64, 64,
                     [](int x, int) { return x < 32 ? kWhite : kBlack; });
        // Four pictures of 32 x 32: red and green above, blue and white below. Numbered by rows
        // from the top left, picture 0 is red and picture 1 is green.
        writePicture(dir + "/sheet.png", 64, 64, [](int x, int y) {
            return y < 32 ? (x < 32 ? kRed : kGreen) : (x < 32 ? kBlue : kWhite);
        });
        // The stream is a temporary, closed at the end of this statement, so the file is complete
        // before an effect reads it.
        std::ofstream(dir + "/data.xml") << xml;
        return dir;
    }
    // Returns a render target filled with one colour; the tests pass its colorTexture as the film.
    // The caller has to keep the target for as long as it draws from that texture.
    std::shared_ptr<KGLRenderTarget> film(KGL::Extent2D size, Color color) {
        const auto upload = texture(size, [=](uint32_t, uint32_t) { return color; });
        auto frame = gpu()->createRenderTarget(size);
        graphic.drawUnchanged(upload.get(), frame.get());
        return frame;
    }
    // x and y from -1 to 1, y up.
    void expect(float x, float y, Color color, int tolerance = 2) {
        // For a width of 320, x = -0.95 gives column 8. An x of 1 or a y of -1 would give a column
        // or row just outside the picture, so callers stay short of them.
        const int column = int((x + 1) / 2 * float(shown_.width));
        const int row = int((1 - y) / 2 * float(shown_.height));
        // Compares red, green and blue only; alpha is left out.
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(value(column, row, i), color[size_t(i)], tolerance) << x << ", " << y;
    }
};

// The film's colour has three different channels, so that adding, multiplying and mixing each give
// a result of their own. Its size of 320 x 180 picks the screen with aspect 1.7778.
TEST_F(ThemeTest, PaintsEveryKindOfMaterial) {
    VideoEngine1Effect effect(host, "engine1", kEngineEffect);
    effect.setEffectDir(writeTheme(kAllKinds));
    const auto wide = film({320, 180}, {100, 200, 40, 255});

    draw(effect, wide->colorTexture.get());
    expect(-0.95f, 0, kBlack);  // around the film
    expect(0.3f, 0.2f, {100, 200, 40, 255});
    expect(-0.7f, 0.6f, kRed);  // the sheet's first picture, as far as its mask is white
    // The square runs from -0.8 to -0.4. Its mask turns black at -0.6, so the film shows through
    // here.
    expect(-0.45f, 0.6f, {100, 200, 40, 255});
    // The material adds half of full red: 100 + 128 = 228.
    expect(0, 0.6f, {228, 200, 40, 255});  // added
    expect(0.5f, 0.6f, {100, 200, 40, 255});
    expect(0.7f, 0.6f, kBlack);  // multiplied by white and by black
    // Blue at an alpha of 0.5 over the film: 100 / 2 = 50, 200 / 2 = 100 and (40 + 255) / 2 = 148,
    // rounded.
    expect(-0.6f, -0.6f, {50, 100, 148, 255});
    // The matte draws the film multiplied by its colour 1,0,1, which takes the green away and
    // leaves 100 and 40.
    expect(-0.1f, -0.6f, {100, 0, 40, 255});  // the film once more, as far as the matte is white
    expect(0.1f, -0.6f, {100, 200, 40, 255});
    // The small square whose position.x has a curve: at time 0 it stands at the first value, -0.5.
    expect(-0.5f, 0, {228, 200, 40, 255});

    // The theme takes as long as the effect, 2 s of its own: the second picture comes after 0.1 s.
    for (int64_t t : {99999, 150000}) {  // an export cuts its times off
        draw(effect, wide->colorTexture.get(), t);
        expect(-0.7f, 0.6f, kGreen);
    }
    draw(effect, wide->colorTexture.get(), 50000);
    // 0.05 s is frame 0.5. Unlike the sheet, the position moves evenly: half way from -0.5 to 0.5
    // is 0.
    expect(0, 0, {228, 200, 40, 255});  // half way

    // 90 / 160 = 0.5625 picks the second screen. There the film has a scale of 1, so it ends at
    // 0.5 on each side and 0.7 is black both ways.
    const auto high = film({90, 160}, kGreen);
    draw(effect, high->colorTexture.get());
    expect(0.3f, 0.3f, kGreen);
    expect(0.7f, 0.3f, kBlack);
    expect(0.3f, 0.7f, kBlack);
}

// A theme that fails in one piece is not drawn in part: the film then fills the whole frame. The
// corner is black with a good theme and green without one, so it tells the two apart.
TEST_F(ThemeTest, LeavesTheFilmAloneWhereItCannotBeDrawn) {
    VideoEngine1Effect effect(host, "engine1", kEngineEffect);
    const auto frame = film({96, 64}, kGreen);
    const std::string lostPicture = writeTheme(
        std::string(kAllKinds).replace(std::string(kAllKinds).find("half.png"), 8, "../half.png"));
    // The picture outside the folder does exist and can be read. The theme is therefore turned
    // down for where the path leads, not for a missing file.
    std::filesystem::copy(writeTheme(kAllKinds) + "/half.png", lostPicture + "/../half.png",
                          std::filesystem::copy_options::overwrite_existing);
    // The mesh list has only entry 0, while the second object asks for entry 1. The first object
    // could be drawn and would paint the middle red, so green there shows that it is left out too.
    const std::string lostMesh = writeTheme(
        R"(<root><meshes><mesh/></meshes><materials><material shader="color" color="1,0,0,1"/>
           </materials><scene duration="1"><screens><screen>
           <object material_id="0" mesh_id="0"/><object material_id="0" mesh_id="1"/>
           </screen></screens></scene></root>)");
    // Replaces a file of a good theme by a link to the same file in another theme's folder. The
    // content behind the link is sound, so only the link can be the reason to turn the theme down.
    // The name passed in begins with a slash.
    const auto withLinkOut = [](const std::string& file) {
        const std::string dir = writeTheme(kAllKinds);
        std::filesystem::remove(dir + file);
        std::filesystem::create_symlink(writeTheme(kAllKinds) + file, dir + file);
        return dir;
    };
    for (const std::string& dir :
         {std::string("/nowhere"), writeTheme("<root"), writeTheme("<other/>"), lostPicture,
          lostMesh, withLinkOut("/half.png"), withLinkOut("/data.xml"), std::string()}) {
        // A good theme goes first in each round. Without it, a film left alone could simply be the
        // state from the round before.
        effect.setEffectDir(writeTheme(kAllKinds));
        draw(effect, frame->colorTexture.get());
        expect(0.95f, 0.95f, kBlack);
        effect.setEffectDir(dir);
        draw(effect, frame->colorTexture.get());
        expect(0.95f, 0.95f, kGreen);
        expect(0, 0, kGreen);
    }
}

// The same path is set twice, first for an empty folder and then for a filled one. An effect that
// skipped a path it already has would go on showing the bare film.
TEST_F(ThemeTest, IsShownOnceItsFolderIsThere) {
    VideoEngine1Effect effect(host, "engine1", kEngineEffect);
    const auto frame = film({96, 64}, kGreen);
    const std::string late = folder("late");
    effect.setEffectDir(late);
    draw(effect, frame->colorTexture.get());
    expect(0.95f, 0.95f, kGreen);
    std::filesystem::copy(writeTheme(kAllKinds), late, std::filesystem::copy_options::recursive);
    effect.setEffectDir(late);
    draw(effect, frame->colorTexture.get());
    expect(0.95f, 0.95f, kBlack);
}

// Counts live GPU objects with and without a theme. Both films are made before the first count and
// live to the end, so they add the same to each sum.
TEST_F(ThemeTest, GivesItsGpuObjectsBack) {
    const auto wide = film({320, 180}, kGreen), high = film({90, 160}, kGreen);
    const auto count = [&] {
        // The target belongs to the test, not to the effect, so it is let go before counting.
        target_ = nullptr;
        size_t sum = 0;
        for (const auto type : {GraphicResourceType::texture, GraphicResourceType::vertexBuffer,
                                GraphicResourceType::renderTarget})
            sum += gpu()->getResources().aliveCount(type);
        return sum;
    };
    VideoEngine1Effect effect(host, "engine1", kEngineEffect);
    effect.setEffectDir(writeTheme(kAllKinds));
    draw(effect, wide->colorTexture.get());
    // Draws once without a theme before taking the base count, so that whatever stays behind after
    // a theme is already in it.
    effect.setEffectDir("");
    draw(effect, wide->colorTexture.get());
    const size_t without = count();  // with what all effects share

    effect.setEffectDir(writeTheme(kAllKinds));
    draw(effect, wide->colorTexture.get());
    const size_t with = count();
    EXPECT_GT(with, without);
    // Going back and forth between the two film sizes changes the screen each time. Objects made
    // anew for each change and kept would let the count grow.
    for (int i = 0; i < 3; ++i) {
        draw(effect, high->colorTexture.get());
        draw(effect, wide->colorTexture.get());
    }
    EXPECT_EQ(count(), with);
    // A second theme from another folder but with the same content: the count stays equal only if
    // the objects of the first one are released.
    effect.setEffectDir(writeTheme(kAllKinds));
    draw(effect, wide->colorTexture.get());
    EXPECT_EQ(count(), with);
    effect.setEffectDir("");
    draw(effect, wide->colorTexture.get());
    EXPECT_EQ(count(), without);
}

TEST_F(ThemeTest, ShowsTheUsersPicturesBehindTheFilm) {
    std::string second = kSlot;
    // Texture -100 is the film and -101 the next slot, which slotpic2 fills. The number occurs
    // once in kSlot, so one replacement is enough.
    second.replace(second.find("-100"), 4, "-101");
    VideoEngine1Effect effect(host, "engine1", kEngineEffect);
    effect.setEffectDir(writeTheme(second));
    const auto frame = film({96, 64}, kGreen);
    draw(effect, frame->colorTexture.get());
    expect(0, 0, kGreen);  // an empty slot
    effect.setStringVal("slotpic2", writeTheme(kSlot) + "/sheet.png");
    draw(effect, frame->colorTexture.get());
    expect(-0.5f, 0.5f, kRed);
    // The film is green as well, so this corner alone proves nothing; the red and the blue one
    // show that the picture is there.
    expect(0.5f, 0.5f, kGreen);
    expect(-0.5f, -0.5f, kBlue);
}

// Mirrors an L and looks for its foot. Plain, the foot is at the lower right; hmirror moves it to
// the left and vmirror to the top.
TEST_F(ThemeTest, MovesTexts) {
    Engine1SubtitleSticker text(host);
    text.setSticker(true);
    text.setEffectDir(writeTheme(kSlot));
    text.setVec4Val("tcolor", {1, 0, 0, 1});
    const auto frame = film({96, 64}, kGreen);
    // Counts red pixels in a rectangle given in coordinates from -1 to 1, y up. Right and bottom
    // are exclusive, so 1 and -1 are allowed here. The background is green and has no red, so only
    // the letter counts.
    const auto redIn = [&](float left, float bottom, float right, float top) {
        const auto column = [&](float x) { return int((x + 1) / 2 * float(shown_.width)); };
        const auto row = [&](float y) { return int((1 - y) / 2 * float(shown_.height)); };
        int count = 0;
        for (int x = column(left); x < column(right); ++x) {
            for (int y = row(top); y < row(bottom); ++y) count += value(x, y, 0) > 128;
        }
        return count;
    };
    // An L has its foot at the lower right.
    text.setStringVal("text", "L");
    for (const auto& [vmirror, hmirror] : {std::pair{0, 0}, {1, 0}, {0, 1}, {1, 1}}) {
        text.setIntVal("vmirror", vmirror);
        text.setIntVal("hmirror", hmirror);
        // A fresh picture for each round, so that the red of the last letter is not counted again.
        target_ = film({96, 64}, kGreen);
        draw(text, frame->colorTexture.get());
        // The lower left corner of the quarter that should hold the foot. For the plain L that is
        // (0, -1), reaching to (1, 0).
        const float x = hmirror ? -1 : 0, y = vmirror ? 0 : -1;
        EXPECT_GT(redIn(x, y, x + 1, y + 1), 10) << vmirror << hmirror;
        // The quarter above or below the foot on the same side has to be empty, because the stem
        // stands in the other half. This tells a mirrored L from one that merely moved.
        EXPECT_EQ(redIn(x, -1 - y, x + 1, -y), 0) << vmirror << hmirror;
    }
}

TEST_F(ThemeTest, DrawsTheExamplesTitleInItsShapeInEveryFilm) {
    Engine1SubtitleSticker title(host);
    title.setSticker(true);
    title.setIntVal("localfx", 0);
    title.setEffectDir(reference("../../examples/packages/postcard/title"));
    title.setStringVal("text", "HIH");
    title.setVec4Val("tcolor", {1, 1, 1, 1});
    title.setFloatVal("fixaspect", 5);
    for (const uint32_t width : {1680, 1440, 1280, 960, 720, 540, 404, 360}) {
        target_ = nullptr;
        draw(title, film({width, 720}, kBlack)->colorTexture.get(), 1000000);
        int left = shown_.width, right = 0, top = shown_.height, bottom = 0;
        for (int y = 0; y < shown_.height; ++y) {
            for (int x = 0; x < shown_.width; ++x) {
                // Looks at blue, which white has and yellow lacks, so the rule does not widen the
                // box.
                if (value(x, y, 2) < 128) continue;  // the rule below it is yellow
                // Right and bottom are one past the last pixel, so the differences below are the
                // full width and height.
                left = std::min(left, x), right = std::max(right, x + 1);
                top = std::min(top, y), bottom = std::max(bottom, y + 1);
            }
        }
        EXPECT_NEAR(double(right - left) / (bottom - top), 2.4, 0.15) << width;
    }
}

// Reads a theme with many faults that can be mended one by one, unlike those that make an effect
// give up the whole theme.
TEST(ThemeReader, MendsWhatCannotBeDrawn) {
    const std::string dir = temporaryFile("mended");
    std::filesystem::create_directories(dir);
    std::ofstream(dir + "/data.xml") << R"(<root>
      <textures><texture file="a.png"/><texture file="../../b.png"/></textures>
      <meshes>
        <mesh><vertices>0,0,0; 1,0,0; 0,1,0; 1,1,0</vertices><uv>0,0; 1,0; 0,1; 1,1 </uv>
              <triangles>0,1,2,3,2,1</triangles></mesh>
        <mesh><vertices>0,0,0; 1,0,0; 0,1,0; 1,1,0</vertices><uv>0,0; 1,0; 0,1; 1,1</uv>
              <triangles>0,1,4</triangles></mesh>
        <mesh><vertices>0,0,0; 1,0,0; 0,1,0</vertices><uv>0,0; 1,0; 0,1</uv></mesh>
      </meshes>
      <materials><material shader="strange"/><material shader="texture" offset="0.5"/></materials>
      <materials><material shader="color"/></materials>
      <subtitle start_time="1"/>
      <scene duration="2.5"><screens><screen>
        <object><MCEObject SubU="0" SubV="-3"/>
          <animations><curve name="strange">1</curve><curve name="SCALE.x">,nan,1e99</curve>
          </animations></object>
      </screen></screens></scene>
    </root>)";
    const auto theme = ThemeData::loadDataXmlFromDir(dir + "/");
    ASSERT_TRUE(theme);
    // The path that leads out of the folder becomes an empty entry instead of vanishing, so the
    // numbers of the other textures stay as they are.
    EXPECT_EQ(theme->textures, (std::vector<std::string>{dir + "/a.png", ""}));
    ASSERT_EQ(theme->meshes.size(), 3U);
    EXPECT_EQ(theme->meshes[0].indices, (std::vector<uint16_t>{0, 1, 2, 3, 2, 1}));
    // Mesh 1 names vertex 4 but has only 0 to 3, and mesh 2 has no triangles. Both become the
    // plain square, which begins at -0.5, where the vertices in the file begin at 0.
    for (int i : {1, 2}) EXPECT_EQ(theme->meshes[size_t(i)].vertices[0].x, -0.5f);
    ASSERT_EQ(theme->materials.size(), 1U);
    // Only the material with the offset is left. The one number given goes to x, and the others
    // are filled up with 0, 1, 1.
    EXPECT_EQ(theme->materials[0].place, Eigen::Vector4f(0.5f, 0, 1, 1));
    EXPECT_EQ(theme->textEnd, 2500000);
    // The subtitle has a start but no end, so the text gets the whole scene, from 0 to 2.5 s.
    EXPECT_EQ(theme->textStart, 0);
    const RenderObject& object = theme->screens.at(0).objects.at(0);
    // A grid of 0 by -3 pictures cannot be cut from a sheet; both counts become 1.
    EXPECT_TRUE((object.grid == 1).all());
    ASSERT_EQ(object.curves.size(), 1U);
    // The curve with an unknown name is dropped, while SCALE.x counts despite its capitals. An
    // empty value, nan and 1e99, which no float can hold, each become 0, so the curve keeps its
    // three frames.
    EXPECT_EQ(object.curves[0].values, (std::vector<float>{0, 0, 0}));
}

// With false the value runs evenly between frames, with true it stays until the next whole frame:
// at 0.5 that is 5 against 0. Past the end, and also before the start, the last value holds. The
// frame 1e30 fits no integer type. A curve without values gives 0.
TEST(ThemeData, FollowsItsCurves) {
    const Curve curve{kPosition, {0, 10, 20}};
    struct Case {
        double frame;
        float even, steps;
    };
    for (const Case& c : {Case{0.5, 5, 0},
                          {1, 10, 10},
                          {2, 20, 20},
                          {2.9, 20, 20},
                          {-0.1, 20, 20},
                          {1e30, 20, 20}}) {
        EXPECT_FLOAT_EQ(curve.evaluate(c.frame, false), c.even) << c.frame;
        EXPECT_FLOAT_EQ(curve.evaluate(c.frame, true), c.steps) << c.frame;
    }
    EXPECT_EQ(Curve{}.evaluate(0, true), 0);
}

TEST(ThemeData, FillsTheTimeOfItsEffect) {
    ThemeData theme;
    theme.duration = 4000000;
    // Without stretching the theme repeats: 9 s is 1 s into its third round of 4 s.
    EXPECT_EQ(theme.getTime(9000000, 20000000, false), 1000000);
    // Stretched over 8 s, the 4 s run at half speed, so 2 s becomes 1 s.
    EXPECT_EQ(theme.getTime(2000000, 8000000, true), 1000000);
    EXPECT_EQ(theme.getTime(40000, 50000, true), 40000);  // too short to be stretched
    theme.playMode = 2;
    // Play mode 2 stretches even where the caller passes false.
    EXPECT_EQ(theme.getTime(2000000, 8000000, false), 1000000);

    theme.duration = 5000000, theme.textStart = 1000000, theme.textEnd = 4000000;
    struct Case {
        int mode;
        int64_t t, expected;
    };
    // The theme's first and last second keep their pace, and the 3 s between them have to fill the
    // other 8 s of the effect. Mode 2 stretches them: 1 + (5 - 1) * 3 / 8 = 2.5 s, and 9.5 s is
    // half a second before either end, so 4.5 s. In mode 1 they run back and forth: 4 s in is 1 s
    // past the turn, so 1 + 3 - 1 = 3 s. Mode 0 waits at 4 s.
    for (const Case& c : {Case{2, 500000, 500000},
                          {2, 5000000, 2500000},
                          {2, 9500000, 4500000},
                          {1, 5000000, 3000000},
                          {0, 5000000, 4000000},
                          {7, 5000000, 5000000}}) {
        theme.textMode = c.mode;
        EXPECT_EQ(theme.getTextTime(c.t, 10000000, false), c.expected) << c.mode << ' ' << c.t;
    }
}

}  // namespace
}  // namespace Engine1
