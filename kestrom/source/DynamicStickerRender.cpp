#include "kestrom/source/DynamicStickerRender.h"

#include <libyuv.h>

#include <algorithm>
#include <utility>

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {
namespace {

// So that soft edges keep their colour when the picture is scaled.
void multiplyByAlpha(const AVFrame& image, AVFrame& copy) {
    libyuv::ARGBAttenuate(image.data[0], image.linesize[0], copy.data[0], copy.linesize[0],
                          image.width, image.height);
    av_dict_set(&copy.metadata, "premultiplied", "1", 0);
}

}  // namespace

DynamicStickerRender::DynamicStickerRender(std::shared_ptr<StreamingStates> states,
                                           const std::string& path, SourceType type)
    : CustomThread(true), states_(std::move(states)), path_(path), decoder_(path, type) {
    threadName_ = "dynAniDec";
    controller_.setStream(this);
    setSettingAttr({});
}

DynamicStickerRender::~DynamicStickerRender() {
    releaseHandleThread();
}

void DynamicStickerRender::getSourceRawAttribute(SourceRawAttribute& raw) const {
    raw.duration = decoder_.getDuration();
    raw.hasVideo = decoder_.valid();
    raw.video.size = decoder_.getSize();
}

void DynamicStickerRender::setSettingAttr(const SourceSettingAttribute& settings) {
    SourceSettingAttribute fitting = settings;
    fitting.trimRange = settings.getTrimRange(decoder_.getDuration());
    settings_.set(fitting);
}

void DynamicStickerRender::seekStream(const PlayPeriod& parent, const PlayPeriod& source,
                                      bool /*onRenderThread*/) {
    std::lock_guard lock(waitMutex_);
    ++seek_.generation;
    seek_.parentPeriod = parent;
    seek_.sourcePeriod = source;
    notify();
}

void DynamicStickerRender::switchStream(bool active, bool /*onRenderThread*/) {
    if (active) {
        startThread();
    } else {
        stopThread();
    }
}

void DynamicStickerRender::updateVideoTarget(const PlayPoint& sourcePoint,
                                             SourceVideoRenderTarget& target) {
    std::unique_lock lock(waitMutex_);
    const auto update = [&] {
        if (queue_.updateVideoTarget(sourcePoint, target)) notify();
    };
    update();
    if (target.needUpdate() && states_ && states_->compiling()) {
        wake_.wait_for(lock, std::chrono::milliseconds(20));
        update();
    }
}

void DynamicStickerRender::threadLoopInternal() {
    while (!isQuit()) {
        ++loopCount_;
        {
            std::unique_lock lock(waitMutex_);
            sleep(lock, [this] { return checkReadStateLocked(); });
            if (isQuit()) break;
            if (seekInfoChangedLocked()) updateSeekInfoLocked();
        }
        renderNextFrame();
    }
    postProcessor_.flush();
    std::lock_guard lock(waitMutex_);
    queue_.flushQueue();
}

bool DynamicStickerRender::checkReadStateLocked() const {
    return seekInfoChangedLocked() || (!queue_.isComplete() && queue_.hasAvailSpace());
}

void DynamicStickerRender::updateSeekInfoLocked() {
    queue_.flushQueue();
    queue_.pushQueue(seek_, nullptr, false);
    nextPts_ = seek_.sourcePeriod.start;
    // Behind its end a picture keeps its last frame.
    const SourceSettingAttribute settings = settings_.get();
    if (!settings.loop) nextPts_ = std::min(nextPts_, settings.trimRange.getDuration() - 1);
    postProcessor_.flush();
    av_log(nullptr, AV_LOG_INFO, "animateSticker seekTo %f\n", double(nextPts_) / 1e6);
}

// A seek into the middle of a frame shows it for the rest of its time only.
void DynamicStickerRender::renderNextFrame() {
    const SourceSettingAttribute settings = settings_.get();
    const AVTimeRange trim = settings.trimRange;
    const int64_t length = trim.getDuration();
    if (length <= 0 || (!settings.loop && nextPts_ >= length)) return pushQueue(nullptr);

    const int64_t time = trim.getStartUs() + nextPts_ % length;
    index_ = decoder_.findFrameIndexByTimeStamp(time);
    std::shared_ptr<AVFrame> image;
    const int result = decoder_.decodeAnimaImage(image, index_, [this] {
        std::lock_guard lock(waitMutex_);
        return isQuit() || seekInfoChangedLocked();
    });
    if (result == AVERROR_EXIT) return;
    const auto frame = result < 0 ? nullptr : decoder_.newCanvas();
    const int64_t end = std::min(decoder_.getFrameEnd(index_), trim.getEndUs());
    if (!frame) {
        nextPts_ += end - time;
        if (end < trim.getEndUs()) return;  // it begins with the first frame that is whole
        if (states_) {
            states_->mediaErrors().report(path_, "its pictures are damaged and can't be decoded");
        }
        return pushQueue(nullptr);
    }

    multiplyByAlpha(*image, *frame);
    frame->pts = nextPts_;
    avframe_set_raw_pts(frame.get(), time);
    nextPts_ += end - time;

    if (postProcessor_.checkPostProcessAttrFromRender(*this)) postProcessor_.updateResolution();
    const bool exporting = states_ && states_->compiling();  // which chooses among all frames
    postProcessor_.updateRate(exporting ? 0 : postProcessor_.attribute().outRate);
    if (settings.loop || nextPts_ < length) postProcessor_.addPktPts(nextPts_);
    postProcessor_.limitAndScale(frame.get(), this);
}

void DynamicStickerRender::pushQueue(AVSourceVideoQueue::ImagePtr image) {
    const bool complete = !image;
    std::lock_guard lock(waitMutex_);
    queue_.pushQueue(queue_.seek(), std::move(image), complete);
    notify();
}

void DynamicStickerRender::onAVStreamFilterReceived(AVStreamFilter* /*from*/, AVFrame* frame) {
    pushQueue(std::make_shared<Oriel::UxImageHolder>(
        std::make_shared<Oriel::UxAnimStickerImage>(avframe_new_move(frame), index_)));
}

}  // namespace duzevuzuve
