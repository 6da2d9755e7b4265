#pragma once

#include <list>
#include <memory>
#include <mutex>

#include "kestrom/core/CustomThread.h"

// One piece of work for a task thread; held weakly while queued, so dropping it cancels it.
class CustomTask {
public:
    virtual ~CustomTask() = default;
    virtual void runTask() = 0;
};

// Runs queued tasks one after the other. With autoStop the thread ends after 8 s without work and
// the next task starts it again; without it, tasks queued while the thread is stopped are dropped.
class CustomTaskThread : public CustomThread {
public:
    explicit CustomTaskThread(bool autoStop);
    ~CustomTaskThread() override;

    void queueTask(std::weak_ptr<CustomTask> task);

private:
    void threadLoopInternal() override;
    std::shared_ptr<CustomTask> getTask();
    void waitForTask();

    const bool autoStop_;
    std::mutex taskMutex_;  // taken before waitMutex_
    std::list<std::weak_ptr<CustomTask>> tasks_;
    bool taskCame_ = false;  // since the thread last looked; under waitMutex_
};
