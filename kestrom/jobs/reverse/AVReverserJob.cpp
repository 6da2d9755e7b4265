#include "kestrom/jobs/reverse/AVReverserJob.h"

#include <algorithm>
#include <filesystem>
#include <ranges>

#include "kestrom/core/EngineError.h"
#include "kestrom/jobs/FrameEncoder.h"

namespace duzevuzuve {

AVReverserJob::AVReverserJob(const JobInput& input, const AVTimeRange& range,
                             const std::string& outputPath, const Shared& shared)
    : VideoHandlerCommon(input),
      range_(range),
      outputPath_(outputPath),
      shared_(shared),
      muxer_(outputPath),
      waiting_(std::filesystem::path(outputPath).parent_path().string(), shared.room),
      next_(waiting_.folder(), shared.room) {
    convertFps_ = false;  // see readFrame()
    repeatLast_ = false;  // see findLength()
}

std::string AVReverserJob::run() {
    const bool complete = reverse();
    encoder_.reset();
    const int closed = muxer_.close();
    if (complete && closed < 0) fail(describeError(closed));
    return error_;
}

bool AVReverserJob::reverse() {
    std::vector<int64_t> keyTimes;
    if (!openReader(shared_.cancel) || !reader_->findKeyFrameTimes(range_, keyTimes))
        return fail("it can't be read as a film");
    const float sourceFps = input_.info.frameRate;
    thins_ = sourceFps > float(maxFps_) + 0.5F;
    fps_ = thins_ || sourceFps < 0.5F ? float(outFps_) : sourceFps;
    constexpr float kLongestBatch = 600;
    const int batch = int(std::clamp(shared_.setting.gopsec, 1.0F, kLongestBatch) * float(outFps_));
    const int64_t end = std::min(range_.getEndUs(), input_.getRealEnd());
    // Where times are a guess, they may come out differently after a jump.
    const bool exact = mediaInfo_AllPicturesTimed(input_.info);
    constexpr int64_t kLongest = 1'250'000;  // 230 MB of 1080p60
    pieces_ = planReversal({range_.getStartUs(), end}, keyTimes, batch * frameDuration(),
                           exact ? kLongest : INT64_MAX);
    // A film may go on after the end that it tells.
    for (ReversalPiece& piece : pieces_)
        if (piece.end == end) piece.end = range_.getEndUs();
    if (!beginReading(0)) return false;
    while (reading_ < pieces_.size()) {
        while (!readAll_)
            if (!readAhead()) return false;
        const ReversalPiece& piece = pieces_[reading_];
        std::swap(waiting_, next_);
        if (!beginReading(reading_ + 1) || !encodePiece(piece)) return false;
        shared_.onProgress(std::min(piece.end, end) - piece.start);
    }
    if (encoder_) encoder_->encodeEOF(this);
    arriving_ = batches_.size();
    keepLastLength();
    return error_.empty() && writeSegment();
}

// Pieces that follow one another in the film, too, are read at one go.
bool AVReverserJob::beginReading(size_t piece) {
    reading_ = piece;
    readAll_ = piece == pieces_.size();
    if (readAll_ || followsOn(piece)) return true;
    following_.reset();
    // A picture that stands where others begin comes with the piece before.
    const int64_t start = pieces_[piece].start;
    const bool oldest = start == input_.trim.getStartUs();
    return reader_->prepareReader({start, input_.trim.getEndUs()}, oldest) ||
           fail("it can't be read");
}

bool AVReverserJob::followsOn(size_t piece) const {
    return piece > 0 && piece < pieces_.size() && pieces_[piece].start == pieces_[piece - 1].end;
}

// One picture more for the next piece, unless that is complete.
bool AVReverserJob::readAhead() {
    if (readAll_) return true;
    if (!picture_ && !readFrame(picture_)) return false;
    if (picture_ && picture_->pts < pieces_[reading_].end) {
        next_.push(std::move(picture_));
    } else {
        readAll_ = true;
        if (!followsOn(reading_ + 1)) picture_.reset();
    }
    return true;
}

// With the time that it stands. Where a film is too fast for the output, the last of the pictures
// that share a place there.
bool AVReverserJob::readFrame(std::shared_ptr<AVFrame>& frame) {
    do {
        frame = std::move(following_);
        if (!reader_->read(following_)) return fail("it can't be read to its end");
    } while (following_ && (!frame || (thins_ && placeOf(*frame) == placeOf(*following_))));
    if (!frame) return true;
    const int64_t length = findLength(*frame);
    if (frame->width != outWidth_ || frame->height != outHeight_) {
        AVFrame* scaled = doFrameScale(frame.get());
        if (!scaled) return fail("a picture can't be scaled");
        frame.reset(av_frame_clone(scaled), AVFrameDeleter());
    }
    if (frame->format == AV_PIX_FMT_YUVA420P) frame->format = AV_PIX_FMT_YUV420P;  // H.264 has none
    frame->pkt_duration = length;
    return true;
}

// Half a picture of the film away from the borders, for times are rounded.
int64_t AVReverserJob::placeOf(const AVFrame& frame) const {
    return int64_t((double(frame.pts) / AV_TIME_BASE + 0.5 / input_.info.frameRate) * fps_);
}

// Until the next picture, or the end of what is asked for, which may lie behind the pictures. Not
// all films tell their own.
int64_t AVReverserJob::findLength(const AVFrame& frame) const {
    if (following_) return std::max<int64_t>(following_->pts - frame.pts, 0);
    const int64_t asked = input_.trim.getEndUs();
    if (asked != INT64_MAX) return asked - frame.pts;
    const int64_t length = mediaInfo_PicturesEnd(input_.info) - frame.pts;
    // What is told may be a little wrong, which would show in quick films.
    return length > 0 && std::max(length, frameDuration()) > kLongPictureUs ? length
                                                                            : frameDuration();
}

bool AVReverserJob::encodePiece(const ReversalPiece& piece) {
    const bool empty = !batches_.empty() && batches_.back().sourceEnd == AV_NOPTS_VALUE;
    if (piece.beginsBatch && !empty) batches_.emplace_back();
    batches_.back().beginsSegment |= piece.beginsSegment;
    while (waiting_.size() > 0) {
        const std::shared_ptr<AVFrame> frame = waiting_.pop();
        if (!frame) return fail("pictures that had to wait on the disk are lost");
        Batch& batch = batches_.back();
        const bool first = batch.sourceEnd == AV_NOPTS_VALUE;
        if (first) {
            batch.sourceEnd = frame->pts + frame->pkt_duration;
            batch.encoderPts = encoder_ ? encoderPts_ + frameDuration() : 0;
        }
        // Files with odd times have pictures that are shown together.
        const int64_t rising = first ? batch.encoderPts : encoderPts_ + 1000;
        const int64_t end = frame->pts + frame->pkt_duration;
        frame->pts = encoderPts_ = std::max(batch.encoderPts + batch.sourceEnd - end, rising);
        batch.lastLength = end - range_.getStartUs();
        frame->pict_type = first ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
        if (!encode(frame.get()) || !readAhead()) return false;
    }
    return true;
}

bool AVReverserJob::encode(AVFrame* frame) {
    if (!encoder_) {
        VideoEncSetting setting = shared_.setting;
        setting.framerate = int(std::lround(fps_));
        setting.forceIdr = true;
        encoder_ = openFrameEncoder(setting, *frame, VideoOrientation(input_.info.rotation));
    }
    return (encoder_ && encoder_->encodePushRecv(frame, this) >= 0 && error_.empty()) ||
           fail("it can't be encoded");
}

void AVReverserJob::onEncodedDataRecvCB(AVPacket* packet) {
    const size_t next = arriving_ + 1;
    if (next < batches_.size() && packet->pts >= batches_[next].encoderPts) {
        arriving_ = next;
        if (batches_[next].beginsSegment) writeSegment();
    }
    batches_[arriving_].packets.emplace_back(av_packet_clone(packet));
}

// The output ends with the film's oldest picture, of which the encoder knows only when it begins.
void AVReverserJob::keepLastLength() {
    const auto last =
        std::ranges::find_if(batches_, [](auto& each) { return !each.packets.empty(); });
    if (last == batches_.end()) return;
    const auto shown = [](const AVPacketPtr& packet) { return packet->pts; };
    (*std::ranges::max_element(last->packets, {}, shown))->duration = last->lastLength;
}

// The batches whose packets have all arrived.
bool AVReverserJob::writeSegment() {
    const auto end = batches_.begin() + std::ptrdiff_t(arriving_);
    for (const Batch& batch : std::ranges::subrange(batches_.begin(), end) | std::views::reverse) {
        if (batch.packets.empty()) continue;
        if (newestEnd_ == AV_NOPTS_VALUE) newestEnd_ = batch.sourceEnd;
        const int64_t shift = newestEnd_ - batch.sourceEnd - batch.encoderPts;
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
    batches_.erase(batches_.begin(), end);
    arriving_ = 0;
    return true;
}

// Keeps the first reason.
bool AVReverserJob::fail(const std::string& reason) {
    if (error_.empty()) error_ = input_.path + ": " + reason;
    return false;
}

}  // namespace duzevuzuve
