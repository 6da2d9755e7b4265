#include "kestrom/media/demux/MediaEnd.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/FFmpegUtils.h"
#include "platform/MediaFile.h"

extern "C" {
#include <libavutil/avstring.h>
}

namespace {

struct ContextCloser {
    void operator()(AVFormatContext* context) const { avformat_close_input(&context); }
};
using ContextPtr = std::unique_ptr<AVFormatContext, ContextCloser>;

ContextPtr openFile(const std::string& path) {
    AVFormatContext* context = nullptr;
    platform::openMediaFile(&context, path);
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

int64_t readToEnd(AVFormatContext* context, int fewestPackets) {
    int64_t end = AV_NOPTS_VALUE;
    int count = 0;
    const AVPacketPtr packet = newAVPacket();
    for (; av_read_frame(context, packet.get()) >= 0; av_packet_unref(packet.get())) {
        const AVStream* stream = context->streams[packet->stream_index];
        const AVMediaType type = stream->codecpar->codec_type;
        if (type != AVMEDIA_TYPE_AUDIO && type != AVMEDIA_TYPE_VIDEO) continue;
        ++count;
        // Raw sound has no times: its packets follow one another.
        int64_t time = packet->pts != AV_NOPTS_VALUE ? packet->pts : packet->dts;
        time = time != AV_NOPTS_VALUE ? stream_time_us(time, stream) : std::max<int64_t>(end, 0);
        end = std::max(end, time + stream_time_us(packet->duration, stream));
    }
    return count >= fewestPackets ? end : AV_NOPTS_VALUE;
}

}  // namespace

int64_t findMediaEnd(const std::string& path) {
    ContextPtr context = openFile(path);
    if (!context) return AV_NOPTS_VALUE;
    if (!av_match_name("matroska", context->iformat->name)) {
        avformat_find_stream_info(context.get(), nullptr);  // tells how long packets last
        return readToEnd(context.get(), 2);                 // a photo has no length
    }
    int64_t end = AV_NOPTS_VALUE;
    for (int64_t place = avio_size(context->pb); place > 0 && end == AV_NOPTS_VALUE;) {
        context = openFile(path);
        if (!context) break;
        place = findClusterBefore(context->pb, place);
        // The reader has taken the first cluster's id and expects what follows on it.
        avformat_seek_file(context.get(), -1, INT64_MIN, place + std::size(kClusterId), INT64_MAX,
                           AVSEEK_FLAG_BYTE);
        end = readToEnd(context.get(), 1);
    }
    return end;
}
