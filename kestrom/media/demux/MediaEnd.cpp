#include "kestrom/media/demux/MediaEnd.h"

#include <algorithm>
#include <memory>
#include <string_view>
#include <vector>

#include "kestrom/core/AVPtr.h"

namespace {

struct ContextCloser {
    void operator()(AVFormatContext* context) const { avformat_close_input(&context); }
};
using ContextPtr = std::unique_ptr<AVFormatContext, ContextCloser>;

// A second reader, so that the first one's place and index stay as they are.
ContextPtr openAgain(const AVFormatContext& file) {
    AVFormatContext* context = nullptr;
    avformat_open_input(&context, file.url, file.iformat, nullptr);
    return ContextPtr(context);
}

constexpr uint8_t kClusterId[] = {0x1F, 0x43, 0xB6, 0x75};

// The place of the last cluster that begins before another place; 0 when there is none.
int64_t findClusterBefore(AVIOContext* io, int64_t before) {
    constexpr int64_t kPiece = 1 << 20;
    std::vector<uint8_t> bytes;
    while (before > 0) {
        const int64_t start = std::max<int64_t>(before - kPiece, 0);
        bytes.resize(size_t(before - start) + std::size(kClusterId) - 1);
        avio_seek(io, start, SEEK_SET);
        bytes.resize(std::max(avio_read(io, bytes.data(), int(bytes.size())), 0));
        const auto found =
            std::find_end(bytes.begin(), bytes.end(), std::begin(kClusterId), std::end(kClusterId));
        if (found != bytes.end()) return start + (found - bytes.begin());
        before = start;
    }
    return 0;
}

int64_t readToEnd(AVFormatContext* context) {
    int64_t end = AV_NOPTS_VALUE;
    const AVPacketPtr packet = newAVPacket();
    for (; av_read_frame(context, packet.get()) >= 0; av_packet_unref(packet.get())) {
        const AVStream* stream = context->streams[packet->stream_index];
        const AVMediaType type = stream->codecpar->codec_type;
        if (type != AVMEDIA_TYPE_AUDIO && type != AVMEDIA_TYPE_VIDEO) continue;
        // Raw sound has no times: its packets follow one another.
        int64_t time = packet->pts != AV_NOPTS_VALUE ? packet->pts : packet->dts;
        time = time != AV_NOPTS_VALUE ? av_rescale_q(time, stream->time_base, AV_TIME_BASE_Q)
                                      : std::max<int64_t>(end, 0);
        end =
            std::max(end, time + av_rescale_q(packet->duration, stream->time_base, AV_TIME_BASE_Q));
    }
    return end;
}

}  // namespace

int64_t findMediaEnd(const AVFormatContext& file) {
    const bool matroska = std::string_view(file.iformat->name).starts_with("matroska");
    int64_t cluster = file.pb ? avio_size(file.pb) : 0;
    int64_t end = AV_NOPTS_VALUE;
    do {
        const ContextPtr context = openAgain(file);
        if (!context) break;
        if (matroska) {
            cluster = findClusterBefore(context->pb, cluster);
            // The reader has taken the first cluster's id and expects what follows on it.
            avformat_seek_file(context.get(), -1, INT64_MIN, cluster + std::size(kClusterId),
                               INT64_MAX, AVSEEK_FLAG_BYTE);
        } else {
            avformat_find_stream_info(context.get(), nullptr);  // tells how long packets last
        }
        end = readToEnd(context.get());
    } while (matroska && cluster > 0 && end == AV_NOPTS_VALUE);
    return end;
}
