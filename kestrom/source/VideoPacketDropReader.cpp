/*
 * Thins out packets that follow each other faster than the output rate, without breaking the
 * decoding order. Packets come through nextPacket(), which times them in the clip, and are then
 * passed on, held back or thrown away with the held run. Once a held run is needed, releasing_
 * makes the next calls empty it from the front. A new seek or setting generation clears lastTime_,
 * which starts the spacing afresh.
 */
#include "kestrom/source/VideoPacketDropReader.h"

#include <utility>

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {
namespace {

void updateClipTime(AVPacketWithMetadata& packet, const AVPacketPtsInfo& info) {
    const AVPacket& p = *packet.packet;
    const int64_t raw = p.pts != AV_NOPTS_VALUE ? p.pts : p.dts;
    packet.clipTime =
        raw == AV_NOPTS_VALUE ? AV_NOPTS_VALUE : info.getStreamPtsFromRawPts(packet.wraps, raw);
}

}  // namespace

bool VideoPacketDropReader::readPacket(AVPacketWithMetadata& packet, AVPacketPtsInfo& info,
                                       int rate) {
    // At a rate of 30 the interval is 33333 us. After a packet at 0, one at 16667 is held; the
    // next at 33334 is far enough away, so both are given out in turn. Had a key frame come at
    // 20000 instead, the held one would be dropped and the key frame returned at once.
    const int64_t interval = rate > 0 ? AV_TIME_BASE / rate : 0;
    while (true) {
        if (releasing_ && !held_.empty() && !isOutdated(info)) return takeHeld(packet);
        const bool got = nextPacket(packet, info);
        // At the end the held packets still go out one by one; false comes when none is left.
        if (!got) return takeHeld(packet);
        if (held_.empty()) releasing_ = false;

        const bool otherPass = !held_.empty() && held_.back().wraps != packet.wraps;
        const bool beforeStart =
            avpacket_get_min_ts(packet.packet.get()) <= info.getAvailStartRawPts(packet.wraps);
        const bool untimed = packet.clipTime == AV_NOPTS_VALUE;
        const bool mustCome =
            releasing_ || otherPass || beforeStart || untimed || lastTime_ == AV_NOPTS_VALUE;
        if (mustCome && !held_.empty()) {
            // The packet is also the output, so it's put aside before takeHeld() writes over it.
            lookAhead_.push_front(std::move(packet));
            return takeHeld(packet);
        }
        if (!mustCome && packet.clipTime < lastTime_ + interval) {
            if (packet.packet->flags & AV_PKT_FLAG_KEY) {
                discardHeld();
                // lastTime_ stays, so the next packets are still measured from the one before this
                // key frame.
                return true;
            }
            held_.push_back(std::move(packet));
            continue;
        }
        if (!untimed) lastTime_ = packet.clipTime;
        if (held_.empty()) return true;
        held_.push_back(std::move(packet));
        return takeHeld(packet);
    }
}

bool VideoPacketDropReader::isOutdated(const AVPacketPtsInfo& info) const {
    return reader_.settingInfoChanged(info) || reader_.seekInfoChanged(AVMEDIA_TYPE_VIDEO, info);
}

bool VideoPacketDropReader::nextPacket(AVPacketWithMetadata& packet, AVPacketPtsInfo& info) {
    if (lookAhead_.empty() || isOutdated(info)) {
        const bool got = reader_.readPacket(AVMEDIA_TYPE_VIDEO, packet, info);
        if (std::exchange(seekGeneration_, info.seekGeneration) != info.seekGeneration) {
            if (!info.goesOn) {
                held_.clear();
                lookAhead_.clear();
                releasing_ = false;
            }
            lastTime_ = AV_NOPTS_VALUE;
        }
        if (std::exchange(settingGeneration_, info.settingGeneration) != info.settingGeneration) {
            // Waiting packets were timed by the old settings and couldn't be compared with new
            // ones.
            for (auto* list : {&held_, &lookAhead_}) {
                for (AVPacketWithMetadata& p : *list) updateClipTime(p, info);
            }
            lastTime_ = AV_NOPTS_VALUE;
        }
        if (got) updateClipTime(packet, info);
        if (lookAhead_.empty()) return got;
        // What was just read comes after all that waits, so it queues at the back.
        if (got) lookAhead_.push_back(std::move(packet));
    }
    packet = std::move(lookAhead_.front());
    lookAhead_.pop_front();
    return true;
}

bool VideoPacketDropReader::takeHeld(AVPacketWithMetadata& packet) {
    releasing_ = !held_.empty();
    if (held_.empty()) return false;
    packet = std::move(held_.front());
    held_.pop_front();
    return true;
}

void VideoPacketDropReader::discardHeld() {
    if (held_.empty()) return;
    av_log(nullptr, AV_LOG_WARNING, "VideoPacketDropReader discard packets from %f~%f, count=%d\n",
           held_.front().clipTime / 1e6, held_.back().clipTime / 1e6,
           static_cast<int>(held_.size()));
    held_.clear();
}

}  // namespace duzevuzuve
