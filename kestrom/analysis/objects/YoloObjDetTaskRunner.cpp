/*
 * Drives one thread that loads the network and then goes round the tasks, with a turn of one frame
 * at most for each. addTask() and removeTask() change the shared list under waitMutex_ and set
 * tasksChanged_; the loop then copies the list and works from its copy, so that the mutex is free
 * while the network runs. Adding a task starts the thread if it isn't running, and removing the
 * last one ends it.
 */
#include "kestrom/analysis/objects/YoloObjDetTaskRunner.h"

#include <algorithm>

#include "kestrom/core/TimeCost.h"

namespace duzevuzuve {

// Never destroyed: a host's own statics may hold an analysis.
YoloObjDetTaskRunner& YoloObjDetTaskRunner::getTaskRunner() {
    static auto* runner = new YoloObjDetTaskRunner;
    return *runner;
}

YoloObjDetTaskRunner::YoloObjDetTaskRunner() {
    threadName_ = "yolodet";
}

void YoloObjDetTaskRunner::setModel(const std::string& path, bool useCpu) {
    std::lock_guard lock(waitMutex_);
    modelPath_ = path;
    useCpu_ = useCpu;
    av_log(nullptr, AV_LOG_INFO, "setModel %s cpu %d\n", path.c_str(), useCpu);
}

bool YoloObjDetTaskRunner::usingGPU() {
    YoloObjDetTaskRunner& runner = getTaskRunner();
    std::lock_guard lock(runner.waitMutex_);
    return YoloModelDetector::IsGpuDelegateSupported() && !runner.useCpu_;
}

void YoloObjDetTaskRunner::addTask(const std::shared_ptr<YoloObjDetTask>& task) {
    if (!task) return;
    std::lock_guard tasks(tasksMutex_);
    {
        std::lock_guard lock(waitMutex_);
        // Listed before the thread starts, because the thread copies tasks_ before its first
        // round. A task that is added twice still gets one turn.
        if (std::find(tasks_.begin(), tasks_.end(), task) == tasks_.end()) tasks_.push_back(task);
        tasksChanged_ = true;
    }
    if (isQuit() && !startThread()) task->stop();  // or its owner would wait for ever
    notify();
}

void YoloObjDetTaskRunner::removeTask(const std::shared_ptr<YoloObjDetTask>& task) {
    if (!task) return;
    std::lock_guard tasks(tasksMutex_);
    bool idle;
    {
        std::lock_guard lock(waitMutex_);
        std::erase(tasks_, task);
        tasksChanged_ = true;
        idle = tasks_.empty();
    }
    // Outside waitMutex_: the loop takes that mutex in each round and couldn't come to its end
    // while this waited with it.
    if (idle) releaseHandleThread();
}

void YoloObjDetTaskRunner::threadLoopInternal() {
    const TimeCost cost("YoloObjDetTaskRunner");
    std::shared_ptr<YoloModelDetector> detector;
    std::vector<std::shared_ptr<YoloObjDetTask>> tasks;
    {
        std::lock_guard lock(waitMutex_);
        detector = YoloModelDetector::createYoloModelDet(modelPath_);
        tasks = tasks_;
        tasksChanged_ = false;
    }
    detector->buildInterpreter();  // tasks ask whether that went well
    while (!isQuit()) {
        ++loopCount_;
        {
            std::unique_lock lock(waitMutex_);
            if (tasks.empty()) sleep(lock, [this] { return tasksChanged_; });
            if (tasksChanged_) tasks = tasks_;
            tasksChanged_ = false;
        }
        // Finished tasks leave the copy only. If a later change copies one again from tasks_, its
        // runTask() returns false at once and it goes again.
        std::erase_if(tasks, [&](const auto& task) { return !task->runTask(*detector); });
    }
}

}  // namespace duzevuzuve
