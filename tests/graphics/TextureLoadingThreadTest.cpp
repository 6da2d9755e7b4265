/*
 * Tests a thread that makes its own graphic and runs loading tasks on it. Latches hold the thread
 * inside one task while others are queued, so the queue's limit shows without depending on timing.
 * The second test gives the thread no graphic and expects it to end and take no tasks.
 */
#include "kestrom/graphics/TextureLoadingThread.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <latch>
#include <thread>

#include "kestrom/graphics/CustomSurface.h"

using namespace duzevuzuve;

namespace {

std::shared_ptr<KGLGraphic> createOffScreen() {
    auto surface = std::make_shared<CustomSurface>();
    surface->setContentSize({8, 8});
    auto graphic = std::make_shared<KGLGraphic>();
    return graphic->attachSurface(surface) ? graphic : nullptr;
}

struct Task : TextureLoadingTask {
    explicit Task(std::function<void()> run) : run(std::move(run)) {}
    void loading() override { run(); }
    std::function<void()> run;
};

}  // namespace

TEST(TextureLoadingThread, LoadsWithAGraphicOfItsOwnAndHoldsFourTasks) {
    std::atomic<int> ran = 0;
    // busy tells that the first task runs; goOn keeps it running until the queue has been filled.
    std::latch busy(1), goOn(1);
    const auto first = std::make_shared<Task>([&] {
        EXPECT_TRUE(KGLGraphic::getThreadLocalGraphic()->createTexture({8, 8}));
        busy.count_down();
        goOn.wait();
    });
    TextureLoadingThread loader(createOffScreen);
    while (!busy.try_wait()) {  // refused until the graphic is there
        loader.queueLoadTask(first);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    // The loop may have queued the first task more than once; these leftovers would take up
    // places.
    loader.releaseLoadTask();

    std::vector<std::shared_ptr<Task>> tasks;
    for (int i = 0; i < 6; ++i) {
        tasks.push_back(std::make_shared<Task>([&] { ++ran; }));
        loader.queueLoadTask(tasks.back());
    }
    // The queue does not keep tasks alive. Of the four held, this one is gone, so three run.
    tasks[1].reset();  // nobody wants it any more
    goOn.count_down();
    for (int i = 0; i < 30000 && ran < 3; ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    // Leaves time for a fourth task to run, which would be wrong.
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_EQ(ran, 3);
}

TEST(TextureLoadingThread, RefusesEverythingWithoutAGraphic) {
    bool ran = false;
    const auto task = std::make_shared<Task>([&] { ran = true; });
    TextureLoadingThread loader([] { return std::shared_ptr<KGLGraphic>(); });
    // Once the thread has ended, queueing must do nothing.
    loader.waitThreadExit();
    loader.queueLoadTask(task);
    EXPECT_FALSE(ran);
}
