/*
 * Writes small scenes to a file, loads them through the filter cache and compares the draws that
 * RecordingGraphic noted, line by line. A test builds frames with SceneWriter, gets a filter from
 * load(), and calls drawsAt() or one of the host's other entry points with a time in microseconds.
 * Taking the draws empties the recorder, so each comparison covers the calls since the last one.
 * In scenes made with a rate of 1, consecutive frames lie a second apart.
 */
#include <gtest/gtest.h>

#include "kestrom/vfx/VlmFilter.h"
#include "kestrom/vfx/VlmFilterCacheImplement.h"
#include "tests/support/SceneWriter.h"
#include "tests/support/TemporaryFile.h"
#include "tests/vfx/RecordingGraphic.h"

using namespace Vlm;
using Draws = std::vector<std::string>;

namespace {

const Eigen::Vector4f kRed(1, 0, 0, 1), kBlue(0, 0, 1, 1), kNothing(0, 0, 0, 0);

class SceneDraws : public testing::Test {
protected:
    std::shared_ptr<VlmFilter> load(const SceneWriter& scene) {
        auto filter =
            VlmFilterCacheImplement().createFilter(scene.write(temporaryFile("draws.scene")));
        filter->setGraphicApi(&graphic);
        return filter;
    }
    Draws drawsAt(VlmFilter& filter, int64_t t) {
        // Puts the host's texture 33 into slot 3 and draws to target 9, hence the "9:" at the
        // start of lines that belong to no canvas.
        filter.drawEEEngine(t, {{3, 33}}, 9);
        return graphic.takeDraws();
    }

    RecordingGraphic graphic;
};

// A text of squares with an advance of 10, 20, 30 ...
class Text : public VlmSubtitle {
public:
    explicit Text(int length) : characters(length) {
        for (int i = 0; i < length; ++i) {
            Character& c = characters[i];
            // Handles start at 50, so each character's texture can be told from the others and
            // from the colour texture 40.
            c.handle = 50 + i;
            c.x = 2, c.width = 4, c.height = 6, c.advance = 10 * (i + 1);
        }
    }
    uint32_t getColorTexHandle() const override { return 40; }
    float getTextSize() const override { return -1; }
    int getTextLength() const override { return int(characters.size()); }
    const VlmFontCharacter* getFontCharacter(int i) const override {
        // Handle 0 stands for a character that is not available; a test sets it to get a null
        // here.
        return characters[i].handle ? &characters[i] : nullptr;
    }

    struct Character : VlmFontCharacter {
        uint32_t getTexHandle() const override { return handle; }
        uint32_t handle;
    };
    std::vector<Character> characters;
};

}  // namespace

TEST_F(SceneDraws, GoWhereTheCommandsSay) {
    SceneWriter scene(25);
    const auto square = scene.addSquare();
    const auto picture = scene.addTexture(2, 1, 2, "12345678");
    const auto tint = scene.addShader("tint", "", {{"color", SceneWriter::Color}});
    const auto copy = scene.addShader(
        "copy", "", {{"ratio", SceneWriter::Float}, {"picture", SceneWriter::Texture2D}});
    // Canvas 2 is begun inside canvas 1, so its end must lead back to canvas 1 without clearing it
    // again. Slot 4 gets nothing from the host and does not show up; the unknown command and the
    // unknown mesh 1234 are passed over, and the last square is drawn all the same.
    scene.addFrame(SceneFrame()
                       .beginCanvas(1, 64, 32, kBlue)
                       .changeShader(tint, kRed)
                       .drawMesh(square)
                       .beginCanvas(2, 16, 16, kNothing)
                       .changeShader(copy, 0.5f, picture)
                       .drawMesh(square)
                       .endCanvas()
                       .canvasSlot(2, "picture")
                       .drawMesh(square)
                       .endCanvas()
                       .canvasSlot(1, "picture")
                       .imageSlot(3, "second")
                       .imageSlot(4, "third")
                       .drawMesh(square)
                       .command(99, SceneBytes().put("of a later version"))
                       .drawMesh(1234)
                       .drawMesh(square));
    const auto filter = load(scene);
    const Draws expected = {
        "64x32 cleared 0 0 1 1: tint color=1 0 0 1",
        "16x16 cleared 0 0 0 0: copy picture=<8 bytes> ratio=0.5",
        "64x32: copy picture=<16x16> ratio=0.5",
        "9: copy picture=<64x32> ratio=0.5 second=<33>",
        "9: copy picture=<64x32> ratio=0.5 second=<33>",
    };
    EXPECT_EQ(drawsAt(*filter, 0), expected);
    const int made = graphic.made;
    EXPECT_EQ(drawsAt(*filter, 1'000'000).size(), 5U);
    // Meshes, textures, programs and canvases are all found again in the second frame.
    EXPECT_EQ(graphic.made, made) << "in a steady frame";

    filter->deleteGpuResource();
    // The programs made after this have new handles and so no values in the recorder. The lines
    // match again just if the filter also writes every value anew.
    graphic.deleteAll();
    EXPECT_EQ(drawsAt(*filter, 0), expected);
}

TEST_F(SceneDraws, PutParticlesWhereTheFrameSays) {
    SceneWriter scene(1);
    const auto dot = scene.addShader("dot", "", {});
    // Stretches x by 3 and nothing else, to show in which order the two matrices are multiplied.
    const Eigen::Matrix4f system = Eigen::Vector4f(3, 1, 1, 1).asDiagonal();
    // Place, angle, size and colour. The size acts on x and y and leaves z at 1.
    const std::vector<SceneFrame::Particle> particles = {{{1, 0, 0}, 0, 2, kRed},
                                                         {{5, 6, 7}, float(M_PI / 2), 1, kBlue}};
    scene.addFrame(SceneFrame()
                       .drawParticles(particles)  // nothing to draw with yet
                       .changeShader(dot)
                       .drawParticles(particles)
                       .drawParticles({particles[0]}, &system));
    // In the order in which OpenGL takes a matrix: column by column.
    const std::string name = " hlslcc_mtx4x4unity_ObjectToWorld=";
    // One draw for each particle. The quarter turn gives -4.371e-08 and not 0 because the float
    // nearest to pi / 2 is slightly larger. In the last line the system's matrix is applied before
    // the particle's: 2 * 3 = 6 in x, while the place stays 1; the other way round it would be 3.
    EXPECT_EQ(drawsAt(*load(scene), 0),
              (Draws{"9: dot _Color=1 0 0 1" + name + "2 0 0 1 0 2 0 0 0 0 1 0 0 0 0 1",
                     "9: dot _Color=0 0 1 1" + name +
                         "-4.371e-08 1 0 5 -1 -4.371e-08 0 6 0 0 1 7 0 0 0 1",
                     "9: dot _Color=1 0 0 1" + name + "6 0 0 1 0 2 0 0 0 0 1 0 0 0 0 1"}));
}

// The host's matrix moves what lands in the frame, not what lands in a canvas.
TEST_F(SceneDraws, FollowTheHostsMatrixAndNumbers) {
    SceneWriter scene(1);
    const auto square = scene.addSquare();
    const std::string name = "hlslcc_mtx4x4unity_ObjectToWorld";
    const auto show = scene.addShader("show", "", {{name.c_str(), SceneWriter::Matrix4x4}});
    const Eigen::Matrix4f identity = Eigen::Matrix4f::Identity();
    scene.addFrame(SceneFrame()
                       .changeShader(show, identity)
                       .beginCanvas(1, 8, 8, kNothing)
                       .drawMesh(square)
                       .endCanvas()
                       .drawMesh(square));
    const auto filter = load(scene);
    Eigen::Matrix4f moved = identity;
    // Shows up as the fourth number of the matrix, in the draw to target 9 alone.
    moved(0, 3) = 5;
    filter->setClientMatrix(moved);
    // There is room for 16 numbers, 0 to 15. The keys -1 and 16 lie just outside and must leave no
    // trace; those not given are 0.
    filter->setUserParams({{-1, 9.f}, {0, 1.f}, {15, 2.f}, {16, 9.f}});
    // The recorder leaves these numbers out otherwise, which keeps the lines of the other tests
    // short.
    graphic.writesUserParams = true;
    const std::string numbers = " userParamsAdjust=1 0 0 0 0 0 0 0 0 0 0 0 0 0 0 2";
    EXPECT_EQ(
        drawsAt(*filter, 0),
        (Draws{"8x8 cleared 0 0 0 0: show " + name + "=1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1" + numbers,
               "9: show " + name + "=1 0 0 5 0 1 0 0 0 0 1 0 0 0 0 1" + numbers}));
}

// Characters are laid out around the middle of one line.
TEST_F(SceneDraws, SpreadATextOverItsLine) {
    SceneWriter scene(1);
    const auto letter = scene.addShader("letter", "", {});
    SceneFrame::Text line{.size = 2, .shader = letter, .start = 2};
    // Four equal frames, so that at 1 s and 2 s there is a frame to draw and just the text's start
    // time decides.
    for (int i = 0; i < 4; ++i) scene.addFrame(SceneFrame().drawText(line));
    const auto filter = load(scene);

    Text text(3);
    const auto drawAt = [&](int seconds) {
        filter->drawSceneSubtitle(seconds * 1'000'000, &text, 9, 0);
        return graphic.takeDraws();
    };
    EXPECT_EQ(drawAt(1), Draws()) << "before its time";
    const Draws drawn = drawAt(2);
    ASSERT_EQ(drawn.size(), 3U);
    const std::string identity = "1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1";
    // The line is 2 * 60 wide, and 2 for the room before the first character.
    const std::pair<const char*, const char*> places[] = {
        {"-51", "<50>"}, {"-21", "<51>"}, {"29", "<52>"}};
    // The line is 122 wide and starts at -61. Each character sits in the middle of its doubled
    // advance: -61 + 10 = -51, -61 + 20 + 20 = -21, -61 + 60 + 30 = 29. The glyph itself stays 4 x
    // 6.
    for (int i = 0; i < 3; ++i) {
        const auto [x, picture] = places[i];
        EXPECT_EQ(drawn[i],
                  std::string("9: letter _MainTex=") + picture + " animationMatrix=" + identity +
                      " glyphMatrix=4 0 0 0 0 6 0 0 0 0 1 0 " + x + " 6 0 1 matrix=" + identity);
    }
    // One missing character holds back the whole text, not just its own square.
    text.characters[1].handle = 0;
    EXPECT_EQ(drawAt(2), Draws()) << "without one of its characters";
    EXPECT_EQ(drawsAt(*filter, 2'000'000), Draws()) << "without a text";
}

// The clip moves x from 0 to 4, in five steps.
TEST_F(SceneDraws, MoveCharactersInTurn) {
    SceneWriter scene(1);
    const auto letter = scene.addShader("letter", "", {});
    std::vector<Eigen::Matrix4f> steps(5, Eigen::Matrix4f::Identity());
    // Step i moves x by i, so the place read back tells how far along the clip a character is.
    for (int i = 0; i < 5; ++i) steps[i](0, 3) = i;
    const auto clip = scene.addClip(1, steps);
    // Frame 0 holds the text with order 1 and frame 1 the one with order 2; each start equals the
    // second at which its frame is shown.
    for (const int order : {1, 2}) {
        scene.addFrame(SceneFrame().drawText({.shader = letter,
                                              .start = float(order == 1 ? 0 : 1),
                                              .duration = 0.8f,
                                              .overlap = 0.5f,
                                              .order = order,
                                              .clips = {clip}}));
    }
    const auto filter = load(scene);
    Text text(3);
    const auto placesAt = [&](int milliseconds) {
        filter->drawSceneSubtitle(milliseconds * 1000, &text, 9, 0);
        std::vector<int> places;
        for (const std::string& draw : graphic.takeDraws()) {
            // The first twelve numbers are those of an unturned, unscaled matrix; the thirteenth,
            // which stoi() reads up to the next space, is the move in x.
            const std::string before = "animationMatrix=1 0 0 0 0 1 0 0 0 0 1 0 ";
            places.push_back(std::stoi(draw.substr(draw.find(before) + before.size())));
        }
        return places;
    };
    // Each character takes 0.4 seconds and starts 0.2 after the one before.
    EXPECT_EQ(placesAt(0), (std::vector{0, 0, 0}));
    // The first is at 0.3 / 0.4 of its clip, step 3; the second at 0.1 / 0.4, step 1; the third
    // has yet to start.
    EXPECT_EQ(placesAt(300), (std::vector{3, 1, 0}));
    EXPECT_EQ(placesAt(700), (std::vector{4, 4, 3}));
    // Past their time characters stay at the last step.
    EXPECT_EQ(placesAt(999), (std::vector{4, 4, 4}));

    const std::vector<int> shuffled = placesAt(1300);
    // Order 2 shuffles the characters. The same time must give the same order again, or they would
    // jump about from frame to frame.
    EXPECT_EQ(placesAt(1300), shuffled);
    EXPECT_TRUE(std::ranges::is_permutation(shuffled, std::vector{3, 1, 0}));
}

TEST_F(SceneDraws, ReadWhatTheHostPutsIntoTheirSlots) {
    SceneWriter scene(1);
    const auto square = scene.addSquare();
    const auto show = scene.addShader("show", "", {});
    SceneFrame frame;
    frame.changeShader(show);
    // Each uniform is named after its slot, so a line lists the slots that were filled. They come
    // sorted as text: 1000 before 112 before 2.
    for (const int slot : {0, 1, 2, 112, 222, 333, 334, 1000}) {
        frame.imageSlot(slot, std::to_string(slot).c_str());
    }
    scene.addFrame(frame.drawMesh(square));

    Text text(1);
    using Draw = std::function<void(VlmFilter&)>;
    // Texture 0 as the last argument of a transition means that there is none, and slot 222 is not
    // written. Once a slot has been filled it is different: the program keeps its values, so a
    // slot that the host drops has to be written as <0>, or the old texture would remain.
    const std::pair<Draw, std::string> cases[] = {
        {[](VlmFilter& f) { f.drawSceneFilter(0, 5, 9); }, " 1000=<5>"},
        {[](VlmFilter& f) { f.drawSceneTransition(0, 5, 6, 9, 0); }, " 1=<5> 2=<6>"},
        {[](VlmFilter& f) { f.drawSceneTransition(0, 5, 6, 9, 7); }, " 1=<5> 2=<6> 222=<7>"},
        {[](VlmFilter& f) { f.drawEffect(0, false, 5, 6, 9, 0); }, " 1=<5> 2=<6> 333=<6> 334=<6>"},
        {[](VlmFilter& f) {
             f.drawEffect(0, true, 1, 1, 9, 1);
             f.drawEffect(0, false, 5, 6, 9, 0);  // what was there once stays
         },
         " 0=<5> 2=<6> 222=<0> 333=<6> 334=<6>"},
        {[&](VlmFilter& f) { f.drawSceneSubtitle(0, &text, 9, 0); }, " 112=<40>"},
        {[](VlmFilter& f) {
             f.drawEEEngine(0, {{1, 5}, {2, 6}}, 9);
             f.drawEEEngine(0, {{2, 6}}, 9);
         },
         " 1=<0> 2=<6>"},
    };
    for (const auto& [draw, slots] : cases) {
        // A fresh filter for each case, since slots keep what earlier calls put there.
        const auto filter = load(scene);
        draw(*filter);
        // Some cases draw twice; what the last call leaves is compared.
        EXPECT_EQ(graphic.takeDraws().back(), "9: show" + slots);
    }
}

// Up to 1.2, canvases are shared from frame to frame and hold nothing.
TEST_F(SceneDraws, KeepCanvasesOfNewScenesOnly) {
    for (const int version : {2, 3}) {
        SceneWriter scene(1, version);
        const auto square = scene.addSquare();
        const auto show = scene.addShader("show", "", {});
        // Takes the frame by value and returns it with one more canvas, so that calls can be
        // nested.
        const auto fill = [&](SceneFrame frame, uint64_t canvas, uint32_t side) {
            return frame.changeShader(show)
                .beginCanvas(canvas, side, side, kRed)
                .drawMesh(square)
                .endCanvas();
        };
        scene.addFrame(fill(fill({}, 1, 64), 2, 128));
        // The same two sizes as in frame 0, under new ids and in the opposite order: version 2 has
        // to pick canvases by size to make nothing new here.
        scene.addFrame(fill(fill({}, 3, 128), 4, 64));
        scene.addFrame(SceneFrame().changeShader(show).canvasSlot(1, "canvas").drawMesh(square));
        const auto filter = load(scene);
        // The draws are dropped, but taking them clears the recorder for the count below.
        drawsAt(*filter, 0);
        const int made = graphic.made;
        EXPECT_EQ(drawsAt(*filter, 1'000'000).size(), 2U);
        EXPECT_EQ(graphic.made - made, version == 2 ? 0 : 2);
        // Version 3 still has canvas 1 from frame 0. In version 2 it cannot be relied on, and the
        // slot is left out.
        EXPECT_EQ(drawsAt(*filter, 2'000'000)[0],
                  version == 2 ? "9: show" : "9: show canvas=<64x64>");
    }
}

TEST_F(SceneDraws, SkipWhatCannotBeDrawn) {
    SceneWriter scene(1);
    const auto square = scene.addSquare();
    const auto wrong = scene.addMesh({{0, 0, 0, 0, 0}}, {0, 0, 1});  // there is no vertex 1
    const auto show = scene.addShader("show", "", {}), broken = scene.addShader("broken", "", {});
    // An end without a begin, a program that fails, ids of the wrong kind in both directions and a
    // mesh with an index out of range are all passed over. The first square after them is drawn;
    // the one behind the command that is too short adds no line.
    scene.addFrame(SceneFrame()
                       .endCanvas()
                       .changeShader(broken)
                       .drawMesh(square)
                       .drawMesh(square)
                       .changeShader(square)
                       .changeShader(show)
                       .drawMesh(wrong)
                       .drawMesh(show)
                       .drawMesh(square)
                       .command(3, SceneBytes().put(uint64_t(1)))  // too short
                       .drawMesh(square));
    graphic.refused = {"broken"};
    EXPECT_EQ(drawsAt(*load(scene), 0), Draws{"9: show"});
    // The square, the broken program and the one that works. A second attempt at the broken one
    // would count again, and the wrong mesh is not handed over at all.
    EXPECT_EQ(graphic.made, 3) << "nothing is tried twice";
}
