/*
 * Puts a small grey square through each look of the drawer and samples the result at a few telling
 * pixels, in the square and just beside it. A look takes an OpenGL texture name and a size and
 * returns the name of a new texture, which is then drawn into the engine's target to be read. The
 * whole sequence runs with both Skia contexts.
 */
#include "kestrom/text/SkiaEffectDrawer.h"

#include "kestrom/graphics/RawGL.h"
#include "kestrom/graphics/SkiaOpenGLTexture.h"
#include "tests/graphics/OffScreen.h"
#include "tests/text/SkiaOnGpu.h"

using namespace duzevuzuve;

class SkiaEffectDrawerTest : public OffScreen {};

TEST_F(SkiaEffectDrawerTest, DrawsEachLook) {
    constexpr float kGrey = 100 / 255.f;
    // A grey square in the middle, amid nothing; y = 0 is the bottom.
    const auto square = texture({100, 100}, [](int x, int y) -> std::array<uint8_t, 4> {
        const bool inside = x >= 40 && x < 60 && y >= 40 && y < 60;
        return inside ? std::array<uint8_t, 4>{100, 100, 100, 255} : std::array<uint8_t, 4>{};
    });
    auto target = gpu()->createRenderTarget({100, 100});
    const auto at = [&](int x, int y) {
        return gpu()->captureColor(target.get(), (x + 0.5f) / 100, (y + 0.5f) / 100);
    };
    for (SkiaContext* skia : {graphic.getExtension<SkiaContext>(),
                              static_cast<SkiaContext*>(graphic.getExtension<SkiaOnGpu>())}) {
        SkiaEffectDrawer drawer(skia->weak_from_this());
        const auto draw = [&](auto look) {
            // The look is a pointer to a member function, so one lambda serves all five.
            const uint32_t name = (drawer.*look)(square->getOpenGLTextureId(), 100, 100);
            EXPECT_NE(name, 0u);
            SkiaOpenGLTexture(name, false, false).renderToTarget(&graphic, target.get());
            EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        };
        draw(&SkiaEffectDrawer::drawEffect);
        // This look changes the colour itself: grey is 100 / 255, about 0.39, so red should be
        // about 0.47.
        EXPECT_NEAR(at(50, 50).r, kGrey * 1.2, 0.01);
        EXPECT_NEAR(at(50, 50).g, kGrey * 1.1, 0.01);
        EXPECT_NEAR(at(50, 50).b, kGrey * 0.85, 0.01);
        EXPECT_EQ(at(30, 50).a, 0);

        draw(&SkiaEffectDrawer::drawShadow);
        EXPECT_NEAR(at(50, 50).r, kGrey, 0.01);
        // The two pixels are equally far from opposite corners of the square, so a shadow without
        // an offset would be equally strong at both. As y grows upwards, (61, 38) is at the lower
        // right.
        EXPECT_GT(at(61, 38).a, at(38, 61).a + 0.1) << "it falls to the lower right";
        EXPECT_EQ(at(61, 38).r, 0);

        draw(&SkiaEffectDrawer::drawBackground);
        EXPECT_NEAR(at(50, 50).r, kGrey, 0.01);
        // Colours are multiplied by alpha. Dividing brings back the grey itself, however thin the
        // background is there.
        EXPECT_NEAR(at(61, 50).r / at(61, 50).a, kGrey, 0.03);

        draw(&SkiaEffectDrawer::drawGlow);
        EXPECT_NEAR(at(50, 50).r, kGrey, 0.01);
        // More than the square's own 0.39, so the glow isn't just its colour spread outwards.
        EXPECT_GT(at(62, 50).r, 0.5);

        draw(&SkiaEffectDrawer::drawAnimation);
        EXPECT_NEAR(at(50, 50).r, kGrey, 0.01);
        EXPECT_EQ(at(35, 50).a, 0);

        // Without a source texture the answer is 0, not an empty picture.
        EXPECT_EQ(drawer.drawGlow(0, 100, 100), 0u);
    }
}
