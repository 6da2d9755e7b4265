#include "kestrom/text/SkiaContext.h"

#include "kestrom/graphics/RawGL.h"
#include "kestrom/graphics/SkiaOpenGLTexture.h"
#include "skia/core/SkCanvas.h"
#include "tests/graphics/OffScreen.h"

using namespace duzevuzuve;

class SkiaContextTest : public OffScreen {};

TEST_F(SkiaContextTest, WhatSkiaDrawsComesIntoTheFrameAndLeavesTheEngineAsItWas) {
    auto* skia = graphic.getExtension<SkiaContext>();
    EXPECT_EQ(graphic.getExtension<SkiaContext>(), skia);
    auto target = gpu()->createRenderTarget({64, 64});
    auto red = gpu()->createSolidColorTexture(Eigen::Vector4f(1, 0, 0, 1));
    const auto at = [&](int x, int y) {
        return gpu()->captureColor(target.get(), (x + 0.5f) / 64, (y + 0.5f) / 64);
    };

    sk_sp<SkSurface> surface;
    for (int frame = 0; frame < 3; ++frame) {
        uint32_t name = 0;
        skia->run([&] {
            if (!surface) surface = skia->createSurface(64, 64);
            SkCanvas* canvas = surface->getCanvas();
            canvas->clear(SK_ColorTRANSPARENT);
            canvas->clipRect(SkRect::MakeWH(64, 32));
            canvas->drawColor(SK_ColorGREEN);
            name = SkiaContext::getSurfaceTextureId(surface.get());
        });
        ASSERT_NE(name, 0u);
        SkiaOpenGLTexture(name, false, false).renderToTarget(&graphic, target.get());
        EXPECT_NEAR(at(32, 16).g, 1, 0.01);
        EXPECT_NEAR(at(32, 48).g, 0, 0.01);

        graphic.drawUnchanged(red.get(), target.get());
        EXPECT_NEAR(at(32, 48).r, 1, 0.01);
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    }
    skia->run([&] { surface = nullptr; });
}
