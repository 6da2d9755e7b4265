/*
 * Feeds packets to the device's session and hands its pictures out by their pts. The session's
 * callback appends to held_, from which recvInternal() takes the earliest once more than delay_
 * are held, or any that are left once the end was sent. The delay comes from the session or, where
 * that reports none, is learnt from the packets' times. A flush drops pictures and times but keeps
 * the delay.
 */
#include "kestrom/media/decode/VTBDecoder.h"

#include <algorithm>
#include <iterator>

#include "kestrom/core/PixelBufferFrame.h"
#include "kestrom/media/decode/HevcNalUnits.h"
#include "kestrom/media/filter/VTBFrame.h"

namespace duzevuzuve {

constexpr int kLongestDelay = 16;

bool VTBDecoder::openInternal() {
    session_ = platform::DecompressionSession::create(*stream_.codecpar, [this](Picture picture) {
        decoded_++;
        held_.push_back(std::move(picture));
    });
    if (!session_) return false;
    const int depth = session_->reorderDepth();
    delayKnown_ = depth >= 0;
    // An unknown depth is negative and becomes 0, from which learnDelay() can only raise it.
    delay_ = std::clamp(depth, 0, kLongestDelay);
    decoderName_ = "videotoolbox";
    software_ = false;
    return true;
}

void VTBDecoder::closeInternal() {
    flushInternal();
    session_.reset();
}

int VTBDecoder::flushInternal() {
    held_.clear();
    sentTimes_.clear();
    lastPts_ = AV_NOPTS_VALUE;
    decoded_ = 0;
    seenIdr_ = draining_ = false;
    return 0;
}

int VTBDecoder::sendInternal(const AVPacket* packet) {
    if (!session_) return AVERROR_EXTERNAL;
    // After the end was sent, packets are refused until flushInternal() clears draining_.
    if (draining_) return AVERROR_EOF;
    if (!packet || !packet->data) {
        draining_ = true;
        return 0;
    }
    if (packet->size <= 0) return AVERROR(EINVAL);
    if (!delayKnown_) learnDelay(packet->pts);
    if (isLeadingOnly(*packet)) return 0;
    return session_->decode(*packet) < 0 ? AVERROR_EXTERNAL : 0;
}

// As many pictures as were sent before one that is shown earlier have to be held back.
void VTBDecoder::learnDelay(int64_t pts) {
    // Times sent as 0, 160, 80, 40 give a delay of 1 at 80 and of 2 at 40, since 160 and 80 both
    // lie above it.
    const auto later = sentTimes_.upper_bound(pts);
    delay_ = std::clamp(int(std::distance(later, sentTimes_.end())), delay_, kLongestDelay);
    sentTimes_.insert(pts);
    // The smallest goes, as it is the least likely to lie above a time still to come.
    if (sentTimes_.size() > size_t(kLongestDelay)) sentTimes_.erase(sentTimes_.begin());
}

// After a start in the middle of a stream some pictures refer to others that were never decoded.
bool VTBDecoder::isLeadingOnly(const AVPacket& packet) {
    constexpr int kStart = 4;
    // An IDR ends the search, because pictures after it refer to nothing before it.
    if (stream_.codecpar->codec_id != AV_CODEC_ID_HEVC || decoded_ > kStart || seenIdr_)
        return false;
    const std::vector<int> types = hevcNalTypes(*stream_.codecpar, packet);
    seenIdr_ = std::any_of(types.begin(), types.end(), isHevcIdr);
    // Parameter sets, from type 32 up, don't count as slices, so they can't save a packet whose
    // slices are all RASL.
    return std::any_of(types.begin(), types.end(), isHevcRasl) &&
           std::none_of(types.begin(), types.end(),
                        [](int type) { return isHevcSlice(type) && !isHevcRasl(type); });
}

int VTBDecoder::recvInternal(AVFrame* frame) {
    if (!session_) return AVERROR_EXTERNAL;
    while (!held_.empty() && (draining_ || held_.size() > size_t(delay_))) {
        const auto next = std::min_element(
            held_.begin(), held_.end(), [](const auto& a, const auto& b) { return a.pts < b.pts; });
        const Picture picture = std::move(*next);
        held_.erase(next);
        // A picture with the same time as the last one still goes out; only an earlier one is
        // dropped, and the loop tries the next.
        if (lastPts_ != AV_NOPTS_VALUE && picture.pts < lastPts_) continue;  // too late to be shown
        lastPts_ = picture.pts;
        return deliver(picture, frame);
    }
    return draining_ ? AVERROR_EOF : AVERROR(EAGAIN);
}

int VTBDecoder::deliver(const Picture& picture, AVFrame* frame) const {
    const AVFramePtr hardware = newAVFrame();
    // If the caller wants memory, the device's buffer goes into a temporary frame, which is filled
    // in first and copied at the end.
    AVFrame* target = keepPixelBuffers_ ? frame : hardware.get();
    if (avframe_set_pixel_buffer(target, picture.buffer) < 0) return AVERROR_EXTERNAL;
    const platform::ColorAttachments& colors = picture.buffer->colors;
    target->color_primaries = AVColorPrimaries(colors.primaries);
    target->color_trc = AVColorTransferCharacteristic(colors.transfer);
    target->colorspace = AVColorSpace(colors.matrix);
    target->color_range = picture.buffer->fullRange() ? AVCOL_RANGE_JPEG : AVCOL_RANGE_MPEG;
    target->pts = picture.pts;
    target->pkt_duration = picture.duration;
    return keepPixelBuffers_ ? 0 : copyDataFromVTBFrame(frame, target);
}

}  // namespace duzevuzuve
