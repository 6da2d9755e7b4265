/*
 * Picks the decoded frames that the clip shows, gives them stream time, has them limited and
 * scaled, and queues them for the render thread. decPkt() notes each packet before it is decoded,
 * so that the stash knows which frames to expect. A frame then comes through onDecodedDataRecvCB()
 * to handOn(), which drops it, stashes it or renders it; the post-processor returns it to
 * onAVStreamFilterReceived(), which queues it. recent_ keeps frames for seeks that go on without a
 * new start. queue_ and its lateness figures are shared under waitMutex_.
 */
#include "kestrom/source/AVSourceVideoRender.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/media/decode/VTBDecoder.h"

extern "C" {
#include <libavutil/time.h>
}

namespace duzevuzuve {
namespace {

std::shared_ptr<Oriel::UxImageHolder> wrapperFrame(AVFrame* frame) {
    return std::make_shared<Oriel::UxImageHolder>(
        std::make_shared<Oriel::UxAVFrameImage>(avframe_new_move(frame)));
}

}  // namespace

AVSourceVideoRender::AVSourceVideoRender(AVSourceContext context, const SourceVideoRender& parent,
                                         Threading threading)
    : AVSourceCommonRender(std::move(context), AVMEDIA_TYPE_VIDEO, threading),
      parent_(parent),
      dropReader_(*context_.reader) {}

AVSourceVideoRender::~AVSourceVideoRender() {
    // The thread calls this class's overrides and uses its members, so it must end before they are
    // destroyed.
    releaseHandleThread();
}

void AVSourceVideoRender::updateVideoTarget(const PlayPoint& sourcePoint,
                                            SourceVideoRenderTarget& target) {
    updateTarget(target, [&] { return queue_.updateVideoTarget(sourcePoint, target); });
    // Takes waitMutex_ itself, so it has to wait until updateTarget() has let go of it.
    checkDecLatencyOverflow();
}

bool AVSourceVideoRender::standsStill() {
    if (!context_.states || !context_.states->preview()) return false;
    std::lock_guard lock(waitMutex_);
    return !context_.states->playing() || queue_.isComplete();
}

// A decoder that can't keep up in hardware is replaced for good.
void AVSourceVideoRender::checkDecLatencyOverflow() {
    constexpr int64_t kMostLateImages = 100;
    constexpr int64_t kMostLateUs = 300000;
    if (forceSoftware_ || !context_.states || context_.states->compiling()) return;
    std::lock_guard lock(waitMutex_);
    const int64_t late = std::abs(queue_.meanLateUs());
    // Both limits must be passed: 101 pictures in a row with a mean of 400 ms force software, with
    // 250 ms they don't. decodePacket() makes the change at its next packet.
    if (queue_.lateCount() <= kMostLateImages || late <= kMostLateUs) return;
    forceSoftware_ = true;
    av_log(nullptr, AV_LOG_ERROR, "Force %s switch to sw dec because latencyOverflow (%f,%d)\n",
           context_.reader->getSourceRawAttribute().path.c_str(), queue_.meanLateUs() / 1e6,
           static_cast<int>(queue_.lateCount()));
}

void AVSourceVideoRender::doRenderEvent(RenderEvent event) {
    switch (event) {
        case RenderEvent::kUpdate:
            postProcessor_.updateResolution();
            postProcessor_.updateRate(outRate());
            break;
        case RenderEvent::kFlush:
        case RenderEvent::kDelete: {
            // A seek that goes on keeps the recent frames, because goOn() hands them out right
            // after this event.
            if (event == RenderEvent::kDelete || !ptsInfo_.goesOn) recent_.reset();
            resetRenderContext();
            std::lock_guard lock(waitMutex_);
            queue_.flushQueue();
            break;
        }
        case RenderEvent::kEndOfStream:
            // No later frame will replace the stashed one now. It goes before the completing push,
            // behind which the queue refuses pictures.
            renderStashFrame();
            pushVideoQueue(nullptr, true);
            break;
        case RenderEvent::kLoopSwitch:
            // The stashed frame belongs to the pass that ends, and the reset below would lose it.
            // wrapsTaken_ still names that pass, so a short loop is completed at the end of its
            // second pass at the earliest.
            renderStashFrame();
            // A loop too short to keep up with isn't worth decoding again and again.
            if (wrapsTaken_ >= 1 && picturesInPass() < 15) pushVideoQueue(nullptr, true);
            resetRenderContext();
            recent_.reset();
            break;
    }
}

// Those that a preview leaves out, too: it repeats what the export repeats. Where the first one
// lasts longer than the others, more have come than its length tells.
int64_t AVSourceVideoRender::picturesInPass() const {
    const int64_t each = packet_.packet->duration;
    const int64_t pass = ptsInfo_.settings.get().trimRange.getDuration();
    // Rounded to the nearest: a pass of 390000 us with 40000 each gives 410000 / 40000 = 10, not
    // 9.
    return each > 0 ? std::max(delivered_, (pass + each / 2) / each) : delivered_;
}

void AVSourceVideoRender::resetRenderContext() {
    postProcessor_.flush(ptsInfo_.seek.sourcePeriod.start);
    stash_.reset();
    delivered_ = dropped_ = 0;
    contextStart_ = av_gettime_relative();
    firstFrameDecoded_ = rendered_ = false;
}

bool AVSourceVideoRender::checkRenderAttribute() {
    return postProcessor_.checkPostProcessAttrFromRender(parent_);
}

// An export chooses among all frames.
int AVSourceVideoRender::outRate() const {
    const bool exporting = context_.states && context_.states->compiling();
    return exporting ? 0 : postProcessor_.attribute().outRate;
}

// A still preview keeps some of the last frames: the next seeks of a slow drag mostly lead there.
size_t AVSourceVideoRender::mostKeptFrames() const {
    constexpr size_t kPixels = 12 * 1920 * 1080;
    if (!context_.states || !context_.states->preview() || context_.states->playing()) return 0;
    const KGL::Extent2D size = context_.reader->getSourceRawAttribute().video.size;
    // A 1920x1080 source keeps 12 frames, 3840x2160 would get 3 and is raised to 4, 1280x720 would
    // get 27 and is held to 16. The inner max avoids a division by zero when the size is unknown.
    return std::clamp<size_t>(kPixels / std::max<size_t>(size_t{size.width} * size.height, 1), 4,
                              16);
}

bool AVSourceVideoRender::readPacket() {
    ptsInfo_.reachable = recent_.begin();
    // While frames are kept for the next seeks, the rate passed is 0, as in an export.
    return dropReader_.readPacket(packet_, ptsInfo_, mostKeptFrames() > 0 ? 0 : outRate());
}

std::shared_ptr<AVStreamDecoder> AVSourceVideoRender::createHwDecoder(
    const AVStreamParameters& params) {
    // Frames that were sent to the old decoder won't come out of the new one.
    recent_.reset();
    if (postProcessor_.attribute().softDecode) return createSoftDecoder(params);
    auto decoder = std::make_shared<VTBDecoder>(true);
    return decoder->open(params) ? decoder : nullptr;
}

std::shared_ptr<AVStreamDecoder> AVSourceVideoRender::createSoftDecoder(
    const AVStreamParameters& params) {
    recent_.reset();
    constexpr int64_t kSmallPicture = 1151999;  // pixels
    int threads = postProcessor_.attribute().decoderThreads;
    const bool small = int64_t{params.codecpar->width} * params.codecpar->height <= kSmallPicture;
    // 1280x720 is small and gets 3 threads unless 1 or 2 are set; 1920x1080 keeps its setting, and
    // 0 leaves the decoder's default.
    if (small && threads != 1 && threads != 2) threads = 3;
    AVStreamParameters withThreads(params);
    if (threads > 0) av_dict_set_int(&withThreads.options, "threads", threads, 0);
    return AVSourceCommonRender::createSoftDecoder(withThreads);
}

int AVSourceVideoRender::decPkt(const AVPacket* packet) {
    if (!packet) {
        renderStashFrame();
    } else if (packet->pts != AV_NOPTS_VALUE) {
        const int64_t start = ptsInfo_.getAvailStartRawPts(packet_.wraps);
        expectFrame(packet->pts);
        // So many of the frames before the target may be wanted next.
        const int64_t kept = int64_t(mostKeptFrames()) * packet->duration;
        // With a start at 1000000 us and 12 kept frames of 40000, only packets before 520000 can
        // be spared, and only once the stash has no use for them.
        const bool spared = stash_.isOutdated(packet->pts) && packet->pts + kept < start;
        if (decoder()) decoder()->spareUnreferenced(spared);
        // Between the last one and a key frame, some may have been left out.
        if (kept == 0 && packet->flags & AV_PKT_FLAG_KEY) recent_.onLost(packet->pts - 1);
        if (spared)
            recent_.onLost(packet->pts);
        else
            recent_.onSent(packet->pts);
        // The pts alone doesn't release the stash: with reordered frames, a later packet may still
        // have an earlier pts, though not one below its dts.
        if (packet->pts >= start) {
            postProcessor_.addPktPts(packet_.clipTime);
            // Every frame from here on is at or after the target.
            if (packet->dts != AV_NOPTS_VALUE && packet->dts >= start) renderStashFrame();
        }
    }
    return AVSourceCommonRender::decPkt(packet);
}

void AVSourceVideoRender::expectFrame(int64_t pts) {
    // A frame right at the target is itself what the target shows, unless it is cut off.
    const int64_t last = ptsInfo_.getAvailStartRawPts(packet_.wraps) + StashFrameMgr::kToleranceUs;
    if (pts <= last && pts < ptsInfo_.getAvailEndRawPts()) dropped_ += stash_.expect(pts);
}

// A seek that waits makes the rest of the packet in hand worthless.
bool AVSourceVideoRender::onDecoderCallerExit() {
    return AVSourceCommonRender::onDecoderCallerExit() ||
           context_.reader->seekInfoChanged(AVMEDIA_TYPE_VIDEO, ptsInfo_);
}

void AVSourceVideoRender::onDecodedDataRecvCB(AVFrame* frame) {
    AVSourceCommonRender::onDecodedDataRecvCB(frame);
    // Comes before handOn(), which may replace the raw time of the frame by its stream time; a
    // later goOn() needs the raw one.
    recent_.onReceived(*frame, mostKeptFrames());
    if (!std::exchange(firstFrameDecoded_, true)) {
        av_log(nullptr, AV_LOG_INFO, "%s first video frame decoded, cost = %f, pts = %f\n",
               context_.reader->getSourceRawAttribute().path.c_str(),
               (av_gettime_relative() - contextStart_) / 1e6, frame->pts / 1e6);
    }
    handOn(frame);
}

void AVSourceVideoRender::goOn() {
    // The stash first learns what the decoder still holds, then gets the kept frames. Those are
    // cloned, since handOn() changes what it is given and the next seek may want them again.
    for (const int64_t pts : recent_.underWay()) expectFrame(pts);
    for (const AVFramePtr& frame : recent_.frames())
        handOn(AVFramePtr(av_frame_clone(frame.get())).get());
}

void AVSourceVideoRender::handOn(AVFrame* frame) {
    if (frame->pts != AV_NOPTS_VALUE) {
        // First: a target may lie behind it. A part without a picture shows the next one.
        if (frame->pts >= ptsInfo_.getAvailEndRawPts() && (rendered_ || stash_.hasFrame())) {
            ++dropped_;
            return;
        }
        // Only the first pass stashes. With a start at 990 ms, the frame at 960 is stashed, and
        // the one at 1000 first brings out what the stash holds, then follows itself.
        if (frame->pts < ptsInfo_.getAvailStartRawPts(wrapsTaken_)) {
            dropped_ += wrapsTaken_ == 0 ? stash_.stash(frame) : 1;
            return;
        }
        renderStashFrame();
    }
    renderVideoFrame(frame);
}

void AVSourceVideoRender::renderStashFrame() {
    if (const AVFramePtr frame = stash_.take()) renderVideoFrame(frame.get());
}

void AVSourceVideoRender::renderVideoFrame(AVFrame* frame) {
    rendered_ = true;
    // The raw time is saved before pts is overwritten with the stream time of the pass.
    avframe_set_raw_pts(frame, frame->pts);
    if (frame->pts != AV_NOPTS_VALUE) {
        frame->pts = ptsInfo_.getStreamPtsFromRawPts(wrapsTaken_, frame->pts);
    }
    postProcessor_.limitAndScale(frame, this);
}

void AVSourceVideoRender::onAVStreamFilterReceived(AVStreamFilter* /*from*/, AVFrame* frame) {
    if (delivered_++ == 0) {
        av_log(nullptr, AV_LOG_INFO, "%s first video frame avail, droped_frames=%d, cost = %f\n",
               context_.reader->getSourceRawAttribute().path.c_str(), static_cast<int>(dropped_),
               (av_gettime_relative() - contextStart_) / 1e6);
    }
    pushVideoQueue(wrapperFrame(frame), false);
}

void AVSourceVideoRender::pushVideoQueue(AVSourceVideoQueue::ImagePtr image, bool complete) {
    std::lock_guard lock(waitMutex_);
    queue_.pushQueue(seekTaken_, std::move(image), complete);
    // Set for a null picture, too, so that sound waiting for this period isn't held up when no
    // picture comes.
    if (context_.videoPeriod) *context_.videoPeriod = seekTaken_.parentPeriod.serial;
    notify();
}

}  // namespace duzevuzuve
