#include "kestrom/core/CustomTaskThread.h"

extern "C" {
#include <libavutil/log.h>
#include <libavutil/time.h>
}

CustomTaskThread::CustomTaskThread(bool autoStop) : CustomThread(autoStop), autoStop_(autoStop) {
    threadName_ = "customTask";
    startThread();
}

CustomTaskThread::~CustomTaskThread() {
    releaseHandleThread();
    av_log(nullptr, AV_LOG_INFO, "%s\n", "~CustomTaskThread");
}

void CustomTaskThread::queueTask(std::weak_ptr<CustomTask> task) {
    std::lock_guard lock(taskMutex_);
    if (!autoStop_ && isQuit()) return;
    tasks_.push_back(std::move(task));
    if (autoStop_ && isQuit()) startThread();
    notify();
}

void CustomTaskThread::threadLoopInternal() {
    while (!isQuit()) {
        ++loopCount_;
        if (const auto task = getTask()) {
            idleUs_ = 0;
            task->runTask();
        } else {
            const int64_t begin = av_gettime_relative();
            wait(10);
            idleUs_ += av_gettime_relative() - begin;
        }
    }
    idleUs_ = 0;
    std::lock_guard lock(taskMutex_);
    if (isQuit()) tasks_.clear();  // else a new task has just started the next run
}

std::shared_ptr<CustomTask> CustomTaskThread::getTask() {
    constexpr int64_t kLongestIdleUs = 8000000;
    std::lock_guard lock(taskMutex_);
    while (!tasks_.empty()) {
        auto task = tasks_.front().lock();
        tasks_.pop_front();
        if (task) return task;
    }
    if (autoStop_ && idleUs_ > kLongestIdleUs) tryStopThread();
    return nullptr;
}
