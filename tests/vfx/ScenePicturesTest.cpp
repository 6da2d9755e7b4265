/*
 * Draws small scenes into a target of 160 by 120 pixels and compares the result with computed
 * pixels, frames of films or a stored picture. Most tests build a scene with a SceneWriter, let
 * load() write it to a file and make a filter from it, draw at times given in microseconds and
 * read the target back with picture(). The draws of one test share the fixture's api and target,
 * so what one draw leaves behind can reach the next, and several tests look for just that.
 */
#include <gtest/gtest.h>

#include <random>

#include "kestrom/vfx/AstcDecoder.h"
#include "kestrom/vfx/Engine2Graphic.h"
#include "kestrom/vfx/VlmFilter.h"
#include "kestrom/vfx/VlmFilterCacheImplement.h"
#include "platform/ImageFile.h"
#include "tests/graphics/OffScreen.h"
#include "tests/support/MadeMedia.h"
#include "tests/vfx/Scenes.h"

using namespace duzevuzuve;

namespace {

// Characters that are a disc, a ring and a disc.
class Shapes : public Vlm::VlmSubtitle {
public:
    // The reference to a character is used only until the next emplace_back, which may move them
    // all. Nothing is added after the constructor, so the pointers from getFontCharacter() hold as
    // long as the object does.
    explicit Shapes(std::vector<uint32_t> pictures) {
        for (const uint32_t picture : pictures) {
            Character& character = characters_.emplace_back();
            character.picture = picture;
            character.width = character.height = 0.8f;
            character.advance = 1;
        }
    }
    uint32_t getColorTexHandle() const override { return 0; }
    float getTextSize() const override { return -1; }
    int getTextLength() const override { return int(characters_.size()); }
    const Vlm::VlmFontCharacter* getFontCharacter(int i) const override { return &characters_[i]; }

private:
    struct Character : Vlm::VlmFontCharacter {
        uint32_t getTexHandle() const override { return picture; }
        uint32_t picture;
    };
    std::vector<Character> characters_;
};

class ScenePictures : public OffScreen {
protected:
    // The tests count on these numbers: the wipe moves on by 160 / 4 = 40 whole columns a frame,
    // and the aspect of 4:3 has to come out as a certain blue.
    static constexpr int kWidth = 160, kHeight = 120;

    // The base goes first because gpu() is used right after it. The canvas size is that of the
    // target, and the test of large canvases expects them to be held to it.
    void SetUp() override {
        OffScreen::SetUp();
        target = gpu()->createRenderTarget({kWidth, kHeight});
        api.setCanvasStdSize({kWidth, kHeight});
        api.updateKGLGraphic(gpu());
    }
    void TearDown() override {
        api.deleteGpuResource();
        target = nullptr;
    }

    // The cache lives for this one expression only, so nothing is shared between calls, and the
    // returned pointer keeps the filter. The filter gets the bare address of api, which as a
    // member of the fixture outlives the filters that tests hold in their local variables.
    std::shared_ptr<Vlm::VlmFilter> load(const SceneWriter& scene) {
        auto filter =
            Vlm::VlmFilterCacheImplement().createFilter(scene.write(temporaryFile("show.scene")));
        filter->setGraphicApi(&api);
        return filter;
    }
    // The top row first.
    std::vector<uint8_t> picture() {
        std::vector<uint8_t> rgba;
        // Row 0 of the target is the lowest, so this runs from 119 down to 0. Each turn makes room
        // for one row of 640 bytes and reads into that new end. The address must be taken after
        // the resize, which may move the bytes.
        for (int row = kHeight; row-- > 0;) {
            rgba.resize(rgba.size() + kWidth * 4);
            gpu()->readPixels(*target->colorTexture, row, 1, &rgba[rgba.size() - kWidth * 4]);
        }
        return rgba;
    }

    Engine2Graphic api;
    std::shared_ptr<KGLRenderTarget> target;
};

// The mean over all bytes, alpha included. Unequal sizes give 255, the most that two bytes can
// differ by, so they fail the limit of the caller. Bytes become int before the subtraction: 3 and
// 5 give -2, which counts as 2.
double difference(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
    if (a.size() != b.size()) return 255;
    double sum = 0;
    for (size_t i = 0; i < a.size(); ++i) sum += std::abs(a[i] - b[i]);
    return sum / a.size();
}

}  // namespace

TEST_F(ScenePictures, LookAsTheyDidWhenTheyWereLookedAt) {
    // The middle of 32 pixels lies at 15.5. A hole of -1 is smaller than any radius and leaves the
    // disc full, while 10 leaves a ring between the radii 10 and 15. Alpha has the same value as
    // the colours.
    const auto disc = [this](float hole) {
        return texture({32, 32}, [=](float x, float y) {
            const float radius = std::hypot(x - 15.5f, y - 15.5f);
            const uint8_t value = radius < 15 && radius > hole ? 255 : 0;
            return std::array<uint8_t, 4>{value, value, value, value};
        });
    };
    const auto full = disc(-1), ring = disc(10);
    Shapes text({full->getUniqueID(), ring->getUniqueID(), full->getUniqueID()});
    const auto filter = load(partyScene());
    // A frame lasts 40'000 microseconds, as partyScene() has 25 in a second. The target is cleared
    // each time, so only the filter itself can carry something over from an earlier draw.
    const auto draw = [&](int frame) {
        gpu()->clearRenderTargetColor(target.get(), {0, 0, 0, 1});
        EXPECT_TRUE(filter->drawSceneSubtitle(frame * 40'000, &text, target->getUniqueID(), 0));
        return picture();
    };

    // The five pictures are put below each other, which works by appending since picture() starts
    // with the top row. The sheet ends up 160 by 600.
    platform::Image sheet{kWidth, 0, {}};
    constexpr int kFrames[] = {0, 6, 12, 18, 24};
    for (const int frame : kFrames) {
        const auto rgba = draw(frame);
        sheet.rgba.insert(sheet.rgba.end(), rgba.begin(), rgba.end());
        sheet.height += kHeight;
    }
    const auto expected = platform::readImage(reference("scene.png"));
    // A reference that can't be read counts as wholly different, so the test fails and the sheet
    // is written out.
    const double wrong = expected ? difference(sheet.rgba, expected->rgba) : 255;
    EXPECT_LT(wrong, 1);
    if (wrong >= 1) platform::writePng("scene.png", sheet);  // to be looked at

    // The fixed seed gives the same jumps on each run. After a draw at any of the 25 frames, a
    // frame of the sheet must come out byte for byte as before. No tolerance is needed, since both
    // were drawn in this run. Picture k starts at byte k * 76'800, so the third one at 153'600.
    std::mt19937 random(1);
    for (int i = 0; i < 30; ++i) {
        const int k = random() % std::size(kFrames);
        draw(random() % 25);  // somewhere else first
        const auto* first = &sheet.rgba[k * kWidth * kHeight * 4];
        EXPECT_EQ(draw(kFrames[k]), std::vector(first, first + kWidth * kHeight * 4)) << k;
    }
}

// A wipe: what lies left of the edge is the second picture already.
TEST_F(ScenePictures, LeadFromOneFilmToTheNext) {
    SceneWriter scene(4);
    const auto square = scene.addSquare();
    const auto wipe = scene.addShader(kSquareVertex,
                                      "#version 300 es\n"
                                      "precision mediump float; in vec2 uv; out vec4 color;"
                                      "uniform sampler2D from, to; uniform float edge;"
                                      "void main() {"
                                      "  color = texture(from, uv);"
                                      "  if (uv.x < edge) color = texture(to, uv);"
                                      "}",
                                      {{"edge", SceneWriter::Float}});
    // At four frames a second, frame i starts at i * 250'000 microseconds and has its edge at i /
    // 4 of the width.
    for (int i = 0; i < 4; ++i) {
        scene.addFrame(SceneFrame()
                           .changeShader(wipe, i / 4.f)
                           .imageSlot(1, "from")
                           .imageSlot(2, "to")
                           .drawMesh(square));
    }
    // Images have their top row first and textures their lowest, so row y is taken from 119 - y.
    const auto upload = [this](const platform::Image& frame) {
        return texture({kWidth, kHeight}, [&](int x, int y) {
            std::array<uint8_t, 4> pixel;
            std::copy_n(&frame.rgba[((kHeight - 1 - y) * kWidth + x) * 4], 4, pixel.begin());
            return pixel;
        });
    };
    // The frame is scaled to the size of the target, so that one pixel of it falls on one pixel
    // drawn and the comparison can be exact.
    const auto frameOf = [](const char* film) {
        const std::string frame = "-ss 1 -i " + fixture(film) + " -frames:v 1 -s 160x120";
        return platform::readImage(makeMedia("frame.png", frame)).value();
    };
    const platform::Image numbers = frameOf("numbers.mp4"), bars = frameOf("bars.mp4");
    const auto from = upload(numbers), to = upload(bars);
    const auto filter = load(scene);
    for (int i = 0; i < 4; ++i) {
        std::vector<uint8_t> expected = numbers.rgba;
        for (int at = 0; at < kWidth * kHeight; ++at) {
            // For i = 1 the columns 0 to 39 come from the second film. The shader agrees, as it
            // samples at the middle of a pixel: 39.5 / 160 is below 0.25 and 40.5 / 160 is not.
            if (at % kWidth < i * kWidth / 4) std::copy_n(&bars.rgba[at * 4], 4, &expected[at * 4]);
        }
        ASSERT_TRUE(filter->drawSceneTransition(i * 250'000, from->getUniqueID(), to->getUniqueID(),
                                                target->getUniqueID(), 0));
        EXPECT_EQ(picture(), expected) << i;
    }
}

// The second draw has one sampler more, which takes the first one's texture unit.
TEST_F(ScenePictures, ReadTheRightTexturesInJoinedDraws) {
    SceneWriter scene(1);
    const auto square = scene.addSquare();
    // The length is given because the literal would otherwise end at its first zero byte.
    const auto blue = scene.addTexture(1, 1, 2, std::string("\0\0\xff\xff", 4));
    const auto add = scene.addShader(kSquareVertex,
                                     "#version 300 es\n"
                                     "precision mediump float; in vec2 uv; out vec4 color;"
                                     "uniform sampler2D a, b;"
                                     "void main() { color = texture(a, uv) + texture(b, uv); }",
                                     {{"b", SceneWriter::Texture2D}});
    scene.addFrame(
        SceneFrame().changeShader(add, blue).drawMesh(square).imageSlot(1, "a").drawMesh(square));
    const auto red = texture({1, 1}, [](int, int) {
        return std::array<uint8_t, 4>{255, 0, 0, 255};
    });
    ASSERT_TRUE(load(scene)->drawEEEngine(0, {{1, red->getUniqueID()}}, target->getUniqueID()));
    // Red and blue add up to 255, 0, 255. Reading one texture twice would leave out either the red
    // or the blue, so a mix-up of units shows. The range stops before the fourth byte, alpha.
    const auto drawn = picture();
    EXPECT_EQ(std::vector<int>(&drawn[0], &drawn[3]), (std::vector{255, 0, 255}));
}

TEST_F(ScenePictures, UseCanvasesNoLargerThanTheFrame) {
    // The size from SetUp() has to stay in force, so the canvas, which asks for ten times as much
    // each way, becomes 160 by 120.
    api.setCanvasStdSize({0, 90});  // no size at all
    const uint32_t canvas = api.createCanvas(1, {{1600, 1200}, KGL::Format::RGBA8UNorm, false});
    const KGL::Extent2D frame{kWidth, kHeight};
    EXPECT_EQ(gpu()->getRenderSystem()->FindRenderTarget(canvas)->GetResolution(), frame);
}

// A canvas that nothing is drawn into in the second frame, shown by a program that takes the
// host's aspect although the file has a number for it, too.
TEST_F(ScenePictures, DependOnNoEarlierFrame) {
    SceneWriter scene(2);
    const auto square = scene.addSquare();
    const auto show = scene.addShader(kSquareVertex,
                                      "#version 300 es\n"
                                      "precision highp float; in vec2 uv; uniform float aspect;"
                                      "uniform sampler2D picture; out vec4 color;"
                                      "void main() {"
                                      "  color = vec4(texture(picture, uv).rg, aspect / 2.0, 1);"
                                      "}",
                                      {{"aspect", SceneWriter::Float}});
    const auto red = scene.addShader(kSquareVertex,
                                     "#version 300 es\n"
                                     "precision mediump float; out vec4 color;"
                                     "void main() { color = vec4(1, 0, 0, 1); }",
                                     {});
    // The first frame covers its green canvas with red, the second only clears it. If the second
    // showed red, it would have kept the canvas of the first.
    for (const bool filled : {true, false}) {
        SceneFrame frame;
        frame.beginCanvas(1, 8, 8, {0, 1, 0, 1}).changeShader(red);
        if (filled) frame.drawMesh(square);
        scene.addFrame(
            frame.endCanvas().changeShader(show, 0.f).canvasSlot(1, "picture").drawMesh(square));
    }
    const auto filter = load(scene);
    // Going back to 0 checks the other direction, too. The blue is the aspect halved: 160 / 120 /
    // 2 * 255 = 170. With the file's own number, 0, it would be 0.
    for (const auto& [t, red, green] : {std::tuple{0, 255, 0}, {500'000, 0, 255}, {0, 255, 0}}) {
        ASSERT_TRUE(filter->drawEEEngine(t, {}, target->getUniqueID()));
        const auto drawn = picture();
        EXPECT_EQ(std::vector<int>(&drawn[0], &drawn[3]), (std::vector{red, green, 170})) << t;
    }
}

// Two blocks of one colour each, whose last columns lie outside of the picture.
TEST_F(ScenePictures, ShowCompressedTexturesWithAndWithoutTheDriversHelp) {
    // A block is 16 bytes: eight that both have in common and eight that set the colour. Those
    // contain zeros, hence the explicit length.
    const auto block = [](const char* rgba16) {
        return "\xfc\xfd\xff\xff\xff\xff\xff\xff" + std::string(rgba16, 8);
    };
    const std::string blocks =
        block("\xff\xff\0\0\0\0\xff\xff") + block("\0\0\0\0\xff\xff\xff\xff");
    SceneWriter scene(1);
    const auto square = scene.addSquare();
    const auto texture = scene.addTexture(7, 4, 6, blocks, 0);
    const auto show =
        scene.addShader(kSquareVertex, kPictureFragment,
                        {{"_MainTex", SceneWriter::Texture2D}, {"_Color", SceneWriter::Color}});
    scene.addFrame(
        SceneFrame().changeShader(show, texture, Eigen::Vector4f(1, 1, 1, 1)).drawMesh(square));
    ASSERT_TRUE(load(scene)->drawEEEngine(0, {}, target->getUniqueID()));
    const auto drawn = picture();

    // The same bytes go through the decoder directly, so that it is tested even where the draw
    // above doesn't use it.
    const auto decoded = decodeAstc({.size = {7, 4},
                                     .format = KGL::Format::ASTC4x4,
                                     .filter = {},
                                     .addressMode = {},
                                     .pixels = reinterpret_cast<const uint8_t*>(blocks.data()),
                                     .bytes = int(blocks.size())});
    for (int x = 0; x < 7; ++x) {
        const std::vector<uint8_t> expected = {uint8_t(x < 4 ? 255 : 0), 0,
                                               uint8_t(x < 4 ? 0 : 255), 255};
        // The middle of the x-th of seven stripes, in the top row. For x = 3 that is column 7 *
        // 160 / 14 = 80, still left of the change of colour at 91. The division comes before the
        // factor 4, so the offset falls on the start of a pixel.
        const auto* onScreen = &drawn[(2 * x + 1) * kWidth / 14 * 4];
        EXPECT_EQ(std::vector(onScreen, onScreen + 4), expected) << x;
        EXPECT_EQ(std::vector(&decoded[x * 4], &decoded[x * 4] + 4), expected) << x;
    }
}
