#include "kestrom/jobs/frames/VideoFrameTsMgr.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {
namespace {

// Most packets of some programme streams have no time: they follow at the pace of the others.
class MissingTimes {
public:
    void add(AVPacket& packet) {
        const bool decoded = packet.dts != AV_NOPTS_VALUE, shown = packet.pts != AV_NOPTS_VALUE;
        if (next_ == AV_NOPTS_VALUE) {
            if (decoded && shown) delay_ = packet.pts - packet.dts;
        } else if (!decoded && !shown) {
            packet.dts = next_;
            packet.pts = next_ + delay_;
            packet.flags |= kPacketPtsGuessed;
        }
        if (packet.dts != AV_NOPTS_VALUE) next_ = packet.dts + packet.duration;
    }

private:
    int64_t next_ = AV_NOPTS_VALUE;
    int64_t delay_ = 0;  // from when the first picture is decoded until it is shown
};

}  // namespace

// Pictures that are shown before a key frame may follow it in the file, and need the pictures
// before it. So only the times tell the order, and from which key frame a picture can be reached.
bool VideoFrameTsMgr::extractTimeInfos(AVDemuxer& demuxer) {
    clear();
    demuxer.discardStream(true);
    if (demuxer.seekToUs(0) < 0) return false;
    int64_t keyTime = AV_NOPTS_VALUE;  // of a key frame that no visible picture has followed yet
    bool guessed = false;
    std::vector<int64_t> decodeTimes;
    MissingTimes missing;
    for (const AVPacketPtr packet = newAVPacket(); demuxer.read(packet.get(), false);
         av_packet_unref(packet.get())) {
        missing.add(*packet);
        const int64_t time = packet->pts != AV_NOPTS_VALUE ? packet->pts : packet->dts;
        if (packet->flags & AV_PKT_FLAG_KEY) keyTime = time;
        if (packet->flags & AV_PKT_FLAG_DISCARD) continue;
        if (keyTime != AV_NOPTS_VALUE)
            keyTimes.push_back(std::exchange(keyTime, int64_t{AV_NOPTS_VALUE}));
        frameTimes.push_back(time);
        decodeTimes.push_back(packet->dts);
        guessed = guessed || packet->flags & kPacketPtsGuessed;
    }
    std::ranges::sort(frameTimes);
    // Where the file tells only when pictures are decoded, they are shown at the same pace.
    if (guessed && !decodeTimes.empty()) {
        std::ranges::sort(decodeTimes);
        const int64_t delay = frameTimes[0] - decodeTimes[0];
        std::ranges::transform(decodeTimes, frameTimes.begin(),
                               [delay](int64_t time) { return time + delay; });
    }
    const auto fields = std::ranges::unique(frameTimes);  // the two halves of one picture
    frameTimes.erase(fields.begin(), fields.end());
    std::ranges::sort(keyTimes);
    for (const int64_t time : keyTimes)
        keyIndices.push_back(
            int32_t(std::ranges::lower_bound(frameTimes, time) - frameTimes.begin()));
    av_log(nullptr, AV_LOG_INFO, "VideoFrameReader: Extracted %zu frames, %zu keyframes\n",
           frameTimes.size(), keyIndices.size());
    return !frameTimes.empty();
}

int64_t VideoFrameTsMgr::getTimestampByIndex(int index) const {
    if (index >= 0 && size_t(index) < frameTimes.size()) return frameTimes[index];
    av_log(nullptr, AV_LOG_ERROR, "VideoFrameReader: Frame index %d out of bounds [0, %zu)\n",
           index, frameTimes.size());
    return AV_NOPTS_VALUE;
}

int VideoFrameTsMgr::getIndexByTimestamp(int64_t time) const {
    const auto after = std::ranges::lower_bound(frameTimes, time);
    const int index = int(after - frameTimes.begin());
    if (index == 0) return 0;
    const int64_t before = after[-1];
    return after == frameTimes.end() || time - before <= *after - time ? index - 1 : index;
}

int VideoFrameTsMgr::getNearestKeyframeIndex(int index) const {
    if (keyIndices.empty()) return 0;
    const auto after = std::ranges::upper_bound(keyIndices, index);
    return after == keyIndices.begin() ? *after : after[-1];
}

}  // namespace duzevuzuve
