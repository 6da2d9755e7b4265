#pragma once

#include <functional>
#include <list>
#include <memory>
#include <mutex>

#include "kestrom/core/CustomThread.h"
#include "kestrom/graphics/KGLGraphic.h"

namespace duzevuzuve {

class TextureLoadingTask {
public:
    virtual ~TextureLoadingTask() = default;
    virtual void loading() = 0;  // into a texture of the calling thread's graphic
};

// Uploads pictures beside the render thread, with a graphic of its own that shares the render
// thread's objects. The engine itself loads textures where it draws them, which takes less than a
// millisecond.
class TextureLoadingThread : public CustomThread {
public:
    // Makes that graphic, attached, on the new thread. Without one every task is refused.
    using CreateSlaveGraphic = std::function<std::shared_ptr<KGLGraphic>()>;

    explicit TextureLoadingThread(CreateSlaveGraphic createSlaveGraphic);
    ~TextureLoadingThread() override { releaseHandleThread(); }

    // Refused, without a word, while four others wait. A task that its owner lets go of meanwhile
    // is skipped.
    void queueLoadTask(std::weak_ptr<TextureLoadingTask> task);
    void releaseLoadTask();  // forgets all that wait

private:
    void threadLoopInternal() override;
    std::shared_ptr<TextureLoadingTask> takeTask();
    void setReady(bool ready);

    const CreateSlaveGraphic createSlaveGraphic_;
    std::mutex taskMutex_;  // guards what follows
    std::list<std::weak_ptr<TextureLoadingTask>> tasks_;
    bool ready_ = false;
};

}  // namespace duzevuzuve
