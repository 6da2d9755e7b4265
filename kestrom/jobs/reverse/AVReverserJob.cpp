#include "kestrom/jobs/reverse/AVReverserJob.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <ranges>

#include "kestrom/core/EngineError.h"
#include "kestrom/jobs/FrameEncoder.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kSegment = 20000000;

// Where the segment begins that reaches to `end`: at a key frame, if there is one early enough.
int64_t findSegmentStart(const std::vector<int64_t>& keyTimes, int64_t start, int64_t end) {
    const int64_t latest = std::max(end - kSegment, start);
    const auto after = std::ranges::upper_bound(keyTimes, latest);
    return after == keyTimes.begin() ? latest : std::max(after[-1], start);
}

}  // namespace

AVReverserJob::AVReverserJob(const JobInput& input, const VideoEncSetting& setting,
                             const std::string& outputPath, const Callbacks& callbacks)
    : VideoHandlerCommon(input),
      setting_(setting),
      outputPath_(outputPath),
      callbacks_(callbacks),
      muxer_(outputPath),
      waiting_(std::filesystem::path(outputPath).parent_path().string()),
      next_(waiting_.folder()) {
    input_.checkInput();
    convertFps_ = input_.info.frameRate > float(maxFps_) + 0.5F;  // else every picture counts
}

std::string AVReverserJob::run() {
    const bool complete = reverse();
    encoder_.reset();
    const int closed = muxer_.close();
    if (complete && newestPts_ == AV_NOPTS_VALUE)
        fail("there is no picture in the range");
    else if (complete && closed < 0)
        fail(describeError(closed));
    return error_;
}

bool AVReverserJob::reverse() {
    std::vector<int64_t> keyTimes;
    if (!openReader(callbacks_.cancel) || !reader_->findKeyFrameTimes(input_.trim, keyTimes))
        return fail("it can't be read as a film");
    const int64_t start = input_.trim.getStartUs();
    int64_t end = input_.trim.getEndUs();
    while (end > start) {
        const int64_t from = findSegmentStart(keyTimes, start, std::min(end, input_.getRealEnd()));
        if (!reverseSegment({from, end})) return false;
        end = from;
    }
    return true;
}

bool AVReverserJob::reverseSegment(const AVTimeRange& range) {
    if (!reader_->prepareReader(range)) return fail("it can't be read");
    encoder_.reset();
    encoderPts_ = 0;
    batches_.clear();
    arriving_ = 0;
    constexpr float kLongestBatch = 600;
    batchSize_ = size_t(std::clamp(setting_.gopsec, 1.0F, kLongestBatch) * float(outFps_));
    readAll_ = false;

    const int64_t before = input_.getRealEnd() - std::min(range.getEndUs(), input_.getRealEnd());
    while (!readAll_ && next_.size() < batchSize_)
        if (!readAhead()) return false;
    while (next_.size() > 0) {
        std::swap(waiting_, next_);
        const int64_t newest = waiting_.top().pts;
        if (!encodeBatch()) return false;
        advance(before + newest - range.getStartUs());
    }
    if (encoder_) encoder_->encodeEOF(this);
    advance(input_.getRealEnd() - range.getStartUs());
    return writeSegment();
}

// One picture more for the next batch, unless that is complete.
bool AVReverserJob::readAhead() {
    if (readAll_ || next_.size() == batchSize_) return true;
    std::shared_ptr<AVFrame> frame;
    if (!readFrame(frame)) return false;
    readAll_ = !frame;
    if (frame) next_.push(std::move(frame));
    return true;
}

bool AVReverserJob::readFrame(std::shared_ptr<AVFrame>& frame) {
    if (!reader_->read(frame)) return fail("it can't be read to its end");
    if (!frame) return true;
    if (frame->width != outWidth_ || frame->height != outHeight_) {
        AVFrame* scaled = doFrameScale(frame.get());
        if (!scaled) return fail("a picture can't be scaled");
        frame.reset(av_frame_clone(scaled), AVFrameDeleter());
    }
    if (frame->format == AV_PIX_FMT_YUVA420P) frame->format = AV_PIX_FMT_YUV420P;  // H.264 has none
    return true;
}

// The pictures that wait, the newest first.
bool AVReverserJob::encodeBatch() {
    const int64_t frameDuration = AV_TIME_BASE / outFps_;
    const int64_t sourcePts = waiting_.top().pts;
    const int64_t start = encoder_ ? encoderPts_ + frameDuration : 0;
    batches_.push_back({sourcePts, start, {}});
    for (bool first = true; waiting_.size() > 0; first = false) {
        const std::shared_ptr<AVFrame> frame = waiting_.pop();
        if (!frame) return fail("pictures that had to wait on the disk are lost");
        // Files with odd times have pictures that are shown together.
        const int64_t rising = first ? start : encoderPts_ + 1000;
        frame->pts = encoderPts_ = std::max(start + sourcePts - frame->pts, rising);
        frame->pict_type = first ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
        if (!encode(frame.get()) || !readAhead()) return false;
    }
    return true;
}

bool AVReverserJob::encode(AVFrame* frame) {
    if (!encoder_) {
        VideoEncSetting setting = setting_;
        // Also says how long the last picture is shown: as long as the source's, so that a time
        // counted from one end of either film shows the same picture.
        const int fps = int(std::lround(input_.info.frameRate));
        setting.framerate = fps > 0 && !convertFps_ ? fps : outFps_;
        setting.forceIdr = true;
        encoder_ = openFrameEncoder(setting, *frame, VideoOrientation(input_.info.rotation));
    }
    return (encoder_ && encoder_->encodePushRecv(frame, this) >= 0) || fail("it can't be encoded");
}

void AVReverserJob::onEncodedDataRecvCB(AVPacket* packet) {
    if (arriving_ + 1 < batches_.size() && packet->pts >= batches_[arriving_ + 1].encoderPts)
        ++arriving_;
    batches_[arriving_].packets.emplace_back(av_packet_clone(packet));
}

bool AVReverserJob::writeSegment() {
    for (const Batch& batch : std::views::reverse(batches_)) {
        if (newestPts_ == AV_NOPTS_VALUE) newestPts_ = batch.sourcePts;
        const int64_t shift = newestPts_ - batch.sourcePts - batch.encoderPts;
        for (const AVPacketPtr& packet : batch.packets) {
            packet->pts += shift;
            packet->dts += shift;
            if (!muxer_.prepared() &&
                !(muxer_.prepare(encoder_->getStreamParameters()) && muxer_.start()))
                return fail("the output can't be begun");
            if (const int status = muxer_.write(packet.get(), 0); status < 0)
                return fail(describeError(status));
        }
    }
    return true;
}

void AVReverserJob::advance(int64_t position) {
    callbacks_.onProgress(position - position_);
    position_ = position;
}

// Keeps the first reason.
bool AVReverserJob::fail(const std::string& reason) {
    if (error_.empty()) error_ = input_.path + ": " + reason;
    return false;
}

}  // namespace duzevuzuve
