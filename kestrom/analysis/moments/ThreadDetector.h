#pragma once

#include <memory>

#include "kestrom/analysis/moments/FrameDetectors.h"
#include "kestrom/core/AVDataConcurrentQueue.h"
#include "kestrom/core/CustomThread.h"

namespace duzevuzuve {

// Runs a detector on a thread of its own while the next frames are read: sendFrame() each, then
// finish(). Destroyed earlier, it leaves out what still waits in line.
class ThreadDetector : private CustomThread {
public:
    explicit ThreadDetector(std::unique_ptr<DetectCommon> detector);
    ~ThreadDetector() override { releaseHandleThread(); }

    // A few frames wait in line, then this waits for room. The frame stays the caller's.
    void sendFrame(const AVFrame* frame);
    void finish();  // returns when every frame is measured

private:
    void threadLoopInternal() override;

    const std::unique_ptr<DetectCommon> detector_;
    AVDataConcurrentQueue<AVFrame> frames_;
};

}  // namespace duzevuzuve
