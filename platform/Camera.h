#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <thread>

#include "platform/Export.h"
#include "platform/PixelBuffer.h"

namespace platform {

struct CameraSetting {
    int width = 1280;
    int height = 720;
    int frameRate = 15;
};

// One of the machine's cameras. One thread controls it.
class PLATFORM_API Camera {
public:
    enum Position { kBack = 1, kFront = 2 };  // looks at what its user sees, or at the user

    // Null when there is none.
    static std::unique_ptr<Camera> open(Position position);
    // Both cameras show a pattern from now on, on any machine: a bright square at the top left and,
    // along the bottom, a bar that grows from left to right with each second of the clock.
    static void setTestPattern(bool on);

    ~Camera();
    Camera(const Camera&) = delete;
    Camera& operator=(const Camera&) = delete;

    struct FrameRates {
        int lowest = 1;
        int highest = 60;
    };
    FrameRates frameRates(const CameraSetting& setting) const;

    // A picture in video range and when it was taken, in microseconds of the monotonic clock. On
    // the camera's own thread.
    using Received = std::function<void(const std::shared_ptr<PixelBuffer>& picture, int64_t time)>;

    // A running camera goes on with the new setting; the size may be another one than was asked
    // for.
    bool start(const CameraSetting& setting, Received received);
    void stop();  // also from where pictures are received, which may neither start nor destroy it
    bool isRunning() const { return running_; }  // false also when the camera is gone

private:
    // Where the pictures come from.
    class Device;
    class Video4Linux;
    class TestPattern;

    explicit Camera(std::unique_ptr<Device> device);

    const std::unique_ptr<Device> device_;
    std::atomic<bool> running_ = false;
    std::thread thread_;
};

}  // namespace platform
