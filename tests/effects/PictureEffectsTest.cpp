/*
 * Draws small synthetic pictures through each effect that changes colours, cuts out shapes, covers
 * areas or moves the frame, and compares single pixels or sums over the picture with numbers
 * worked out by hand. Most fixtures are 96 x 64, so pixel positions below refer to that size, and
 * value() counts rows from the top while texture() builds from the bottom row up. Sliders are set
 * by name before draw(), and those with a time become key frames. Effects get an empty host, and
 * each test sets up its own.
 */
#include "kestrom/effects/MaskShapeEffect.h"
#include "kestrom/effects/VideoAdjustEffect.h"
#include "kestrom/effects/VideoColorAdjustEffect.h"
#include "kestrom/effects/VideoEnhanceEffect.h"
#include "kestrom/effects/VideoMoveZoomEffect.h"
#include "kestrom/effects/VideoNormalizeEffect.h"
#include "kestrom/effects/WaterMarkRemoveEffect.h"
#include "tests/effects/EffectPictures.h"

namespace duzevuzuve {
namespace {

class PictureEffectsTest : public EffectPictures {
protected:
    // Grey steps from black to white, left to right.
    std::shared_ptr<KGLTexture> steps() {
        return texture({96, 64}, [](uint32_t x, uint32_t) -> std::array<uint8_t, 4> {
            // Twelve steps, each 8 pixels wide: 0, 23, 46 and so on up to 255. Integer division
            // comes first, which makes the steps flat.
            const auto grey = uint8_t(x / 8 * 255 / 11);
            return {grey, grey, grey, 255};
        });
    }
};

TEST_F(PictureEffectsTest, AdjustRestsAtZero) {
    VideoAdjustEffect effect{std::weak_ptr<EffectHost>()};
    const auto picture = steps();
    VideoCommRenderEnv env{.states = &states_, .graphic = &graphic};
    // The answer says whether the effect has anything to change at that time: no without settings,
    // yes between the key frames, and no again once they have come to rest.
    EXPECT_FALSE(effect.tickSource(env, 0, 2000000));
    // Must be a copy, as the last check draws again.
    const platform::Image untouched = draw(effect, picture.get());

    // Key frames that come to rest half way.
    effect.setFloatVal("luminance", 0.5, 0);
    effect.setFloatVal("luminance", 0.0, 1000000);
    EXPECT_TRUE(effect.tickSource(env, 500000, 2000000));
    EXPECT_FALSE(effect.tickSource(env, 1500000, 2000000));
    EXPECT_EQ(draw(effect, picture.get(), 1500000).rgba, untouched.rgba);
}

TEST_F(PictureEffectsTest, SlidersMoveTheirColours) {
    const auto grey = plain({128, 128, 128, 255}), color = plain({150, 90, 60, 255});
    struct Case {
        const char* slider;
        double value;
        // Not owned: grey and color above keep the textures alive through the loop.
        KGLTexture* picture;
        std::array<int, 3> expected;
    };
    const Case cases[] = {
        {"luminance", 0.5, grey.get(), {178, 178, 178}},     // times 1 + 100 / 255
        {"luminance", -0.25, grey.get(), {78, 78, 78}},      // less 50
        {"contrast", 0.5, color.get(), {165, 66, 16}},       // 1.6566 times as far from 127
        {"saturation", -0.5, color.get(), {101, 101, 101}},  // nothing but luma
        {"temperature", 0.5, grey.get(), {184, 133, 64}},    // half way to the warm colour
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.slider);
        // A new effect for each case, so that sliders don't add up.
        VideoAdjustEffect effect{std::weak_ptr<EffectHost>()};
        effect.setFloatVal(c.slider, c.value);
        draw(effect, c.picture);
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(value(48, 32, i), c.expected[i], 3) << i;
    }
}

TEST_F(PictureEffectsTest, BlackStaysBlackAndVignettesTint) {
    const auto black = plain({0, 0, 0, 255}), white = plain({255, 255, 255, 255});
    VideoAdjustEffect effect{std::weak_ptr<EffectHost>()};
    effect.setFloatVal("shadows", 0.5);
    effect.setFloatVal("highlight", 0.5);
    draw(effect, black.get());
    EXPECT_EQ(value(48, 32, 0), 0);
    EXPECT_EQ(value(0, 0, 0), 0);  // no vignette was asked for

    VideoAdjustEffect dark{std::weak_ptr<EffectHost>()};
    dark.setFloatVal("vignette", -0.5);
    draw(dark, white.get());
    EXPECT_GT(value(48, 32, 0), 250);
    // The corner keeps a third of white, 85, while the centre above is as good as untouched.
    EXPECT_NEAR(value(0, 0, 0), 255 / 3, 6);
}

TEST_F(PictureEffectsTest, SharpnessOnlyTouchesEdges) {
    const auto picture = steps();
    VideoAdjustEffect effect{std::weak_ptr<EffectHost>()};
    effect.setFloatVal("sharpness", 1);
    draw(effect, picture.get());
    const int step = 255 / 11;
    // Pixel 44 lies inside the sixth step, from 40 to 47, and keeps its 115. Pixels 47 and 48 meet
    // at the edge to 139 and must be pushed apart by more than half a step each, below 104 and
    // above 150.
    EXPECT_NEAR(value(44, 32, 0), 5 * 255 / 11, 1);
    EXPECT_LT(value(47, 32, 0), 5 * 255 / 11 - step / 2);  // the darker side of an edge
    EXPECT_GT(value(48, 32, 0), 6 * 255 / 11 + step / 2);
}

TEST_F(PictureEffectsTest, EnhancesTheLeftPart) {
    const auto picture = plain({200, 120, 90, 255});
    VideoEnhanceEffect effect{std::weak_ptr<EffectHost>()};
    // The effect reaches to column 48. In it red rises and blue falls, so colours grow stronger,
    // while column 70 keeps its exact value.
    effect.setFloatVal("filterprop", 0.5);
    draw(effect, picture.get());
    EXPECT_GT(value(20, 32, 0), 205);
    EXPECT_LT(value(20, 32, 2), 88);
    EXPECT_EQ(value(70, 32, 0), 200);
    EXPECT_EQ(value(20, 32, 3), 255);
}

TEST_F(PictureEffectsTest, SoftEdgesKeepTheirColourInAnyOrder) {
    const auto picture = plain({90, 150, 210, 255});
    MaskShapeEffect mask{std::weak_ptr<EffectHost>()};
    mask.setIntVal("maskshape", int(MaskShape::circle));
    mask.setVec2Val("maskscale", {3, 3});
    mask.setFloatVal("maskfeathering", 0.6);
    MaskShapeEffect secondMask{std::weak_ptr<EffectHost>()};
    secondMask.setIntVal("maskshape", int(MaskShape::linear));
    secondMask.setFloatVal("maskfeathering", 1);
    VideoAdjustEffect adjust{std::weak_ptr<EffectHost>()};
    adjust.setFloatVal("luminance", 0.1);
    adjust.setFloatVal("sharpness", 0.1);
    VideoEnhanceEffect enhance{std::weak_ptr<EffectHost>()};

    std::vector<VideoEffect*> order{&mask, &secondMask, &adjust, &enhance};
    // next_permutation() ends at the last order in sorting, so starting sorted is what makes it
    // visit all 24.
    std::ranges::sort(order);
    const auto spare = gpu()->createRenderTarget(picture->size);
    do {
        KGLTexture* shown = picture.get();
        for (VideoEffect* effect : order) {
            draw(*effect, shown);
            // An effect can't read the target it draws into. Swapping the contents leaves the new
            // picture in spare, to be read next, and gives target_ the old one to draw over.
            // shown_ was filled before the swap and keeps the last result.
            std::swap(*target_, *spare);
            shown = spare->colorTexture.get();
        }
        int soft = 0;
        for (int x = 0; x < 96; ++x) {
            const int alpha = value(x, 32, 3);
            soft += alpha > 40 && alpha < 215;
            for (int i = 0; i < 3; ++i) {
                // Colours are multiplied by alpha, so they must shrink in step with it. If the
                // pixel at 60, 32 has 200 at alpha 250, one with alpha 100 should have 80.
                const int expected = alpha * value(60, 32, i) / value(60, 32, 3);
                EXPECT_NEAR(value(x, 32, i), expected, 5) << x;
            }
        }
        // Makes sure that the row really has a soft edge to check.
        EXPECT_GT(soft, 10);
    } while (std::ranges::next_permutation(order).found);
}

TEST_F(PictureEffectsTest, MasksCoverTheirArea) {
    const auto white = plain({255, 255, 255, 255});
    // Parts of the frame's 96 x 64 pixels; a shape of scale 1 is 16 pixels high at its radius.
    const double frame = 96 * 64;
    const struct {
        MaskShape shape;
        double area;
    } cases[] = {
        {MaskShape::circle, 3.14159 * 16 * 16 / frame},
        {MaskShape::rectangle, 32. * 32 / frame},
        {MaskShape::mirror, 32. / 96},
        {MaskShape::linear, 0.5},
        {MaskShape::none, 1},
        {MaskShape(7), 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(int(c.shape));
        MaskShapeEffect effect{std::weak_ptr<EffectHost>()};
        effect.setIntVal("maskshape", int(c.shape));
        effect.setVec2Val("maskscale", {2, 2});
        draw(effect, white.get());
        double sum = 0;
        // The fourth byte of each pixel is alpha, and its sum over 255 is the visible area in
        // pixels, soft borders included.
        for (size_t i = 3; i < shown_.rgba.size(); i += 4) sum += shown_.rgba[i];
        EXPECT_NEAR(sum / 255 / frame, c.area, 0.01);

        if (c.area == 1) continue;
        effect.setIntVal("maskreversal", 1);
        draw(effect, white.get());
        double rest = 0;
        for (size_t i = 3; i < shown_.rgba.size(); i += 4) rest += shown_.rgba[i];
        // The reversed mask must show exactly what the first one hid, so both areas add up to the
        // whole. Shapes that cover everything are left out above.
        EXPECT_NEAR((sum + rest) / 255 / frame, 1, 0.01);
    }
}

TEST_F(PictureEffectsTest, HeartsAndStarsPointTheRightWay) {
    const auto white = plain({255, 255, 255, 255});
    MaskShapeEffect effect{std::weak_ptr<EffectHost>()};
    effect.setIntVal("maskshape", int(MaskShape::heart));
    effect.setVec2Val("maskscale", {3, 3});
    effect.setVec2Val("maskoffset", {0.25f, 0});
    draw(effect, white.get());  // 48 pixels wide, its middle at 60, 32
    EXPECT_GT(value(60, 32, 3), 250);
    // In the heart's upper left lobe; the same column further down lies outside, because the heart
    // narrows to its tip, and so does the notch at the top middle.
    EXPECT_GT(value(44, 22, 3), 250);
    EXPECT_LT(value(44, 46, 3), 5);
    EXPECT_LT(value(60, 10, 3), 5);

    effect.setIntVal("maskshape", int(MaskShape::star));
    draw(effect, white.get());
    // One point of the star looks straight up, and below the middle there is a gap between two
    // others.
    EXPECT_GT(value(60, 14, 3), 250);
    EXPECT_LT(value(60, 50, 3), 5);
}

TEST_F(PictureEffectsTest, CoversARectangleWithItsSurroundings) {
    // Red above, blue below, and a green logo over their border; the first row lies at the bottom.
    const auto picture = texture({96, 64}, [](uint32_t x, uint32_t y) -> std::array<uint8_t, 4> {
        if (x >= 40 && x < 56 && y >= 26 && y < 38) return {0, 255, 0, 255};
        return y >= 32 ? std::array<uint8_t, 4>{255, 0, 0, 255}
                       : std::array<uint8_t, 4>{0, 0, 255, 255};
    });
    WaterMarkRemoveEffect effect{std::weak_ptr<EffectHost>()};
    const auto greens = [&] {
        int count = 0;
        // Any trace of green counts, so 0 means that no logo colour was mixed into the cover.
        for (int i = 0; i < 96 * 64; ++i) count += shown_.rgba[size_t(i) * 4 + 1] > 0;
        return count;
    };
    // A quarter of each side: 24 x 16 pixels around the centre, from 36, 24 to 60, 40, which holds
    // the 16 x 12 logo.
    effect.setVec2Val("scale", {0.25, 0.25});
    draw(effect, picture.get());
    EXPECT_EQ(greens(), 0);
    // The cover runs from the red above it to the blue below it: 4.5 / 16 is 0.28 of the way,
    // leaving 0.72 of red.
    EXPECT_NEAR(value(48, 28, 0), 255 * 0.72, 4);  // 4.5 of 16 rows from the top
    EXPECT_NEAR(value(48, 28, 2), 255 * 0.28, 4);
    // Just left of the rectangle the border between red and blue is still sharp.
    EXPECT_EQ(value(35, 31, 0), 255);
    EXPECT_EQ(value(35, 32, 0), 0);

    // Key frames carry the rectangle away, up and to the right.
    effect.setVec3Val("position", {0, 0, 0}, 0);
    // A position of 1 is half the frame. A quarter of the way, the rectangle has moved 12 pixels
    // right and 8 up; at the end its centre sits in the top right corner, clear of the logo.
    effect.setVec3Val("position", {1, 1, 0}, 1000000);
    draw(effect, picture.get(), 0);
    EXPECT_EQ(greens(), 0);
    draw(effect, picture.get(), 250000);  // it reaches from 48, 16 to 72, 32
    EXPECT_EQ(value(47, 27, 1), 255);
    // The lower edge now lies on the logo, so green comes in from below: 11.5 of 16 rows.
    EXPECT_NEAR(value(48, 27, 1), 255 * 0.72, 4);
    draw(effect, picture.get(), 1000000);
    EXPECT_EQ(greens(), 16 * 12);

    // What its host says counts instead.
    effect.setNested(true);
    // The left and upper edge, with y counted from the bottom, then the size: 0.3 to 0.7 of the
    // height are rows 19 to 45, which hold the logo. The key frames alone would leave it uncovered
    // at this time.
    effect.setCoverArea({0.4, 0.7}, {0.2, 0.4});
    draw(effect, picture.get(), 1000000);
    EXPECT_EQ(greens(), 0);
    // No height at all: nothing is covered and the picture stays opaque.
    effect.setCoverArea({0, 0.5}, {1, 0});
    EXPECT_EQ(draw(effect, picture.get()).rgba[3], 255);
    EXPECT_EQ(greens(), 16 * 12);
}

TEST_F(PictureEffectsTest, MovesACameraOverThePicture) {
    // A square tells where the picture lies.
    const auto picture = texture({96, 64}, [](uint32_t x, uint32_t y) -> std::array<uint8_t, 4> {
        const bool middle = x / 8 == 6 && y / 8 == 4;
        return {255, uint8_t(middle ? 255 : 0), 0, 255};
    });
    picture->premultiplied = true;
    const auto place = [&] {  // of the green square: centre and side
        double sum = 0, sumX = 0, sumY = 0;
        for (int y = 0; y < 64; ++y) {
            for (int x = 0; x < 96; ++x) {
                sum += value(x, y, 1) / 255.;
                sumX += (x + 0.5) * value(x, y, 1) / 255.;
                sumY += (y + 0.5) * value(x, y, 1) / 255.;
            }
        }
        // The square's green acts as weight. The weighted mean of the pixel centres gives its
        // middle, and the root of the total area its side, also when its borders are soft.
        return std::array{sumX / sum, sumY / sum, std::sqrt(sum)};
    };
    VideoMoveZoomEffect effect{std::weak_ptr<EffectHost>()};
    draw(effect, picture.get());
    // Columns 48 to 55, and rows 32 to 39 from the bottom, which are 24 to 31 from the top.
    EXPECT_EQ(place(), (std::array{52., 28., 8.}));

    effect.setVec2Val("sposition", {0.25, 0});
    effect.setVec2Val("movedelta", {-0.5, -0.25});
    effect.setFloatVal("szoom", 1);
    effect.setFloatVal("zoomdelta", 1);
    const struct {
        int64_t t;
        std::array<double, 3> place;
    } cases[] = {{0, {64, 28, 8}}, {1000000, {54, 32, 12}}, {2000000, {32, 40, 16}}};
    for (const auto& c : cases) {
        draw(effect, picture.get(), c.t);
        for (size_t i = 0; i < 3; ++i) EXPECT_NEAR(place()[i], c.place[i], 0.2) << c.t;
    }
    // What the picture leaves free shows nothing of earlier frames.
    draw(effect, picture.get(), 0);
    EXPECT_EQ(value(5, 30, 0) + value(5, 30, 3), 0);
    effect.setFloatVal("zoomdelta", -3);
    draw(effect, picture.get(), 2000000);  // zoom 2 again, not mirrored
    EXPECT_NEAR(place()[0], 32, 0.2);
}

// On its way to the small size that a blur needs, a picture may not lose every other stripe.
TEST_F(PictureEffectsTest, BlursFineStripesToAPlainGround) {
    constexpr double kPeriod = 2.5;  // pixels
    const KGL::Extent2D canvas{1920, 1080};
    graphic.setCanvasSize(canvas);
    const auto upright = texture({1080, 1920}, [](uint32_t x, uint32_t) -> std::array<uint8_t, 4> {
        const auto grey = uint8_t(128 + 100 * std::sin(2 * M_PI * x / kPeriod));
        return {grey, grey, grey, 255};
    });
    VideoNormalizeEffect effect{std::weak_ptr<EffectHost>()};
    effect.setIntVal("bgblurlevel", 3);
    // Set up by hand, because draw() would give the target the size of the picture and leave no
    // background to look at.
    target_ = gpu()->createRenderTarget(canvas);
    VideoCommRenderEnv env{.states = &states_, .graphic = &graphic};
    VideoCustomRenderInfo info(true, 0, 2000000, upright.get(), target_.get(), false);
    EXPECT_TRUE(effect.render(env, info).rendered);
    read();
    // Fitted to the height, the upright picture is about 608 pixels wide and starts near column
    // 656, so these columns show blurred background alone. The stripes swing by 100 around 128;
    // skipping pixels on the way down would leave a pattern or a wrong shade, while a true average
    // gives 128.
    for (int x = 20; x < 600; ++x) ASSERT_NEAR(value(x, 540, 0), 128, 6) << x;
}

TEST_F(PictureEffectsTest, ChangesOneRangeOfColours) {
    // sat0 and bri5 are each tried on a second colour outside their range, which must come back
    // unchanged.
    const struct {
        const char* slider;
        double value;
        std::array<uint8_t, 4> color;
        std::array<int, 3> expected;
    } cases[] = {
        {"sat0", -0.5, {255, 0, 0, 255}, {27, 27, 27}},
        {"sat0", -0.5, {0, 0, 255, 255}, {0, 0, 255}},
        {"hue3", 0.5, {43, 255, 0, 255}, {0, 255, 153}},    // from 111 to 156 degrees
        {"bri5", 0.5, {40, 70, 200, 255}, {69, 103, 215}},  // shared with aqua and purple
        {"bri5", 0.5, {200, 70, 40, 255}, {200, 70, 40}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.slider);
        VideoColorAdjustEffect effect{std::weak_ptr<EffectHost>()};
        effect.setFloatVal(c.slider, c.value);
        // The temporary texture lives until the end of this statement, long enough for draw() to
        // read the result back.
        draw(effect, plain(c.color).get());
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(value(48, 32, i), c.expected[size_t(i)], 2) << i;
    }

    VideoColorAdjustEffect all{std::weak_ptr<EffectHost>()};
    VideoCommRenderEnv env{.states = &states_, .graphic = &graphic};
    EXPECT_FALSE(all.tickSource(env, 0, 2000000));
    for (int band = 0; band < 8; ++band) {
        for (const char* slider : {"sat", "bri", "hue"}) {
            all.setFloatVal(slider + std::to_string(band), 0.5);
        }
    }
    // Shows that the effect is active, so the greys below don't survive merely because nothing was
    // set.
    EXPECT_TRUE(all.tickSource(env, 0, 2000000));
    const auto gray = steps();
    draw(all, gray.get());
    for (int x = 4; x < 96; x += 8) {
        // Grey has no hue and so belongs to no range: even with all 24 sliders up, each step keeps
        // its exact value.
        for (int i = 0; i < 3; ++i) EXPECT_EQ(value(x, 32, i), x / 8 * 255 / 11);
    }
}

}  // namespace
}  // namespace duzevuzuve
