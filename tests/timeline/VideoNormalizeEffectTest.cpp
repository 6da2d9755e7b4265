/*
 * Renders small two-coloured pictures through a VideoNormalizeEffect into an off-screen canvas and
 * compares single pixels with values worked out by hand. A test sets parameters on the effect,
 * calls draw(), which also reads the canvas back, and then expectPixel(), which looks at the
 * latest draw. Effect and canvas live as long as the test, so parameters set for one draw still
 * hold for the next. Textures count rows from the bottom, expectPixel() from the top.
 */
#include "kestrom/effects/VideoNormalizeEffect.h"

#include "kestrom/graphics/ImageIO.h"
#include "tests/graphics/OffScreen.h"

namespace duzevuzuve {
namespace {

using Rgba = std::array<uint8_t, 4>;

constexpr Rgba kRed{200, 20, 20, 255}, kBlue{20, 20, 200, 255}, kBlack{0, 0, 0, 255};

class VideoNormalizeEffectTest : public OffScreen {
protected:
    void SetUp() override {
        OffScreen::SetUp();
        graphic.setCanvasSize({90, 160});
        // Has the shape of 9:16 clips, which therefore fill it without a background.
        canvas_ = gpu()->createRenderTarget({90, 160});
        // What an earlier frame left behind.
        gpu()->clearRenderTargetColor(canvas_.get(), {0, 1, 0, 1});
    }

    // Red above blue; y = 0 is the bottom of a texture.
    std::shared_ptr<KGLTexture> clip(uint32_t width, uint32_t height) {
        return texture({width, height},
                       [&](uint32_t, uint32_t y) { return y < height / 2 ? kBlue : kRed; });
    }

    // With keep the picture is laid over what the canvas holds; without it nothing of the earlier
    // content may remain.
    void draw(KGLTexture* picture, bool mainTrack = true, bool keep = false) {
        VideoCommRenderEnv env{.states = &states_, .graphic = &graphic};
        VideoCustomRenderInfo info(mainTrack, 0, 1000000, picture, canvas_.get(), keep);
        const MediaRenderState state = effect_.render(env, info);
        EXPECT_TRUE(state.rendered);
        const auto [width, height] = canvas_->size;
        // The capture reads from the target that is being drawn into, so it has to happen inside
        // drawInto().
        gpu()->drawInto(canvas_.get(), [&](auto&) {
            shown_ = *captureFrameToUIImage(0, 0, int(width), int(height));
        });
    }

    // From the top left corner.
    void expectPixel(int x, int y, const Rgba& color, int tolerance = 3) const {
        // Four bytes a pixel, row after row from the top. There is no bounds check, so x and y
        // must lie within the canvas of the last draw.
        const uint8_t* pixel = &shown_.rgba[(size_t(shown_.width) * y + x) * 4];
        for (int c = 0; c < 4; ++c) {
            EXPECT_NEAR(pixel[c], color[c], tolerance)
                << "channel " << c << " at " << x << ", " << y;
        }
    }

    StreamingStates states_;
    VideoNormalizeEffect effect_{std::weak_ptr<EffectHost>()};
    std::shared_ptr<KGLRenderTarget> canvas_;
    platform::Image shown_;
};

TEST_F(VideoNormalizeEffectTest, FillsTheCanvasUpToItsEdges) {
    draw(clip(180, 320).get());
    expectPixel(0, 0, kRed);
    expectPixel(87, 1, kRed);
    expectPixel(44, 159, kBlue);

    const auto same = clip(90, 160);
    same->opaque = true;
    draw(same.get());
    expectPixel(0, 0, kRed);
    expectPixel(0, 159, kBlue);
}

TEST_F(VideoNormalizeEffectTest, TellsTheSizeThatNeedsNoScaling) {
    const auto shownSize = [&](bool mainTrack, float height, KGL::Extent2D picture) {
        effect_.setFloatVal("vchratio", height);
        VideoCommRenderEnv env{.states = &states_, .graphic = &graphic};
        // The new height is set before the tick, and the size is asked for after it.
        effect_.tickSource(env, 0, 1000000);
        const VideoCustomRenderInfo info(mainTrack, 0, 1000000, canvas_.get(), false);
        return effect_.getShownSize(env, info, picture);
    };
    const KGL::Extent2D none;
    EXPECT_EQ(shownSize(true, 1, {45, 80}), canvas_->size);
    EXPECT_EQ(shownSize(true, 1, {320, 80}), none);  // lies on its own blurred picture
    // A quarter of the canvas's 160 rows is 40, and 40 * 9 / 16 = 22.5 columns come out as 24.
    EXPECT_EQ(shownSize(false, 0.25f, {180, 320}), (KGL::Extent2D{24, 40}));
    // 160 rows shown on 128 give no size, unlike the 320 rows shown on 40 above.
    EXPECT_EQ(shownSize(false, 0.8f, {90, 160}), none);
    effect_.setVec4Val("rotate", {90, 0, 0, -1});
    EXPECT_EQ(shownSize(false, 0.25f, {180, 320}), (KGL::Extent2D{24, 40})) << "turned";
    effect_.setVec2Val("scale", {0.5f, 0.5f}, 0);
    EXPECT_EQ(shownSize(false, 0.25f, {180, 320}), none);  // another one for each frame
}

TEST_F(VideoNormalizeEffectTest, NothingOfOtherFramesShowsThrough) {
    // Colours are not multiplied by alpha beforehand: over black, 200 * 128 / 255 gives 100 and
    // 100 * 128 / 255 gives 50. The green left by SetUp() would show up in the second channel.
    const auto half = texture({90, 160}, [](uint32_t x, uint32_t) {
        return x < 45 ? Rgba{200, 100, 0, 0} : Rgba{200, 100, 0, 128};
    });
    draw(half.get());
    expectPixel(20, 80, kBlack);
    expectPixel(70, 80, {100, 50, 0, 255});

    // Nor through the background that the picture makes for itself.
    const auto clear = texture({160, 90}, [](uint32_t, uint32_t) { return Rgba{200, 100, 0, 0}; });
    // Row 10 lies in the background and row 80 in the picture itself; both are fully transparent
    // and must end up opaque black.
    for (const int level : {0, 2}) {
        effect_.setIntVal("bgblurlevel", level);
        draw(clear.get());
        expectPixel(44, 10, kBlack);
        expectPixel(44, 80, kBlack);
    }
}

TEST_F(VideoNormalizeEffectTest, BlursAsMuchInAnExportAsInThePreview) {
    const auto halves = texture({320, 90}, [](uint32_t x, uint32_t) {
        return x < 160 ? kBlack : Rgba{200, 200, 200, 255};
    });
    effect_.setIntVal("bgblurlevel", 4);
    // The pixel checked lies a fortieth of the width right of the edge between black and grey:
    // column 94 of 180, or 567 of 1080. A blur of a fixed number of pixels would give two
    // different values there.
    for (const uint32_t width : {180, 1080}) {
        canvas_ = gpu()->createRenderTarget({width, width * 2});
        draw(halves.get());
        // It takes the same share of the canvas to become bright.
        expectPixel(shown_.width * 21 / 40, 10, {167, 167, 167, 255}, 8);
    }
}

TEST_F(VideoNormalizeEffectTest, FitsAWideClipOverItsBackground) {
    const auto wide = clip(160, 90);
    draw(wide.get());  // 90 x 50 in the middle
    expectPixel(44, 60, kRed);
    expectPixel(44, 100, kBlue);
    // Around it the same picture, enlarged until its height is that of the canvas.
    expectPixel(44, 10, kRed);
    expectPixel(44, 150, kBlue);

    // Mode 1 fills the surroundings with bgcolor instead of the enlarged picture.
    effect_.setIntVal("bgmode", 1);
    effect_.setVec4Val("bgcolor", {0, 1, 1, 1});
    draw(wide.get());
    expectPixel(44, 60, kRed);
    expectPixel(44, 10, {0, 255, 255, 255});
    expectPixel(44, 150, {0, 255, 255, 255});

    expectPixel(0, 60, kRed);  // as far as the canvas's edge
    expectPixel(87, 100, kBlue);

    // Turned upright it covers the canvas.
    effect_.setVec4Val("rotate", {90, 0, 0, -1});
    // The fitted picture is 90 x 50.6; times 1.78 that is about 160 x 90, which covers the canvas
    // once turned. The red top edge ends up on the right.
    effect_.setVec2Val("scale", {1.78f, 1.78f});
    draw(wide.get());
    expectPixel(20, 10, kBlue);
    expectPixel(70, 150, kRed);
}

TEST_F(VideoNormalizeEffectTest, ShowsAllOfAPanoramaWhereNoPictureCanHaveTheCutsShape) {
    const auto panorama = clip(8000, 16);
    // The cut would be 8000 x 1.6, less than two rows. Were it applied, the blue half would be
    // gone.
    effect_.setVec4Val("cutrect", {0, 0, 1, 0.1f});
    effect_.setIntVal("bgmode", 1);
    // Fitted to 90 columns the whole panorama is 0.18 rows high, so 2000 times that, 360 rows,
    // covers the canvas with the colours meeting at row 80.
    effect_.setVec2Val("scale", {2000, 2000});
    draw(panorama.get());
    expectPixel(44, 40, kRed);
    expectPixel(44, 120, kBlue);
}

TEST_F(VideoNormalizeEffectTest, CutsMirrorsAndFades) {
    const auto tall = clip(90, 160);
    effect_.setVec4Val("cutrect", {0, 0, 1, 0.5});  // the red half
    effect_.setIntVal("bgmode", 1);
    draw(tall.get());
    // The cut half is 90 x 80 and lies on rows 40 to 120. Without the cut, row 100 would be blue.
    expectPixel(44, 100, kRed);

    effect_.setVec4Val("cutrect", {0, 0, 1, 1});
    effect_.setIntVal("vmirror", 1);
    draw(tall.get());
    expectPixel(44, 10, kBlue);

    effect_.setVec4Val("bgcolor", {1, 1, 1, 1});
    effect_.setFloatVal("alpha", 0.5);
    draw(tall.get());
    // Still mirrored, so blue is on top. Half of it over white: (20 + 255) / 2 = 137.5 and (200 +
    // 255) / 2 = 227.5.
    expectPixel(44, 10, {137, 137, 227, 255});
}

TEST_F(VideoNormalizeEffectTest, LaysOverlaysOverWhatIsThere) {
    gpu()->clearRenderTargetColor(canvas_.get(), {1, 1, 1, 1});
    effect_.setFloatVal("vchratio", 0.25);  // a quarter of the canvas's height
    // Half of the canvas's half height, 40 rows, upwards: the 40 x 40 picture covers rows 20 to 60
    // and columns 25 to 65.
    effect_.setVec3Val("position", {0, 0.5f, 0});
    draw(clip(40, 40).get(), false, true);
    expectPixel(44, 30, kRed);
    expectPixel(44, 50, kBlue);
    expectPixel(44, 70, {255, 255, 255, 255});
    expectPixel(10, 40, {255, 255, 255, 255});

    effect_.setIntVal("blendmode", 1);  // multiply
    gpu()->clearRenderTargetColor(canvas_.get(), {1, 0.5f, 1, 1});
    draw(clip(40, 40).get(), false, true);
    // Each channel is multiplied by the canvas's: 20 * 0.5 = 10 in green, the others stay.
    expectPixel(44, 30, {200, 10, 20, 255});
}

}  // namespace
}  // namespace duzevuzuve
