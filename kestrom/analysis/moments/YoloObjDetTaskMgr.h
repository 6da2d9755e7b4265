/*
 * Ties a detection task's stay with its runner to the life of one object: construction adds the
 * task, destruction stops and removes it, and the arrow reaches it in between.
 */
#pragma once

#include <memory>

#include "kestrom/analysis/objects/YoloObjDetTaskRunner.h"

namespace duzevuzuve {

// Keeps a task with the runner for as long as it lives.
class YoloObjDetTaskMgr {
public:
    explicit YoloObjDetTaskMgr(VideoOrientation orientation)
        : task_(std::make_shared<YoloObjDetTask>(orientation)) {
        YoloObjDetTaskRunner::getTaskRunner().addTask(task_);
    }
    ~YoloObjDetTaskMgr() {
        task_->stop();
        YoloObjDetTaskRunner::getTaskRunner().removeTask(task_);
    }
    // A copy would stop and remove the same task twice.
    YoloObjDetTaskMgr(const YoloObjDetTaskMgr&) = delete;
    YoloObjDetTaskMgr& operator=(const YoloObjDetTaskMgr&) = delete;

    YoloObjDetTask* operator->() const { return task_.get(); }

private:
    const std::shared_ptr<YoloObjDetTask> task_;
};

}  // namespace duzevuzuve
