#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "kestrom/core/Export.h"
#include "platform/Camera.h"
#include "platform/ImageFile.h"
#include "platform/Layer.h"

namespace duzevuzuve {

struct KESTROM_API VideoCapturerParam {
    VideoCapturerParam();  // for the way the device is held now

    int devicePosition = platform::Camera::kFront;
    std::string sessionPreset = "AVCaptureSessionPreset1280x720";  // any size, in its last words
    int frameRate = 15;
    int videoOrientation = 1;  // 1 upright, 2 upside down, 3 top on the right, 4 top on the left
};

class VideoCapturerDelegate {
public:
    virtual ~VideoCapturerDelegate() = default;
    // With the time of its capture, in microseconds of the monotonic clock; on the camera's thread.
    virtual void VideoCaptureOutputData(const std::shared_ptr<platform::PixelBuffer>& picture,
                                        int64_t time) = 0;
};

// A camera for hosts. Pictures arrive upright, those of the front camera as in a mirror. One thread
// controls it; while it captures, anything may be changed. Errors are texts, empty for none.
class KESTROM_API VideoCapturer {
public:
    // Null, with an error, when there is no such camera.
    static std::unique_ptr<VideoCapturer> create(const VideoCapturerParam& param,
                                                 std::string* error = nullptr);

    // Set both before it captures. The layer shows what the camera sees once it has a size; a
    // view's may take its place.
    std::weak_ptr<VideoCapturerDelegate> delegate;
    std::shared_ptr<platform::Layer> videoPreviewLayer = std::make_shared<platform::Layer>();

    std::string startCapturer();
    std::string stopCapturer();
    bool isCapturing() const { return capturing_ && camera_->isRunning(); }

    std::string adjustFrameRate(int rate);
    std::string switchCamera();  // between front and back
    void changeSessionPreset(const std::string& preset);
    // The next picture, on the camera's thread; nothing while none is captured.
    void imageCapture(std::function<void(const platform::Image&)> completion);

private:
    explicit VideoCapturer(const VideoCapturerParam& param) : captureParam_(param) {}

    bool run();
    std::string restart();  // after a change, if it captures
    void take(const std::shared_ptr<platform::PixelBuffer>& picture, int64_t time, bool mirrored);

    VideoCapturerParam captureParam_;
    platform::CameraSetting setting_;
    platform::Camera::Position position_ = platform::Camera::kFront;
    std::atomic<bool> capturing_ = false;

    std::mutex mutex_;  // guards the next
    std::function<void(const platform::Image&)> completion_;

    std::unique_ptr<platform::Camera> camera_;  // last: its thread uses the others
};

}  // namespace duzevuzuve
