/*
 * Exercises the graphics context and its helpers through GL: targets that are reused, the stores
 * that keep targets between calls, fences, the dual blur, drawing a picture unchanged and
 * presenting to a window. The cases built on the off-screen fixture share its context and judge
 * results by pointers, sizes or pixels read back. The last case builds its own layer, surface and
 * context, since it has to resize a window and look at what was presented.
 */
#include "kestrom/graphics/DualBlur.h"
#include "kestrom/graphics/StandardPainter.h"
#include "kestrom/graphics/TargetStores.h"
#include "kestrom/kgl/Log.h"
#include "tests/graphics/OffScreen.h"

using namespace duzevuzuve;

class GraphicTest : public OffScreen {};

TEST_F(GraphicTest, ScratchTargetsAreReusedAndFollowTheCanvas) {
    auto first = graphic.getCacheTarget();
    auto second = graphic.getCacheTarget();
    EXPECT_NE(first, second);
    // The raw pointer serves as an identity to compare with and is not dereferenced. The second
    // target is still held, so the next request has to hand out the one just released.
    KGLRenderTarget* released = first.get();
    first = nullptr;
    EXPECT_EQ(graphic.getCacheTarget().get(), released);

    EXPECT_EQ(graphic.getPrevTarget(), nullptr);
    KGLRenderTarget* frame = graphic.getCurrentTarget();
    graphic.switchTarget();
    EXPECT_EQ(graphic.getPrevTarget(), frame);

    // The return value tells whether the size changed. The fixture's canvas is already 64 x 64, so
    // the first call gives false.
    EXPECT_FALSE(graphic.setCanvasSize({64, 64}));
    EXPECT_TRUE(graphic.setCanvasSize({1080, 1920}));
    EXPECT_EQ(graphic.getCurrentTarget()->size, (KGL::Extent2D{1080, 1920}));
    // The aspect is width by height: 1080 / 1920 = 0.5625, so the target fills the whole canvas.
    EXPECT_EQ(graphic.createFixAspectTarget(0.5625f)->size, (KGL::Extent2D{1080, 1920}));
}

TEST_F(GraphicTest, StoresKeepTargetsWhileTheirSizeFits) {
    FixAspectTargetStore fixAspect;
    auto wide = fixAspect.getTarget(&graphic, 2);
    // An aspect that differs by 0.0005 still counts as the same one, which spares a new target for
    // rounding noise.
    EXPECT_EQ(fixAspect.getTarget(&graphic, 2.0005f), wide);
    EXPECT_NE(fixAspect.getTarget(&graphic, 1), wide);
    // An extreme aspect gets the canvas size. On a canvas of 64 x 64, following it would leave a
    // strip about 5 pixels high.
    EXPECT_EQ(fixAspect.getTarget(&graphic, 12)->size, graphic.getCanvasSize());

    BackupTargetStore backup;
    auto like = gpu()->createRenderTarget({20, 12});
    auto kept = backup.getTarget(&graphic, like.get());
    EXPECT_EQ(kept->size, like->size);
    EXPECT_EQ(backup.getTarget(&graphic, like.get()), kept);

    AutoScaleTargetStore autoScale;
    EXPECT_EQ(autoScale.getTarget(&graphic, {32, 16})->size, (KGL::Extent2D{32, 16}));
    EXPECT_FALSE(autoScale.refreshSize(&graphic, {32, 16}));
    EXPECT_EQ(autoScale.getTarget(&graphic, {640, 640})->size, graphic.getCanvasSize());
    const KGL::Extent2D limited = autoScale.getTarget(&graphic, {640, 320})->size;
    // The limit is an area, one and a half canvases: 64 * 64 * 3 / 2 = 6144 pixels.
    EXPECT_LE(limited.width * limited.height, 64 * 64 * 3 / 2);
    graphic.setCanvasSize({320, 180});
    // 352 x 200 is 70400 pixels, larger than the canvas with 57600 but below one and a half times
    // that, so the size is kept as asked.
    const KGL::Extent2D byTheSource{352, 200};
    EXPECT_EQ(autoScale.getTarget(&graphic, byTheSource)->size, byTheSource);
    graphic.setCanvasSize({1920, 1080});
    // 800000 pixels are well within the area limit of this canvas, so the length of a side has to
    // be limited separately.
    EXPECT_TRUE(autoScale.getTarget(&graphic, {100000, 8}));  // a side longer than the driver's
}

TEST_F(GraphicTest, AFenceIsWaitedForAndGoesWithItsOwner) {
    const auto fences = [&] {
        return gpu()->getResources().aliveCount(GraphicResourceType::fence);
    };
    auto fence = gpu()->createFence();
    ASSERT_TRUE(fence->fence);
    EXPECT_EQ(fences(), 1U);
    fence->submit();
    fence->wait(60'000'000);
    fence = nullptr;
    EXPECT_EQ(fences(), 0U);
}

TEST_F(GraphicTest, BlurSpreadsAPointAndKeepsItsLight) {
    // Red is a single lit pixel at (32, 32), while green is an even 100 that no blur may change.
    auto point = texture({64, 64}, [](int x, int y) {
        return std::array<uint8_t, 4>{uint8_t(x == 32 && y == 32 ? 255 : 0), 100, 0, 255};
    });
    auto target = gpu()->createRenderTarget({64, 64});
    // Half a pixel is added to sample at the pixel's centre, not on the border between two.
    auto at = [&](int x, int y) {
        return gpu()->captureColor(target.get(), (x + 0.5f) / 64, (y + 0.5f) / 64);
    };

    DualBlurEffect blur;
    blur.blurLevel = 0;
    blur.render(&graphic, point.get(), target.get());
    // Level 0 still spreads the point over 3 x 3 pixels with weights 1, 2, 1 in both directions,
    // divided by 16. That gives 255 * 4 / 16 = 64 in the centre, 255 * 2 / 16 = 32 beside it and
    // 255 / 16 = 16 at the corners; the weights add up to 1.
    const int expected[] = {64, 32, 0};
    for (int distance = 0; distance < 3; ++distance) {
        EXPECT_NEAR(at(32 + distance, 32).r * 255, expected[distance], 1);
        EXPECT_NEAR(at(32, 32 - distance).r * 255, expected[distance], 1);
    }
    EXPECT_NEAR(at(33, 31).r * 255, 16, 1);

    blur.blurLevel = 2;
    blur.render(&graphic, point.get(), target.get());
    EXPECT_GT(at(36, 32).r, 0);
    EXPECT_NEAR(at(5, 60).g * 255, 100, 1);
}

// Copying is only the faster way to the same picture.
TEST_F(GraphicTest, CopiesToWhereItWouldDraw) {
    auto picture = gpu()->createSolidColorTexture(int(0xFF00FF00), false);
    picture->opaque = true;
    // A height of 2.5 covers no whole number of rows, so this place can't be filled by copying
    // whole pixels.
    const KGL::Viewport copied{3, 1, 2, 2}, drawn{3, 1, 2, 2.5f};
    for (const KGL::Viewport& place : {copied, drawn}) {
        auto target = gpu()->createRenderTarget({8, 8});
        gpu()->clearRenderTargetColor(target.get(), {0, 0, 0, 1});
        graphic.drawUnchanged(picture.get(), target.get(), &place);
        const auto greenAt = [&](int x, int y) {
            return gpu()->captureColor(target.get(), (x + 0.5f) / 8, (y + 0.5f) / 8).g;
        };
        // These are opposite corners of the 2 x 2 square. Row 5 is where it would begin if y were
        // counted from the other end, 8 - 1 - 2 = 5, so it must stay black.
        EXPECT_EQ(greenAt(3, 1), 1);
        EXPECT_EQ(greenAt(4, 2), 1);
        EXPECT_EQ(greenAt(3, 5), 0);
    }
}

namespace {

// The log callback is a lambda without captures, so its counter has to live outside the test.
std::atomic<int> errorLines;

}  // namespace

// A window that keeps changing its size must cost neither GL errors nor textures.
TEST(GraphicOnALayer, ResizingLeaksNothing) {
    errorLines = 0;
    KGL::Log::kgl_log_set_callback([](void*, int level, const char* format, va_list arguments) {
        if (level > 16) return;
        ++errorLines;
        std::vprintf(format, arguments);
    });

    auto layer = std::make_shared<platform::Layer>();
    layer->setSize({120, 80});
    auto surface = std::make_shared<CustomSurface>();
    surface->setPlatformWindow(0, layer);
    surface->changePlatformSize(0, {120, 80});
    surface->applyChangeEvent();

    Graphic graphic;
    ASSERT_TRUE(graphic.attachSurface(surface));
    graphic.setCanvasSize({128, 96});
    KGLGraphic* gpu = graphic.getKGLGraphic();
    auto picture = gpu->createSolidColorTexture(int(0xFF00FF00), false);
    StandardPainter* painter = graphic.getStandardPainter();

    size_t textures = 0;
    for (uint32_t i = 0; i < 1000; ++i) {
        // Widths run from 120 to 169 and heights from 80 to 86, and both change in each round.
        const KGL::Extent2D size{120 + i % 50, 80 + i % 7};
        layer->setSize({double(size.width), double(size.height)});
        graphic.setSurfaceSize(size);
        painter->resetUniforms();
        // The picture goes into the current target first, and that target's texture then goes to
        // the window, for which a null target stands.
        painter->draw(graphic.getStandardVertexBuffer(), picture.get(), graphic.getCurrentTarget(),
                      nullptr, 0);
        gpu->clearRenderTargetColor(nullptr, {0, 0, 0, 1});
        painter->draw(graphic.getStandardVertexBuffer(),
                      graphic.getCurrentTarget()->colorTexture.get(), nullptr, nullptr, 0);
        graphic.present();
        graphic.switchTarget();

        // Counted after some rounds, so that textures made on first use are not taken for leaks.
        if (i == 10) textures = gpu->getResources().aliveCount(GraphicResourceType::texture);
        if (i % 100 == 99) {
            auto shown = layer->presentedPicture();
            ASSERT_TRUE(shown);
            EXPECT_EQ(KGL::Extent2D(shown->width, shown->height), size);
            // The last pixel of the bottom row would be the first to stay uncovered if a smaller,
            // earlier size were still in use. The window was cleared to black, so 255 in green
            // shows that the picture reached it.
            const uint8_t* last = shown->rowFromTop(size.height - 1) + (size.width - 1) * 4;
            EXPECT_EQ(last[0], 0);
            EXPECT_EQ(last[1], 255);
        }
    }
    EXPECT_EQ(gpu->getResources().aliveCount(GraphicResourceType::texture), textures);
    EXPECT_EQ(errorLines, 0);
    picture = nullptr;
    graphic.destroyGraphicResource();
    KGL::Log::kgl_log_set_callback(nullptr);
}
