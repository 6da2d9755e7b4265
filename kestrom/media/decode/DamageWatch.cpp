#include "kestrom/media/decode/DamageWatch.h"

#include <cstdlib>
#include <utility>

#include "kestrom/media/demux/NalUnits.h"

namespace duzevuzuve {
namespace {

std::shared_ptr<const AVCodecParameters> copyOf(const AVCodecParameters& stream) {
    const std::shared_ptr<AVCodecParameters> copy(
        avcodec_parameters_alloc(),
        [](AVCodecParameters* each) { avcodec_parameters_free(&each); });
    avcodec_parameters_copy(copy.get(), &stream);
    return copy;
}

}  // namespace

DamageWatch::DamageWatch(const AVCodecParameters& pictures) : DamageWatch(copyOf(pictures)) {}

DamageWatch::DamageWatch(std::shared_ptr<const AVCodecParameters> pictures)
    : pictures_(std::move(pictures)), beginning_(*pictures_) {}

void DamageWatch::onPacket(const AVPacket& packet, int64_t us) {
    const bool lost = packet.flags & AV_PKT_FLAG_CORRUPT;
    if (lost && !afterLoss_) {
        began_ |= packets_ > wholeFrom_;  // though a decoder may have given nothing yet
        onFound(true, packetTime_);
        onFound(true, us);
    }
    if (lost) lost_ = us;
    afterLoss_ = lost;
    packetTime_ = us;
    if (!beginning_) return;
    // A decoder may give nothing more up to the next key frame.
    if (torn_ && us != INT64_MAX) damaged_ |= us - *torn_ > kLongestTear;
    const bool refersBack = beginning_->refersBack(packet) || !beginning_->hasKeyFrame();
    // No cut leaves such a packet. It may have been the key frame.
    if (refersBack && hasWrongLengths(*pictures_, packet)) {
        began_ = true;
        onFound(true, us);
    }
    if (refersBack)
        wholeFrom_ = INT64_MAX;
    else if (wholeFrom_ == INT64_MAX)
        wholeFrom_ = packets_;
    ++packets_;
}

void DamageWatch::onRead(bool damaged, int64_t us, int64_t packetUs) {
    // Behind a torn end, a decoder still gives some pictures, but for no packet. A damaged one may
    // be noticed twice: when it is decoded, and when it is shown.
    const bool isBehind = torn_ && packetUs != kUntold && packetUs > lost_;
    damaged_ |= beginning_ && isBehind && (patched_ || !damaged);
    began_ |= results_++ >= wholeFrom_;
    onFound(damaged, us);
    patched_ |= damaged && torn_;
}

void DamageWatch::onFound(bool damaged, int64_t us) {
    if (us != INT64_MIN && us != INT64_MAX) time_ = us;
    if (damaged && !failed_) failed_ = time_;
    whole_ |= !damaged;
    began_ |= whole_;
    if (began_ && damaged && !torn_) torn_ = time_;
    damaged_ |= torn_ && std::abs(time_ - *torn_) > kLongestTear;
}

void DamageWatch::onBegin() {
    if (failed_ && std::abs(time_ - *failed_) > kLongestTear) onEnd();
    const bool damaged = damaged_;
    *this = pictures_ ? DamageWatch(pictures_) : DamageWatch();
    damaged_ = damaged;
}

}  // namespace duzevuzuve
