#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "kestrom/analysis/objects/YoloObjDetTask.h"
#include "kestrom/core/CustomThread.h"

namespace duzevuzuve {

// Looks for objects in the frames of all tasks in turn, one frame each, so that one loaded network
// serves the whole process. Runs while there are tasks.
class YoloObjDetTaskRunner : public CustomThread {
public:
    static YoloObjDetTaskRunner& getTaskRunner();

    // The model's folder. Counts from the next time that the thread starts.
    void setModel(const std::string& path, bool useCpu);
    // Whether the network leaves the processor alone.
    static bool usingGPU();

    void addTask(const std::shared_ptr<YoloObjDetTask>& task);
    // Removing the last one waits for the thread: if that still loaded or ran the network when the
    // process ends, it would meet statics that are gone.
    void removeTask(const std::shared_ptr<YoloObjDetTask>& task);

private:
    YoloObjDetTaskRunner();
    void threadLoopInternal() override;

    // Held for a whole addTask() or removeTask(), starting and stopping the thread included; taken
    // before waitMutex_.
    std::mutex tasksMutex_;
    // Guarded by waitMutex_.
    std::string modelPath_;
    bool useCpu_ = false;
    std::vector<std::shared_ptr<YoloObjDetTask>> tasks_;
    bool tasksChanged_ = false;
};

}  // namespace duzevuzuve
