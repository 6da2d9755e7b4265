/*
 * Tests how a window layer is handed to a thread that draws into it, and taken away again. A live
 * window passes its layer and size on to the surface it is bound to, and the drawing side takes
 * them over with applyChangeEvent, rebuilding its context for a new layer and resizing it
 * otherwise. The first test runs both sides on separate threads, the second steps through them on
 * one.
 */
#include "kestrom/graphics/LiveWindow.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "kestrom/core/CustomThread.h"
#include "kestrom/graphics/Graphic.h"

using namespace duzevuzuve;

namespace {

// Draws into whatever layer its surface has, the way a preview device does.
class DrawingThread : public CustomThread {
public:
    // The thread starts last, because its loop uses the surface at once.
    DrawingThread() {
        threadName_ = "drawing";
        surface->setRenderThread(this);
        startThread();
    }
    // The thread is released first, while the surface and the counter that its loop uses still
    // exist.
    ~DrawingThread() override {
        releaseHandleThread();
        surface->setRenderThread(nullptr);
    }

    const std::shared_ptr<CustomSurface> surface = std::make_shared<CustomSurface>();
    std::atomic<int> frames{0};

private:
    void threadLoopInternal() override {
        std::unique_ptr<Graphic> graphic;
        while (!isQuit()) {
            // The callback drops the context while the change is being applied, so nothing holds
            // on to the old layer once the call returns. If no new layer follows, the loop idles
            // without a context.
            const CustomSurface::Change change =
                surface->applyChangeEvent([&] { graphic = nullptr; });
            if (change.window && surface->hasWindow()) {
                graphic = std::make_unique<Graphic>();
                ASSERT_TRUE(graphic->attachSurface(surface));
            } else if (change.any && graphic) {
                graphic->setSurfaceSize(surface->GetContentSize());
            }
            if (graphic && graphic->getSurfaceSize().width > 0) {
                graphic->getKGLGraphic()->clearRenderTargetColor(nullptr, {0, 1, 0, 1});
                graphic->present();
                ++frames;
            } else {
                wait(1);
            }
        }
        // The context goes before the surface gives up the layer it draws into.
        graphic = nullptr;
        surface->resetUsingSurface();
    }
};

}  // namespace

TEST(LiveWindow, NothingIsDrawnIntoALayerThatWasTakenAway) {
    DrawingThread thread;
    LiveWindowHolder holder;
    holder.getLiveWindow()->bindSurface(thread.surface);

    for (int i = 0; i < 500; ++i) {
        auto layer = std::make_shared<platform::Layer>();
        holder.surfaceSizeChanged(16 + i % 5, 16);
        holder.surfaceCreated(layer);
        // Every tenth round waits for two frames, so that drawing is surely under way. The others
        // take the layer away at whatever point the thread has reached.
        if (i % 10 == 0) {
            while (layer->presentedCount() < 2) std::this_thread::yield();
        }
        holder.surfaceDestroyed();
        // Once surfaceDestroyed has returned, no frame may follow. The occasional pause gives a
        // late one time to show up.
        const uint64_t presented = layer->presentedCount();
        if (i % 50 == 0) std::this_thread::sleep_for(std::chrono::milliseconds(2));
        ASSERT_EQ(layer->presentedCount(), presented);
        // The test's own pointer must be the last one left.
        ASSERT_EQ(layer.use_count(), 1);
    }
    EXPECT_GT(thread.frames, 0);
}

TEST(LiveWindow, TheLastOneBoundOwnsTheSurface) {
    auto surface = std::make_shared<CustomSurface>();
    auto layer = std::make_shared<platform::Layer>();
    LiveWindow first, second;
    first.changeSize({10, 10});
    first.setWindow(layer);
    first.bindSurface(surface);
    EXPECT_TRUE(surface->applyChangeEvent().window);
    EXPECT_EQ(surface->GetNativeHandle(), layer.get());
    EXPECT_EQ(surface->GetContentSize(), (KGL::Extent2D{10, 10}));

    first.changeSize({20, 10});
    const CustomSurface::Change change = surface->applyChangeEvent();
    // A new size alone is a change, but not one of the window, so the drawing side can keep its
    // context.
    EXPECT_FALSE(change.window);
    EXPECT_TRUE(change.any);
    EXPECT_EQ(surface->GetContentSize(), (KGL::Extent2D{20, 10}));

    surface->resetUsingSurface();
    EXPECT_EQ(surface->GetNativeHandle(), nullptr);
    second.changeSize({30, 30});
    second.bindSurface(surface);
    // The surface now belongs to the second window, so this size must not reach it: 30 x 30 is
    // expected below.
    first.changeSize({40, 40});
    second.setWindow(std::make_shared<platform::Layer>());
    surface->applyChangeEvent();
    EXPECT_EQ(surface->GetContentSize(), (KGL::Extent2D{30, 30}));
    surface->resetUsingSurface();
}
