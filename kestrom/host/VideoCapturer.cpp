/*
 * Takes pictures from a camera, sets them upright and hands them to a delegate, a one-time
 * completion and a preview layer. The controlling thread changes setting_ and position_, and each
 * change restarts a capture under way, so that the camera gets the new values. Pictures come in
 * through the callback given in run() and are handled in take() on the camera's thread. The two
 * threads share completion_, which the mutex guards, and capturing_, which is atomic.
 */
#include "kestrom/host/VideoCapturer.h"

#include <libyuv.h>

#include <algorithm>
#include <cstdio>
#include <utility>
#include <vector>

#include "kestrom/core/FFmpeg.h"
#include "platform/Device.h"

using platform::Camera;
using platform::Device;
using platform::Image;
using platform::PixelBuffer;

namespace duzevuzuve {
namespace {

using Picture = std::shared_ptr<PixelBuffer>;

std::string failure(const std::string& text) {
    av_log(nullptr, AV_LOG_ERROR, "%s\n", text.c_str());
    return text;
}

libyuv::RotationMode turnFor(int videoOrientation) {
    switch (videoOrientation) {
        case 2:
            return libyuv::kRotate180;
        case 3:
            return libyuv::kRotate90;
        case 4:
            return libyuv::kRotate270;
        default:
            return libyuv::kRotate0;
    }
}

int stride(const Picture& picture, int plane) {
    return int(picture->bytesPerRow(plane));
}

// Rotates by way of separate U and V planes, as libyuv's rotation gives I420, and then interleaves
// them again. Without a turn the result is the same buffer, not a copy. Null when no buffer could
// be made.
Picture turned(const Picture& picture, libyuv::RotationMode turn) {
    if (turn == libyuv::kRotate0) return picture;
    int width = picture->width(), height = picture->height();
    const bool sideways = turn != libyuv::kRotate180;
    const int newWidth = sideways ? height : width, newHeight = sideways ? width : height;
    const int half = (newWidth + 1) / 2;
    // The two chroma planes have (newHeight + 1) / 2 rows each, together at most newHeight + 1:
    // for a height of 5 that is 3 + 3 = 6.
    std::vector<uint8_t> planes(size_t(newWidth) * newHeight + size_t(half) * (newHeight + 1));
    uint8_t *y = planes.data(), *u = y + size_t(newWidth) * newHeight,
            *v = u + size_t(half) * ((newHeight + 1) / 2);
    libyuv::NV12ToI420Rotate(picture->data(0), stride(picture, 0), picture->data(1),
                             stride(picture, 1), y, newWidth, u, half, v, half, width, height,
                             turn);
    Picture result = PixelBuffer::create(picture->format(), newWidth, newHeight);
    if (!result) return nullptr;
    libyuv::I420ToNV12(y, newWidth, u, half, v, half, result->data(0), stride(result, 0),
                       result->data(1), stride(result, 1), newWidth, newHeight);
    return result;
}

Picture mirrored(const Picture& picture) {
    Picture result = PixelBuffer::create(picture->format(), picture->width(), picture->height());
    if (!result) return nullptr;
    libyuv::NV12Mirror(picture->data(0), stride(picture, 0), picture->data(1), stride(picture, 1),
                       result->data(0), stride(result, 0), result->data(1), stride(result, 1),
                       picture->width(), picture->height());
    return result;
}

Image toImage(const Picture& picture) {
    Image image{picture->width(), picture->height(), {}};
    image.rgba.resize(size_t(image.width) * image.height * 4);
    // libyuv names formats by the order in a little-endian word, so its ABGR is R, G, B, A in
    // memory, as the image wants it. The constants are those of BT.709 with limited range.
    libyuv::NV12ToABGRMatrix(picture->data(0), stride(picture, 0), picture->data(1),
                             stride(picture, 1), image.rgba.data(), image.width * 4,
                             &libyuv::kYuvH709Constants, image.width, image.height);
    return image;
}

// Fills the layer; what doesn't fit is cut off at both sides.
void show(const Image& image, platform::Layer& layer) {
    const int width = layer.pixelWidth(), height = layer.pixelHeight();
    if (width < 1 || height < 1) return;
    // The largest part of the image with the layer's proportions. A 720x1280 image on a 300x300
    // layer gives 720x720, taken from 280 rows below the top. The products are 64-bit so that they
    // can't overflow.
    const int shownWidth = std::min<int64_t>(image.width, int64_t(image.height) * width / height);
    const int shownHeight = std::min<int64_t>(image.height, int64_t(image.width) * height / width);
    if (shownWidth < 1 || shownHeight < 1) return;
    const size_t left = size_t(image.width - shownWidth) / 2;
    const size_t top = size_t(image.height - shownHeight) / 2;
    const auto picture = layer.nextPicture(width, height);
    // A negative height turns it upside down, as layers have it.
    libyuv::ARGBScale(image.rgba.data() + (top * image.width + left) * 4, image.width * 4,
                      shownWidth, -shownHeight, picture->rgba.data(), width * 4, width, height,
                      libyuv::kFilterBilinear);
    layer.present(picture);
}

}  // namespace

VideoCapturerParam::VideoCapturerParam() {
    const Device::Orientation held = Device::current().orientation;
    if (held == Device::kLandscapeLeft) videoOrientation = 4;
    if (held == Device::kLandscapeRight) videoOrientation = 3;
}

std::unique_ptr<VideoCapturer> VideoCapturer::create(const VideoCapturerParam& param,
                                                     std::string* error) {
    std::unique_ptr<VideoCapturer> capturer(new VideoCapturer(param));
    capturer->position_ = param.devicePosition == Camera::kFront ? Camera::kFront : Camera::kBack;
    capturer->camera_ = Camera::open(capturer->position_);
    if (error) *error = capturer->camera_ ? "" : failure("VideoCapturer::Get Camera Faild!");
    if (!capturer->camera_) return nullptr;
    // The size comes before the frame rate, because the rates a camera offers are asked for with
    // the size in setting_. A rate out of range is only logged here: the capturer is still made,
    // with the rate setting_ had.
    capturer->changeSessionPreset(param.sessionPreset);
    capturer->adjustFrameRate(param.frameRate);
    return capturer;
}

std::string VideoCapturer::startCapturer() {
    if (isCapturing()) return failure("VideoCapturer::startCapture failed! is capturing!");
    capturing_ = run();
    return capturing_ ? "" : failure("VideoCapturer::startCapture failed!");
}

std::string VideoCapturer::stopCapturer() {
    // Asks the flag alone, unlike isCapturing(), so a capture whose camera no longer runs can
    // still be ended and started anew.
    if (!capturing_) return failure("VideoCapturer::stopCapture failed! is not capturing!");
    camera_->stop();
    capturing_ = false;
    return "";
}

// While nothing is captured this succeeds without touching the camera; the changed setting is used
// at the next start.
std::string VideoCapturer::restart() {
    return !capturing_ || run() ? "" : failure("VideoCapturer::startCapture failed!");
}

bool VideoCapturer::run() {
    // Copied into the callback, so the camera's thread doesn't read position_ while switchCamera()
    // changes it.
    const bool mirrored = position_ == Camera::kFront;
    return camera_->start(setting_, [this, mirrored](const Picture& picture, int64_t time) {
        take(picture, time, mirrored);
    });
}

std::string VideoCapturer::adjustFrameRate(int rate) {
    const Camera::FrameRates rates = camera_->frameRates(setting_);
    // A refused rate leaves setting_ and a running capture as they were.
    if (rate < rates.lowest || rate > rates.highest)
        return failure("VideoCapturer::Set frame rate failed! out of range");
    setting_.frameRate = rate;
    return restart();
}

std::string VideoCapturer::switchCamera() {
    const auto position = position_ == Camera::kFront ? Camera::kBack : Camera::kFront;
    // The new camera is opened before the old one is let go, so a failure leaves the old one in
    // place.
    auto camera = Camera::open(position);
    if (!camera) return failure("VideoCapturer::reverseCamera failed! get new Camera Faild!");
    camera_ = std::move(camera);
    position_ = position;
    return restart();
}

void VideoCapturer::changeSessionPreset(const std::string& preset) {
    // Finds where the size at the end begins: in "AVCaptureSessionPreset1280x720" the last other
    // character is at 21, so reading starts at 22 with "1280x720". If there is no other character,
    // npos + 1 wraps to 0 and the whole text is read. A name without a size changes nothing.
    const size_t digits = preset.find_last_not_of("0123456789x") + 1;
    int width = 0, height = 0;
    if (std::sscanf(preset.c_str() + digits, "%4dx%4d", &width, &height) != 2) return;
    setting_.width = width;
    setting_.height = height;
    restart();
}

void VideoCapturer::imageCapture(std::function<void(const Image&)> completion) {
    if (!isCapturing()) return;
    std::lock_guard lock(mutex_);
    // One request can wait at a time: a second one before the next picture replaces the first,
    // which is then not called.
    completion_ = std::move(completion);
}

void VideoCapturer::take(const Picture& picture, int64_t time, bool mirrored) {
    // Turning comes before mirroring, so that left and right are swapped as seen in the upright
    // picture.
    Picture upright = turned(picture, turnFor(captureParam_.videoOrientation));
    if (upright && mirrored) upright = duzevuzuve::mirrored(upright);
    if (!upright) return;
    if (const auto receiver = delegate.lock()) receiver->VideoCaptureOutputData(upright, time);

    std::unique_lock lock(mutex_);
    // Taken out under the lock, so that it serves one picture, but called after unlocking: a
    // completion that calls imageCapture() again would otherwise block on the mutex.
    const auto completion = std::exchange(completion_, nullptr);
    lock.unlock();
    const bool isShown = videoPreviewLayer && videoPreviewLayer->pixelWidth() > 0;
    // Spares the conversion to RGBA when neither the completion nor the layer needs it.
    if (!completion && !isShown) return;
    const Image image = toImage(upright);
    if (completion) completion(image);
    if (isShown) show(image, *videoPreviewLayer);
}

}  // namespace duzevuzuve
