#include "kestrom/jobs/thumbnails/KeyTimes.h"

#include <algorithm>

#include "kestrom/core/AVPtr.h"

namespace duzevuzuve {
namespace {

const AVStream* findVideo(const AVDemuxer& demuxer) {
    AVFormatContext* context = demuxer.formatContext();
    if (!context || !demuxer.hasStream(false) || !demuxer.pieces().empty()) return nullptr;
    const int index = av_find_best_stream(context, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    return index < 0 ? nullptr : context->streams[index];
}

int64_t toUs(int64_t time, const AVStream& stream) {
    return av_rescale_q(time, stream.time_base, AV_TIME_BASE_Q);
}

// Whether the index goes on to the end. Where it has a gap, the film only wasn't read there yet.
bool isComplete(const AVStream& stream, int64_t duration) {
    constexpr int64_t kWidestGap = 20000000;  // us
    if (stream.nb_index_entries == 0) return false;
    if (stream.duration > 0) duration = toUs(stream.duration, stream);
    const int64_t first = stream.index_entries[0].timestamp;
    int64_t reached = 0;
    for (int i = 0; i < stream.nb_index_entries; ++i) {
        const int64_t time = toUs(stream.index_entries[i].timestamp - first, stream);
        if (time - reached > kWidestGap) return false;
        reached = time;
    }
    return duration - reached <= kWidestGap;
}

// The times of the key frame at or before a time.
bool readKeyFrame(AVDemuxer& demuxer, int64_t time, int64_t& decoded, int64_t& shown) {
    const AVPacketPtr packet = newAVPacket();
    if (demuxer.seekToUs(time) < 0 || !demuxer.read(packet.get(), false)) return false;
    decoded = packet->dts;
    shown = packet->pts;
    return decoded != AV_NOPTS_VALUE && shown != AV_NOPTS_VALUE;
}

}  // namespace

bool readIndexedKeyTimes(AVDemuxer& demuxer, std::vector<int64_t>& out) {
    out.clear();
    demuxer.discardStream(true);
    const AVStream* video = findVideo(demuxer);
    // Some containers read their index only for a seek.
    int64_t decoded = 0, shown = 0;
    if (!video || !readKeyFrame(demuxer, demuxer.duration() / 2, decoded, shown)) return false;
    const int64_t delay = shown - decoded;  // what is shown before a key frame adds to it
    if (!readKeyFrame(demuxer, 0, decoded, shown) || !isComplete(*video, demuxer.duration()))
        return false;

    for (int i = 0; i < video->nb_index_entries; ++i) {
        const AVIndexEntry& entry = video->index_entries[i];
        if (!(entry.flags & AVINDEX_KEYFRAME) || entry.flags & AVINDEX_DISCARD_FRAME) continue;
        const int64_t sinceFirst =
            toUs(entry.timestamp - video->index_entries[0].timestamp, *video);
        out.push_back(out.empty() ? shown
                                  : decoded + sinceFirst + std::max(delay, shown - decoded));
    }
    return !out.empty();
}

}  // namespace duzevuzuve
