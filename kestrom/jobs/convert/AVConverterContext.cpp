#include "kestrom/jobs/convert/AVConverterContext.h"

#include <algorithm>

namespace duzevuzuve {

bool AVConverterContext::readPacket() {
    if (pending_ || ended_) return pending_;
    failed_ = !converter_->readPkt(packet_.get(), pending_);
    ended_ = !pending_;
    if (ended_) return false;
    if (packet_->pts != AV_NOPTS_VALUE) packet_->pts += shift_;
    if (packet_->dts != AV_NOPTS_VALUE) packet_->dts += shift_;
    const int64_t duration = packet_->duration > 0 ? packet_->duration : defaultDuration_;
    // Packets come in the order of decoding; the last one may be shown before others.
    endPosition_ = std::max(endPosition_, packet_->pts + duration);
    return true;
}

}  // namespace duzevuzuve
