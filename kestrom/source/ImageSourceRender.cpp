#include "kestrom/source/ImageSourceRender.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/graphics/ImageIO.h"
#include "kestrom/source/ImageCache.h"

extern "C" {
#include <libavutil/time.h>
}

namespace duzevuzuve {
namespace {

// Decoding at a fraction of the size is faster and needs less memory.
int sampleSizeFor(KGL::Extent2D size, int renderWidth) {
    if (std::max(size.width, size.height) < 1280) return 1;
    const double ratio = static_cast<double>(size.width) / std::max(renderWidth, 4);
    const double whole = std::trunc(ratio);
    return static_cast<int>(std::clamp(whole + (ratio - whole > 0.7 ? 1 : 0), 1.0, 6.0));
}

}  // namespace

class ImageSourceRender::DecodeTask : public CustomTask {
public:
    DecodeTask(std::weak_ptr<ImageSourceRender> render, int request)
        : render_(std::move(render)), request_(request) {}

    void runTask() override {
        if (const auto render = render_.lock()) render->decodePicture(request_);
    }

private:
    const std::weak_ptr<ImageSourceRender> render_;
    const int request_;
};

ImageSourceRender::ImageSourceRender(const SourceRawAttribute& raw,
                                     std::weak_ptr<CustomTaskThread> tasks)
    : raw_(raw), tasks_(std::move(tasks)) {
    controller_.setStream(this);
}

void ImageSourceRender::switchStream(bool active, bool /*onRenderThread*/) {
    if (active && !image_ && !pendingTask_) {
        pendingTask_ = std::make_shared<DecodeTask>(sharedFrom(this), ++request_);
        if (const auto tasks = tasks_.lock()) tasks->queueTask(pendingTask_);
    } else if (!active && (image_ || pendingTask_)) {
        image_.reset();
        pendingTask_.reset();
        ++request_;
    }
}

void ImageSourceRender::onUpdateAttributeLocked(AttributeName name) {
    if (name == AttributeName::kVideoOutSize) image_.reset();
}

void ImageSourceRender::updateVideoTarget(const PlayPoint& sourcePoint,
                                          SourceVideoRenderTarget& target) {
    const ImagePtr image = getImage();
    const bool outdated = target.image() && target.image()->image != image;
    if (outdated) target.clear();  // made for another size
    if (!target.needUpdate(sourcePoint)) return;
    decodePicture(kAnyRequest);
    std::shared_lock lock(lock_);
    target.stored = stored_;
    target.updateImage(sourcePoint, image_);
}

void ImageSourceRender::decodePicture(int request) {
    std::lock_guard lock(decodeMutex_);
    if (request != kAnyRequest && request != request_) return;
    constexpr int64_t kPatienceUs = 1000000;
    const int64_t begin = av_gettime_relative();
    while (!raw_.path.empty() && !getImage()) {
        // While a file is being written, its version changes all the time.
        const bool last = av_gettime_relative() - begin > kPatienceUs;
        const std::string version = fileVersion(raw_.path);
        if (version == version_ && undecodable_) return;
        if (version != std::exchange(version_, version)) readStored();
        postProcessor_.checkPostProcessAttrFromRender(*this);
        const KGL::Extent2D size = postProcessor_.attribute().outSize;
        const ImagePtr image = decodePictureFor(size, version);
        undecodable_ = !image;
        if (undecodable_ && last) return;
        setImage(image);
        if (getRenderAttribute().outSize != size) setImage(nullptr);  // changed in the meantime
    }
}

// A photo editor may have cropped or turned it since the clip took it.
void ImageSourceRender::readStored() {
    SourceVideoRawAttribute stored = raw_.video;
    if (raw_.type != kSourceResImage) FoundImageExifInfo(raw_.path, stored);
    std::lock_guard lock(lock_);
    stored_ = stored;
}

ImageSourceRender::ImagePtr ImageSourceRender::decodePictureFor(KGL::Extent2D out,
                                                                const std::string& version) {
    constexpr int64_t kSlowUs = 100000;
    constexpr int64_t kSmallBytes = 5000;
    const int width = static_cast<int>(out.width && out.height ? out.width : stored_.size.width);

    const char* path = raw_.path.c_str();
    if (ImagePtr cached = GetImageCache().get(version)) {
        const double ratio = static_cast<double>(cached->width) / std::max(width, 4);
        if (ratio > 0.7 && ratio <= 1.5) {
            av_log(nullptr, AV_LOG_INFO, "cache hit decodePicture %s\n", path);
            return cached;
        }
    }

    av_log(nullptr, AV_LOG_INFO, "begin decodePicture\n");
    const int64_t begin = av_gettime_relative();
    ImagePtr image = doRealDecoding(width);
    const int64_t cost = av_gettime_relative() - begin;
    if (image && cost > kSlowUs && image->getByteCount() > kSmallBytes) {
        GetImageCache().put(version, image);
        av_log(nullptr, AV_LOG_INFO, "cache decodePicture %s, size =%llu, cacheSize=%llu\n", path,
               static_cast<unsigned long long>(image->getByteCount()),
               static_cast<unsigned long long>(GetImageCache().getSize()));
    }
    av_log(nullptr, AV_LOG_INFO, "end decodePicture %s cost %f\n", path, cost / 1e6);
    return image;
}

ImageSourceRender::ImagePtr ImageSourceRender::doRealDecoding(int renderWidth) {
    const AVFramePtr frame = newAVFrame();
    if (raw_.type == kSourceResImage) {
        loadResImage(frame.get(), raw_.path);
    } else {
        const int sampleSize = sampleSizeFor(stored_.size, renderWidth);
        av_log(nullptr, AV_LOG_INFO, "%s decodePicture inSampleSize %d\n", raw_.path.c_str(),
               sampleSize);
        decodeImage(frame.get(), raw_.path, sampleSize);
    }
    if (frame->width <= 0 || frame->height <= 0) return nullptr;

    frame->pts = 0;
    const KGL::Extent2D out = postProcessor_.attribute().outSize;
    av_log(nullptr, AV_LOG_INFO, "scaleImageLocked from %dx%d to %dx%d, format %s\n", frame->width,
           frame->height, out.width, out.height,
           av_get_pix_fmt_name(static_cast<AVPixelFormat>(frame->format)));
    postProcessor_.updateResolution();
    postProcessor_.scale(frame.get(), this);
    postProcessor_.flush();
    return std::exchange(scaled_, nullptr);
}

void ImageSourceRender::onAVStreamFilterReceived(AVStreamFilter* /*from*/, AVFrame* frame) {
    scaled_ = std::make_shared<Oriel::UxAVFrameImage>(avframe_new_move(frame));
    scaled_->nv12ToYuv420p();
}

void ImageSourceRender::setImage(ImagePtr image) {
    std::lock_guard lock(lock_);
    image_ = std::move(image);
}

ImageSourceRender::ImagePtr ImageSourceRender::getImage() const {
    std::shared_lock lock(lock_);
    return image_;
}

}  // namespace duzevuzuve
