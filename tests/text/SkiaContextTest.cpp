/*
 * Lets Skia and the engine take turns on the same OpenGL context and checks that neither disturbs
 * the other. Skia draws within run(), its picture is copied into the engine's target by texture
 * name, and then the engine draws by itself. Three rounds on one surface show that this can be
 * repeated, with the ordinary context as well as with SkiaOnGpu.
 */
#include "kestrom/graphics/RawGL.h"
#include "kestrom/graphics/SkiaOpenGLTexture.h"
#include "skia/core/SkCanvas.h"
#include "tests/graphics/OffScreen.h"
#include "tests/text/SkiaOnGpu.h"

using namespace duzevuzuve;

class SkiaContextTest : public OffScreen {};

TEST_F(SkiaContextTest, WhatSkiaDrawsComesIntoTheFrameAndLeavesTheEngineAsItWas) {
    auto target = gpu()->createRenderTarget({60, 60});
    auto red = gpu()->createSolidColorTexture(Eigen::Vector4f(1, 0, 0, 1));
    const auto at = [&](int x, int y) {
        // Positions are given as shares of the size, and the half hits the centre of the pixel.
        return gpu()->captureColor(target.get(), (x + 0.5f) / 60, (y + 0.5f) / 60);
    };

    for (SkiaContext* skia : {graphic.getExtension<SkiaContext>(),
                              static_cast<SkiaContext*>(graphic.getExtension<SkiaOnGpu>())}) {
        sk_sp<SkSurface> surface;
        sk_sp<SkImage> texture;
        for (int frame = 0; frame < 3; ++frame) {
            skia->run([&] {
                texture = nullptr;
                if (!surface) surface = skia->createSurface(60, 60);
                SkCanvas* canvas = surface->getCanvas();
                canvas->clear(SK_ColorTRANSPARENT);
                // The clip stays on the canvas for later frames, as nothing restores it. The lower
                // half remains transparent from the first clear.
                canvas->clipRect(SkRect::MakeWH(60, 30));
                canvas->drawColor(SK_ColorGREEN);
                texture = skia->makeTexture(*surface);
            });
            const uint32_t name = SkiaContext::getTextureId(texture.get());
            ASSERT_NE(name, 0u);
            SkiaOpenGLTexture(name, false, false).renderToTarget(&graphic, target.get());
            // Rows 28 and 31 mirror each other in 60 rows, so a picture turned upside down would
            // fail both checks.
            EXPECT_NEAR(at(59, 28).g, 1, 0.01);
            EXPECT_NEAR(at(59, 31).g, 0, 0.01);

            graphic.drawUnchanged(red.get(), target.get());
            // This pixel is in the half that Skia had clipped away; a clip left behind in OpenGL
            // would keep the red out.
            EXPECT_NEAR(at(32, 48).r, 1, 0.01);
            EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        }
        // Skia's objects are released within run() too, like the old texture at the start of a
        // frame.
        skia->run([&] { surface = nullptr, texture = nullptr; });
    }
}
