/*
 * Checks what VideoCollage draws, which slot it finds at a place, and which files CollageData
 * accepts. A test with pictures loads a layout, sets properties, calls render() and then looks at
 * single pixels with expect(), which sees the picture that was rendered last. Places run from -1
 * to 1 with y upwards, for expect() as for pickSlot(). The test of CollageData only feeds made
 * files to its loaders.
 */
#include "kestrom/templates/VideoCollage.h"
#include "tests/support/FileContent.h"
#include "tests/support/PIPFile.h"
#include "tests/templates/TemplatePictures.h"

using VAV::CollageData;

namespace duzevuzuve {
namespace {

using Color = PIPFile::Color;
constexpr Color kRed{255, 0, 0, 255}, kGreen{0, 255, 0, 255}, kBlue{0, 0, 255, 255},
    kWhite{255, 255, 255, 255}, kBlack{0, 0, 0, 255}, kGrey{90, 90, 90, 255};

// Each content gets a file of its own, collage1, collage2 and so on, so that a test can load
// several without overwriting one.
std::string write(const std::string& content) {
    static int count = 0;
    return writeFile(temporaryFile("collage" + std::to_string(++count)), content);
}

// Four equal boxes, in the order upper left, upper right, lower left, lower right.
constexpr char kFour[] = R"(layout_count: 1 layout_begin width: 1600 height: 900 box_count: 4
    box: -400 225 800 450 box: 400 225 800 450 box: -400 -225 800 450 box: 400 -225 800 450
    layout_end)";

class CollageTest : public TemplatePictures {
protected:
    // Pictures of one colour each, red in the upper left corner.
    void render(std::vector<Color> colors, KGL::Extent2D size = {320, 180}) {
        // Keeps the targets until the collage is drawn, since the render info is given bare
        // pointers to their textures.
        std::vector<std::shared_ptr<KGLRenderTarget>> pictures;
        target_ = gpu()->createRenderTarget(size);
        VideoCommRenderEnv env{.states = &states_, .graphic = &graphic};
        VideoCustomRenderInfo info(true, 0, 2000000, target_.get(), false);
        for (const Color& color : colors) {
            // Rows count from below here, so the red part is the left quarter and the upper third
            // of the picture. It shows whether a clip is turned, mirrored or cut.
            const auto upload = texture({160, 90}, [=](uint32_t x, uint32_t y) {
                return x < 40 && y >= 60 ? kRed : color;
            });
            pictures.push_back(gpu()->createRenderTarget(upload->size));
            graphic.drawUnchanged(upload.get(), pictures.back().get());
            info.addImage(pictures.back()->colorTexture.get());
        }
        EXPECT_TRUE(collage.render(env, info).rendered);
        read();
    }
    // Turns a place into a pixel, with rows from the top: on 320 x 180, (-0.5, 0.5) is pixel (80,
    // 45). Alpha isn't compared.
    void expect(const Eigen::Vector2f& at, Color color) {
        const int x = int((at.x() + 1) / 2 * float(shown_.width));
        const int y = int((1 - at.y()) / 2 * float(shown_.height));
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(value(x, y, i), color[size_t(i)], 2) << at.transpose();
    }

    VideoCollage collage{host};
};

// Slots and colours at places in NCS: what is picked is what is seen there.
struct Seen {
    Eigen::Vector2f at;
    int slot;
    Color color;
};

TEST_F(CollageTest, ShowsAndPicksBoxes) {
    collage.setCollageData(write(kFour), false);
    collage.setFloatVal("borderwidth", 0.1);
    collage.setFloatVal("roundradius", 2);  // as 1: round ends
    collage.setIntVal("bgmode", 1);
    collage.setVec4Val("bgcolor", {1, 1, 0, 1});
    // A quarter turn clockwise, at half the size. The place (0.59, 0.83) below lies 72 units right
    // of the box's centre and 148.5 above it. Turned back and doubled, that is 297 to the left and
    // 144 up, which in a box of 800 x 450 falls into the red corner.
    collage.setRotate(1, {90, 0, 0, -1}, false);
    collage.setScale(1, {0.5, 0.5});
    collage.setScale(4, {9, 9});  // neither is there
    collage.setTranslate(-1, {9, 9, 0});
    // Moves the clip within its box, not the box: (-0.75, -0.5) turns black but is still picked as
    // slot 2.
    collage.setTranslate(2, {0.5, 0, 0});
    // One clip fewer than there are boxes, so the last one has to serve twice.
    render({kGreen, kBlue, kWhite});
    const Color yellow{255, 255, 0, 255};
    for (const Seen& seen : {Seen{{-0.5f, 0.5f}, 0, kGreen},
                             {{-0.85f, 0.75f}, 0, kRed},
                             {{-0.97f, 0.97f}, 0, yellow},  // beside the round corner
                             {{0.5f, 0.5f}, 1, kBlue},
                             {{0.59f, 0.83f}, 1, kRed},  // the picture's corner, turned clockwise
                             {{-0.75f, -0.5f}, 2, kBlack},  // moved away
                             {{-0.25f, -0.7f}, 2, kWhite},
                             {{0.5f, -0.7f}, 3, kWhite}}) {  // the last clip once more
        expect(seen.at, seen.color);
        // Picking goes by the whole box: the yellow corner beside the rounding belongs to slot 0
        // too.
        EXPECT_EQ(collage.pickSlot(seen.at), seen.slot) << seen.at.transpose();
    }
    // The line between the two upper boxes belongs to neither.
    EXPECT_EQ(collage.pickSlot({0, 0.5f}), -1);
    EXPECT_EQ(collage.getSlotArea(1).center, Eigen::Vector2f(0.5f, 0.5f));
    // A slot that doesn't exist has an area without size.
    EXPECT_EQ(collage.getSlotArea(4).halfSize, Eigen::Vector2f(0, 0));
    EXPECT_NEAR(collage.getCollageAspect(), 16 / 9.f, 1e-5f);
}

TEST_F(CollageTest, ShowsAndPicksPlacesOfATemplate) {
    collage.setCollageData(write(PIPFile::twoHoles().content()), true);
    // At three times its size the clip would reach far beyond its place, so the grey at (-0.95,
    // -0.95) proves that it is cut off there. Slot 1 keeps its scale and leaves a part of its
    // place black, which is picked all the same.
    collage.setScale(0, {3, 3});
    render({kGreen, kBlue}, {256, 256});
    for (const Seen& seen : {Seen{{0, 0}, -1, kGrey},
                             {{-0.5f, -0.5f}, 0, kGreen},
                             {{-0.5f, 0.5f}, -1, kGrey},
                             {{-0.85f, -0.85f}, 0, kGreen},  // fills its place, and no more
                             {{-0.95f, -0.95f}, -1, kGrey},
                             {{0.5f, 0.5f}, 1, kBlue},
                             {{0.2f, 0.6f}, 1, kRed},
                             {{0.5f, 0.85f}, 1, kBlack}}) {
        expect(seen.at, seen.color);
        EXPECT_EQ(collage.pickSlot(seen.at), seen.slot) << seen.at.transpose();
    }
}

TEST_F(CollageTest, OutlinesTheChosenSlot) {
    for (const bool layers : {false, true}) {
        collage.setCollageData(write(layers ? PIPFile::twoHoles().content() : kFour), layers);
        collage.setIntVal("hlslot", 1);
        collage.setVec4Val("hlcolor", {1, 0, 1, 1});
        collage.setFloatVal("hlwidth", 0.1);
        render({kGreen, kGreen, kGreen, kGreen}, {256, 256});
        // The left edge of slot 1: 0 for the second of the four boxes, 0.125 for the template's
        // place. The outline is looked for 0.02 inside that edge, and 0.3 inside the clip must be
        // bare again.
        const float left = layers ? 0.125f : 0;
        expect({left + 0.02f, 0.5f}, {255, 0, 255, 255});
        expect({left + 0.3f, 0.5f}, kGreen);
        // The middle of slot 0, which is above in the one layout and below in the other, must show
        // no outline.
        expect({-0.5f, layers ? -0.5f : 0.5f}, kGreen);
    }
}

TEST_F(CollageTest, GivesItsGpuObjectsBack) {
    // Lets go of the test's own target first, or its texture would be counted with those of the
    // collage.
    const auto count = [&] {
        target_ = nullptr;
        return gpu()->getResources().aliveCount(GraphicResourceType::texture) +
               gpu()->getResources().aliveCount(GraphicResourceType::vertexBuffer);
    };
    // The first round may create objects that stay for good. Only a difference between the rounds
    // shows that the collage has kept some.
    size_t counts[2];
    for (size_t& now : counts) {
        collage.setCollageData(write(PIPFile::twoHoles().content()), true);
        render({kGreen, kGreen});
        collage.deleteGpuResource(&graphic);
        now = count();
    }
    EXPECT_EQ(counts[0], counts[1]);
    // The data is still loaded after deleteGpuResource(), so drawing makes the GPU objects anew.
    render({kGreen, kGreen});
    EXPECT_EQ(count(), counts[0] + 5);  // three layers, the meshes of two slots
    // Without a file and without clips the next drawing has to release them by itself, with no
    // call of deleteGpuResource().
    collage.setCollageData("", false);
    render({});
    EXPECT_EQ(count(), counts[0]);
}

TEST(CollageData, RefusesWhatHasNoSlots) {
    // Hides the first box behind an unknown word of the same length: the file still announces four
    // boxes, but has three.
    std::string threeOfFour = kFour;
    threeOfFour.replace(threeOfFour.find("box:"), 4, "fox:");
    for (const std::string& text :
         {std::string("/nowhere"), threeOfFour, std::string("width: 5 height: 5 box_count: 0"),
          std::string("width: 0 height: 5 box_count: 1 box: 1 1 1 1"),
          std::string("width: 5 height: 5 box_count: 1 box: 1 1 -1 1")})
        EXPECT_FALSE(CollageData::loadBoxes(write(text))) << text;

    const std::string sound = PIPFile::twoHoles().content();
    EXPECT_TRUE(CollageData::loadLayers(write(sound)));
    // A single missing byte at the end is enough for a refusal.
    EXPECT_FALSE(CollageData::loadLayers(write(sound.substr(0, sound.size() - 1))));
    EXPECT_FALSE(CollageData::loadLayers(write("")));
    const auto white = [](int, int) { return kWhite; };
    // Boxes without width, with the right edge left of the left one, and with NaN, for which every
    // comparison of order is false, so that a mere test for right < left would let it pass.
    for (const auto& box : {std::array<float, 4>{0, 0, 0, 1}, {0.5f, 0, 0.2f, 1}, {NAN, 0, 1, 1}})
        EXPECT_FALSE(
            CollageData::loadLayers(write(PIPFile(8, 8).layer(2, box, 8, 8, white).content())));

    // Each box and each layer is a pass of every frame.
    for (const int count : {100, 101}) {
        std::string boxes = "width: 5 height: 5 box_count: " + std::to_string(count);
        PIPFile layers(8, 8);
        for (int i = 0; i < count; ++i) {
            boxes += " box: 0 0 5 5";
            layers.layer(2, {0, 0, 1, 1}, 1, 1, white);
        }
        // Tries both sides of the limit: 100 are accepted, 101 are not.
        EXPECT_EQ(bool(CollageData::loadBoxes(write(boxes))), count == 100);
        EXPECT_EQ(bool(CollageData::loadLayers(write(layers.content()))), count == 100);
    }

    // A decoration that can't be shown is no reason to show no clips.
    const auto rest = CollageData::loadLayers(write(PIPFile(8, 8)
                                                        .layer(1, {0, 0, 1, 1}, 0, 0, white)
                                                        .layer(2, {0, 0, 1, 1}, 8, 8, white)
                                                        .content()));
    ASSERT_TRUE(rest);
    // The layer of 0 x 0 pixels is dropped and the one for clips stays.
    EXPECT_EQ(rest->layers.size(), 1U);
}

}  // namespace
}  // namespace duzevuzuve
