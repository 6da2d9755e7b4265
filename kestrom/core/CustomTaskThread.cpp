/*
 * Runs a worker that takes tasks from a list and sleeps when there are none. Queueing and the
 * decision to stop share the task mutex, so a task either keeps the worker going or starts it
 * again.
 */
#include "kestrom/core/CustomTaskThread.h"

#include <chrono>

extern "C" {
#include <libavutil/log.h>
}

CustomTaskThread::CustomTaskThread(bool autoStop) : CustomThread(autoStop), autoStop_(autoStop) {
    threadName_ = "customTask";
    startThread();
}

CustomTaskThread::~CustomTaskThread() {
    // The worker uses this class's members, so it has to end before they are destroyed.
    releaseHandleThread();
    av_log(nullptr, AV_LOG_INFO, "%s\n", "~CustomTaskThread");
}

void CustomTaskThread::queueTask(std::weak_ptr<CustomTask> task) {
    std::lock_guard lock(taskMutex_);
    if (!autoStop_ && isQuit()) return;
    tasks_.push_back(std::move(task));
    if (autoStop_ && isQuit()) startThread();
    std::lock_guard wait(waitMutex_);
    // Set under the wait mutex, so a worker about to sleep either sees the flag or gets the
    // wake-up.
    taskCame_ = true;
    notify();
}

void CustomTaskThread::threadLoopInternal() {
    while (!isQuit()) {
        ++loopCount_;
        if (const auto task = getTask()) {
            // The shared pointer keeps the task alive until it has run.
            task->runTask();
        } else {
            waitForTask();
        }
    }
    std::lock_guard lock(taskMutex_);
    if (isQuit()) tasks_.clear();  // else a new task has just started the next run
}

std::shared_ptr<CustomTask> CustomTaskThread::getTask() {
    std::lock_guard lock(taskMutex_);
    while (!tasks_.empty()) {
        // Tasks whose owner has dropped them are skipped here.
        auto task = tasks_.front().lock();
        tasks_.pop_front();
        if (task) return task;
    }
    return nullptr;
}

void CustomTaskThread::waitForTask() {
    std::unique_lock wait(waitMutex_);
    const auto woken = [this] { return taskCame_ || isQuit(); };
    if (!autoStop_) {
        wake_.wait(wait, woken);
    } else if (!wake_.wait_for(wait, std::chrono::seconds(8), woken)) {
        // The task mutex comes before the wait mutex, so this one is released first.
        wait.unlock();
        std::lock_guard lock(taskMutex_);
        // A task queued since the timeout keeps the worker running.
        if (tasks_.empty()) tryStopThread();
        return;
    }
    taskCame_ = false;
}
