/*
 * Runs queued loading tasks on a worker thread. The loop opens the queue once its graphic exists,
 * then takes tasks oldest first. taskMutex_ guards the queue but isn't held during loading(), so
 * queueing never waits for an upload.
 */
#include "kestrom/graphics/TextureLoadingThread.h"

namespace duzevuzuve {

TextureLoadingThread::TextureLoadingThread(CreateSlaveGraphic createSlaveGraphic)
    : createSlaveGraphic_(std::move(createSlaveGraphic)) {
    threadName_ = "mtexloader";
    // Started in the body, once the members that the loop uses are constructed.
    startThread();
}

void TextureLoadingThread::queueLoadTask(std::weak_ptr<TextureLoadingTask> task) {
    {
        std::lock_guard lock(taskMutex_);
        if (!ready_ || tasks_.size() >= 4) return;
        tasks_.push_back(std::move(task));
    }
    notify();
}

void TextureLoadingThread::releaseLoadTask() {
    std::lock_guard lock(taskMutex_);
    tasks_.clear();
}

void TextureLoadingThread::threadLoopInternal() {
    const std::shared_ptr<KGLGraphic> slave = createSlaveGraphic_();
    if (!slave) return;
    setReady(true);
    while (!isQuit()) {
        while (const std::shared_ptr<TextureLoadingTask> task = takeTask()) {
            task->loading();
            ++loopCount_;
        }
        wait(10);
    }
    setReady(false);
    slave->detachSurface();
}

void TextureLoadingThread::setReady(bool ready) {
    std::lock_guard lock(taskMutex_);
    ready_ = ready;
    // Closing the queue also drops what still waits, since the loop that would take it has ended.
    tasks_.clear();
}

std::shared_ptr<TextureLoadingTask> TextureLoadingThread::takeTask() {
    std::lock_guard lock(taskMutex_);
    while (!tasks_.empty()) {
        auto task = tasks_.front().lock();
        tasks_.pop_front();
        if (task) return task;
    }
    return nullptr;
}

}  // namespace duzevuzuve
