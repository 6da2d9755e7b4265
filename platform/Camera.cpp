#include "platform/Camera.h"

#include <fcntl.h>
#include <libv4l2.h>
#include <libyuv.h>
#include <linux/videodev2.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <string>
#include <vector>

extern "C" {
#include <libavutil/time.h>
}

namespace platform {
namespace {

std::atomic<bool> testPattern = false;

}  // namespace

class Camera::Device {
public:
    virtual ~Device() = default;
    virtual FrameRates frameRates(const CameraSetting& setting) const = 0;
    virtual bool configure(const CameraSetting& setting) = 0;
    // The next picture; null when there is none yet. False when the camera is gone.
    virtual bool take(std::shared_ptr<PixelBuffer>& picture, int64_t& time) = 0;
};

// A camera of Linux. Its library brings whatever the camera speaks into one format.
class Camera::Video4Linux : public Device {
public:
    // The number counts the devices that take pictures.
    static std::unique_ptr<Device> open(int number) {
        constexpr int kMostDevices = 64;
        for (int i = 0; i < kMostDevices; ++i) {
            const std::string path = "/dev/video" + std::to_string(i);
            auto camera = std::make_unique<Video4Linux>(path);
            if (camera->takesPictures() && number-- == 0) return camera;
        }
        return nullptr;
    }

    explicit Video4Linux(const std::string& path)
        : path_(path), file_(v4l2_open(path.c_str(), O_RDWR | O_NONBLOCK)) {}
    ~Video4Linux() override { close(); }

    FrameRates frameRates(const CameraSetting& setting) const override {
        FrameRates rates{1000, 0};
        v4l2_frmivalenum interval{};
        interval.pixel_format = V4L2_PIX_FMT_YUV420;
        interval.width = uint32_t(setting.width);
        interval.height = uint32_t(setting.height);
        for (; v4l2_ioctl(file_, VIDIOC_ENUM_FRAMEINTERVALS, &interval) == 0; ++interval.index) {
            const bool discrete = interval.type == V4L2_FRMIVAL_TYPE_DISCRETE;
            const v4l2_fract shortest = discrete ? interval.discrete : interval.stepwise.min;
            const v4l2_fract longest = discrete ? interval.discrete : interval.stepwise.max;
            rates.highest = std::max(rates.highest, ratePer(shortest));
            rates.lowest = std::min(rates.lowest, ratePer(longest));
        }
        return rates.highest > 0 ? rates : FrameRates{1, 30};
    }

    // What reads from a camera can't change its format: it is opened anew.
    bool configure(const CameraSetting& setting) override {
        close();
        file_ = v4l2_open(path_.c_str(), O_RDWR | O_NONBLOCK);
        v4l2_format format{};
        format.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
        format.fmt.pix.width = uint32_t(setting.width);
        format.fmt.pix.height = uint32_t(setting.height);
        format.fmt.pix.pixelformat = V4L2_PIX_FMT_YUV420;
        if (file_ < 0 || v4l2_ioctl(file_, VIDIOC_S_FMT, &format) != 0 ||
            format.fmt.pix.pixelformat != V4L2_PIX_FMT_YUV420)
            return false;
        width_ = int(format.fmt.pix.width) & ~1;
        height_ = int(format.fmt.pix.height) & ~1;
        rowBytes_ = std::max(int(format.fmt.pix.bytesperline), width_);
        planeRows_ = int(format.fmt.pix.height);
        data_.resize(std::max(size_t(format.fmt.pix.sizeimage),
                              size_t(rowBytes_) * size_t(planeRows_) * 3 / 2));
        v4l2_streamparm rate{};
        rate.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
        rate.parm.capture.timeperframe = {1, uint32_t(std::max(setting.frameRate, 1))};
        v4l2_ioctl(file_, VIDIOC_S_PARM, &rate);  // some cameras have one rate only
        return true;
    }

    bool take(std::shared_ptr<PixelBuffer>& picture, int64_t& time) override {
        const ssize_t bytes = v4l2_read(file_, data_.data(), data_.size());
        if (bytes < 0) return errno == EAGAIN || errno == EINTR;
        time = av_gettime_relative();
        const size_t luma = size_t(rowBytes_) * size_t(planeRows_);
        if (size_t(bytes) < luma * 3 / 2) return true;  // a damaged picture
        picture = PixelBuffer::create(PixelFormat::nv12Video, width_, height_);
        if (!picture) return true;
        const uint8_t* u = data_.data() + luma;
        libyuv::I420ToNV12(data_.data(), rowBytes_, u, rowBytes_ / 2, u + luma / 4, rowBytes_ / 2,
                           picture->data(0), int(picture->bytesPerRow(0)), picture->data(1),
                           int(picture->bytesPerRow(1)), width_, height_);
        return true;
    }

private:
    static int ratePer(v4l2_fract interval) {
        return int(interval.denominator / std::max(interval.numerator, 1U));
    }
    bool takesPictures() const {
        v4l2_capability capability{};
        return file_ >= 0 && v4l2_ioctl(file_, VIDIOC_QUERYCAP, &capability) == 0 &&
               (capability.device_caps & V4L2_CAP_VIDEO_CAPTURE);
    }
    void close() {
        if (file_ >= 0) v4l2_close(file_);
        file_ = -1;
    }

    const std::string path_;
    int file_;
    int width_ = 0;
    int height_ = 0;
    int rowBytes_ = 0;   // of brightness; of colours half as many
    int planeRows_ = 0;  // likewise
    std::vector<uint8_t> data_;
};

class Camera::TestPattern : public Device {
public:
    explicit TestPattern(Position position) : color_(position == kFront ? 160 : 96) {}

    FrameRates frameRates(const CameraSetting&) const override { return {}; }

    bool configure(const CameraSetting& setting) override {
        setting_ = setting;
        next_ = av_gettime_relative();
        return setting.width > 0 && setting.height > 0;
    }

    bool take(std::shared_ptr<PixelBuffer>& picture, int64_t& time) override {
        if (av_gettime_relative() < next_) return true;
        time = next_;
        next_ += 1000000 / std::clamp(setting_.frameRate, 1, FrameRates().highest);
        picture = PixelBuffer::create(PixelFormat::nv12Video, setting_.width, setting_.height);
        if (picture) draw(*picture, double(time % 1000000) / 1e6);
        return true;
    }

private:
    void draw(PixelBuffer& picture, double second) const {
        constexpr int kBlack = 16, kGrey = 110, kWhite = 235, kNoColor = 128;
        const int width = picture.width(), height = picture.height();
        const int square = std::min(width, height) / 4, bar = height / 8;
        for (int y = 0; y < height; ++y) {
            uint8_t* row = picture.data(0) + y * picture.bytesPerRow(0);
            const bool inBar = y >= height - bar;
            const int bright = inBar ? int(second * width) : y < square ? square : 0;
            std::memset(row, kWhite, size_t(bright));
            std::memset(row + bright, inBar ? kBlack : kGrey, size_t(width - bright));
        }
        for (int y = 0; y < picture.planeHeight(1); ++y) {
            uint8_t* row = picture.data(1) + y * picture.bytesPerRow(1);
            for (int x = 0; x + 1 < int(picture.bytesPerRow(1)); x += 2)
                row[x] = kNoColor, row[x + 1] = color_;
        }
    }

    const uint8_t color_;  // reddish or greenish
    CameraSetting setting_;
    int64_t next_ = 0;  // when a picture is due
};

std::unique_ptr<Camera> Camera::open(Position position) {
    std::unique_ptr<Device> device;
    if (testPattern)
        device = std::make_unique<TestPattern>(position);
    else
        device = Video4Linux::open(position == kFront ? 0 : 1);
    return device ? std::unique_ptr<Camera>(new Camera(std::move(device))) : nullptr;
}

void Camera::setTestPattern(bool on) {
    testPattern = on;
}

Camera::Camera(std::unique_ptr<Device> device) : device_(std::move(device)) {}

Camera::~Camera() {
    stop();
}

Camera::FrameRates Camera::frameRates(const CameraSetting& setting) const {
    return device_->frameRates(setting);
}

bool Camera::start(const CameraSetting& setting, Received received) {
    stop();
    if (!device_->configure(setting)) return false;
    running_ = true;
    thread_ = std::thread([this, received = std::move(received)] {
        while (running_) {
            std::shared_ptr<PixelBuffer> picture;
            int64_t time = 0;
            if (!device_->take(picture, time)) running_ = false;
            if (picture)
                received(picture, time);
            else
                std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
    });
    return true;
}

void Camera::stop() {
    running_ = false;
    if (thread_.joinable() && thread_.get_id() != std::this_thread::get_id()) thread_.join();
}

}  // namespace platform
