/*
 * Finds out how long media lasts where the header can't be relied on, and whether a file was cut
 * off. One way is to walk from box to box and see whether the last one ends where the file does;
 * if it doesn't, the length that the header still promises can be read. The other way is to
 * measure: from the last cluster of a Matroska file, from a few places of a long raw stream, or
 * else from all packets. Lengths are in microseconds. The functions that take a path open readers
 * of their own, so they don't disturb one that the caller has.
 */
#include "kestrom/media/demux/MediaEnd.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <memory>
#include <span>
#include <vector>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/FFmpegUtils.h"

extern "C" {
#include <libavutil/avstring.h>
#include <libavutil/intreadwrite.h>
}

namespace {

struct ContextCloser {
    void operator()(AVFormatContext* context) const { avformat_close_input(&context); }
};
using ContextPtr = std::unique_ptr<AVFormatContext, ContextCloser>;

// The result code isn't passed on: callers check for null.
ContextPtr openFile(const std::string& path, const platform::FilePart& part) {
    AVFormatContext* context = nullptr;
    platform::openMediaFile(&context, path, part);
    return ContextPtr(context);
}

constexpr uint8_t kClusterId[] = {0x1F, 0x43, 0xB6, 0x75};

// The place of the last cluster that begins before another place; 0 when there is none.
int64_t findClusterBefore(AVIOContext* io, int64_t before) {
    constexpr int64_t kPiece = 1 << 20;
    std::vector<uint8_t> bytes;
    while (before > 0) {
        const int64_t start = std::max<int64_t>(before - kPiece, 0);
        // Reads three bytes more than the piece, so that an id across the border of two pieces is
        // found. One that begins right at the end of the range stays incomplete and isn't taken,
        // so the result is always less than the place that was given.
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
    // This is the smallest number there is, so the first packet's end replaces it in the
    // comparison below.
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
        // Three packets of 20 ms without times thus end at 20, 40 and 60 ms.
        time = time != AV_NOPTS_VALUE ? stream_time_us(time, stream) : std::max<int64_t>(end, 0);
        end = std::max(end, time + stream_time_us(packet->duration, stream));
    }
    // With too few packets the end is unknown, not 0.
    return count >= fewestPackets ? end : AV_NOPTS_VALUE;
}

// Of sound that keeps its bit rate, as several places of the file tell; else AV_NOPTS_VALUE.
int64_t findSteadyEnd(AVFormatContext* context, int64_t begin) {
    // Behind a jump it may take some bytes to find where frames begin.
    constexpr int64_t kSkipped = 1 << 14, kMeasured = 1 << 16;
    constexpr int kPlaces = 5;
    constexpr double kRounding = 0.001;
    const int64_t size = avio_size(context->pb);
    const AVPacketPtr packet = newAVPacket();
    int64_t allBytes = 0, allTime = 0, frame = 1;
    for (int i = 0; i < kPlaces; ++i) {
        // Rounded down to whole frames behind the header, so that a reader which takes frames by
        // their place doesn't begin inside one. With a header of 6 bytes, frames of 32 and a size
        // of 5,000,106, the second place is 1,000,020 rounded to 1,000,000, plus 6.
        const int64_t place = begin + (size - begin) * i / kPlaces / frame * frame;
        if (i > 0) avformat_seek_file(context, -1, INT64_MIN, place, INT64_MAX, AVSEEK_FLAG_BYTE);
        int64_t bytes = 0, time = 0, skipped = 0;
        for (; bytes < kMeasured && av_read_frame(context, packet.get()) >= 0;
             av_packet_unref(packet.get())) {
            // These packets count neither as bytes nor as time, at the first place too, so that
            // the places are measured alike.
            if (skipped < kSkipped) {
                skipped += packet->size;
                continue;
            }
            frame = std::max(packet->size, 1);
            bytes += packet->size;
            time += stream_time_us(packet->duration, context->streams[0]);
        }
        // Nothing could be measured here, or packets don't tell how long they last. This also
        // keeps the divisions below from having 0 as divisor.
        if (time <= 0) return AV_NOPTS_VALUE;
        allBytes += bytes;
        allTime += time;
        // Compares the time per byte at this place with the average so far, this place included.
        // If 64 KiB last 4.096 s at the first place and 4.2 s at the second, the ratio is about
        // 1.0125, which is too far from 1.
        if (std::abs(double(time) * allBytes / (double(allTime) * bytes) - 1) > kRounding)
            return AV_NOPTS_VALUE;
    }
    const int64_t measured = av_rescale(size, allTime, allBytes);
    // At 44.1 kHz some frames are a little larger, which the codec's own rate allows for.
    const int64_t rate = context->streams[0]->codecpar->bit_rate;
    // 5,000,000 bytes at 128,000 bits a second make 312.5 s. This is preferred if the measured
    // length differs by less than a thousandth, here about 0.3 s.
    const int64_t told = rate > 0 ? av_rescale(size, 8 * AV_TIME_BASE, rate) : 0;
    return std::abs(double(told - measured)) < double(measured) * kRounding ? told : measured;
}

// Raw MPEG pictures come in groups: the number of the first one, by the group's time code, and how
// many there are.
struct PictureGroup {
    int64_t first = 0;
    int count = 0;
};

// Those that begin in a piece of the file.
std::vector<PictureGroup> readGroups(AVIOContext* io, int64_t place, int size, int rate) {
    std::vector<uint8_t> bytes(size);
    avio_seek(io, place, SEEK_SET);
    bytes.resize(std::max(avio_read(io, bytes.data(), size), 0));
    std::vector<PictureGroup> groups;
    // A start code takes four bytes, and the four behind it are read as well, hence the 8.
    for (size_t i = 0; i + 8 <= bytes.size(); ++i) {
        if (bytes[i] || bytes[i + 1] || bytes[i + 2] != 1) continue;
        const uint32_t bits = AV_RB32(&bytes[i + 4]);
        if (bytes[i + 3] == 0xB8) {  // a group's header
            const int64_t minutes = (bits >> 26 & 31) * 60 + (bits >> 20 & 63);
            const int64_t seconds = minutes * 60 + (bits >> 13 & 63);
            // At 29.97 pictures a second, time codes may leave out two numbers a minute.
            const int64_t leftOut = bits >> 31 ? 2 * (minutes - minutes / 10) : 0;
            // With numbers left out, a time code of ten minutes at a rounded rate of 30 gives
            // 18,000 - 2 * (10 - 1) = 17,982, which is what 29.97 pictures a second come to.
            groups.push_back({seconds * rate + (bits >> 7 & 63) - leftOut});
        } else if (bytes[i + 3] == 0 && !groups.empty()) {  // a picture's
            // The upper ten bits are the picture's place in its group by the order of showing,
            // from 0. Pictures are stored in another order, so the highest number counts and not
            // the last: 14 means 15 pictures. Those ahead of the first group header are passed
            // over.
            groups.back().count = std::max(groups.back().count, int(bits >> 22) + 1);
        }
    }
    return groups;
}

// By the time codes, where those rise all through the file; else AV_NOPTS_VALUE.
int64_t findCodedEnd(AVFormatContext* context) {
    constexpr int kPiece = 1 << 18, kLastPiece = 1 << 21;
    constexpr int kPieces = 4;
    const AVRational rate = context->streams[0]->avg_frame_rate;
    if (rate.num <= 0 || rate.den <= 0) return AV_NOPTS_VALUE;
    const int64_t size = avio_size(context->pb);
    int64_t start = 0, end = 0;
    // Four pieces at the quarters of the file and a larger one at its end, which has to contain a
    // group. The caller lets only files of at least 4 MiB through, so the last piece can't start
    // below 0.
    for (int i = 0; i <= kPieces; ++i) {
        const bool last = i == kPieces;
        const auto groups = readGroups(context->pb, last ? size - kLastPiece : size * i / kPieces,
                                       last ? kLastPiece : kPiece, int(std::lround(av_q2d(rate))));
        if (groups.empty() && i > 0 && !last) continue;  // a long group
        // A group that begins before the end of an earlier one shows that the time codes start
        // anew somewhere, and then their difference says nothing about the length.
        if (groups.empty() || (i > 0 && groups.back().first < end)) return AV_NOPTS_VALUE;
        if (i == 0) start = groups.front().first;
        end = groups.back().first + groups.back().count;
    }
    // Time codes needn't begin at 0: from picture 90,000 to 105,000 at 25 a second, the film lasts
    // 600 s.
    return av_rescale_q(end - start, av_inv_q(rate), AV_TIME_BASE_Q);
}

// From a few places of a long file whose packets have no times.
int64_t findEndByPlaces(const std::string& path, const platform::FilePart& part,
                        const AVFormatContext* opened) {
    constexpr int64_t kLong = 1 << 22;
    const char* format = opened->iformat->name;
    const bool pictures = av_match_name(format, "mpegvideo");
    if (!pictures && !av_match_name(format, "amr,amrnb,amrwb,ac3,eac3")) return AV_NOPTS_VALUE;
    // A second reader, as the search jumps about, while the caller may still have to read its own
    // from the beginning.
    const ContextPtr context = openFile(path, part);
    if (!context || avio_size(context->pb) < kLong) return AV_NOPTS_VALUE;
    const int64_t begin = avio_tell(context->pb);  // behind the header
    context->probesize = 1 << 19;
    if (avformat_find_stream_info(context.get(), nullptr) < 0) return AV_NOPTS_VALUE;
    return pictures ? findCodedEnd(context.get()) : findSteadyEnd(context.get(), begin);
}

// Each moves behind the box that begins at the place.
enum class Box { kWhole, kNone, kOpen };  // kOpen: others may have followed

Box skipMovieBox(AVIOContext* io, int64_t& place) {
    int64_t size = avio_rb32(io);
    const uint32_t type = avio_rb32(io);
    // A size of 1 says that the real one follows in 64 bits.
    if (size == 1) size = int64_t(avio_rb64(io));
    place = av_sat_add64(place, size);
    // A size of 0 means that the box goes on to the end of the file. Neither this nor a fragment
    // tells whether more was to come.
    if (size == 0 || type == MKBETAG('m', 'o', 'o', 'f')) return Box::kOpen;
    return size >= 8 ? Box::kWhole : Box::kNone;
}

// The first halves of their names.
constexpr uint64_t kAsfProperties = 0x11CFA9478CABDCA1, kAsfPackets = 0x11CF668E75B22636;

Box skipAsfObject(AVIOContext* io, int64_t& place) {
    constexpr int64_t kNoPackets = 50;  // says a film that is still recorded
    const uint64_t name = avio_rl64(io);
    avio_skip(io, 8);
    // Name and size take 16 and 8 bytes, and the size includes them; therefore less than 24 can't
    // be an object.
    const auto size = int64_t(avio_rl64(io));
    place = av_sat_add64(place, size);
    if (name == kAsfPackets && size <= kNoPackets) return Box::kOpen;
    return size >= 24 ? Box::kWhole : Box::kNone;
}

constexpr uint32_t kWavSound = MKTAG('d', 'a', 't', 'a');

// Goes into the one or more parts of a film.
Box skipAviChunk(AVIOContext* io, int64_t& place) {
    const uint32_t type = avio_rl32(io), size = avio_rl32(io);
    const bool part = type == MKTAG('R', 'I', 'F', 'F');
    // Chunks are padded to even sizes: one of 5 bytes takes 8 + 5 + 1 = 14. Of the outer one just
    // the 12 bytes of its header are passed, so that the next step meets the first chunk inside.
    place += part ? 12 : 8 + int64_t{size} + size % 2;
    const bool recorded = size == 0 || size == UINT32_MAX;  // still
    if (recorded && (part || type == MKTAG('L', 'I', 'S', 'T'))) return Box::kOpen;
    // Reading beyond the end gives zeros, as does a file that was filled up with them.
    return type != 0 ? Box::kWhole : Box::kNone;
}

// Writers that don't know the length yet put in one of many large numbers.
Box skipWavChunk(AVIOContext* io, int64_t& place) {
    constexpr uint32_t kUnknown = 0x7FFFF000;
    const uint32_t type = avio_rl32(io), size = avio_rl32(io);
    const bool file = type == MKTAG('R', 'I', 'F', 'F');
    place += file ? 12 : 8 + int64_t{size} + size % 2;
    // An empty chunk is normal, except for the sound and the file itself, whose sizes are filled
    // in at the end of a recording.
    if (size >= kUnknown || (size == 0 && (file || type == kWavSound))) return Box::kOpen;
    return type != 0 ? Box::kWhole : Box::kNone;
}

// Goes into the one that holds all others.
Box skipMatroskaElement(AVIOContext* io, int64_t& place) {
    constexpr uint32_t kSegment = 0x18538067;
    constexpr uint32_t kShort[] = {0xEC, 0xBF};
    uint32_t id = avio_r8(io);
    if (id >> 4 == 1)
        id = id << 24 | avio_rb24(io);
    else if (std::ranges::find(kShort, id) == std::end(kShort))
        return Box::kNone;
    // The zero bits ahead of the first 1 tell how many more bytes the size has, and that 1 isn't
    // part of the number: 0x40 0x02 has one more byte and means 2.
    const int first = avio_r8(io), more = std::countl_zero(uint8_t(first));
    int64_t size = first & (0x7F >> more);
    for (int i = 0; i < more; ++i) size = size << 8 | avio_r8(io);
    place = avio_tell(io) + (id == kSegment ? 0 : size);
    // Must come before the next line: with 8 more bytes, its shift would overflow.
    if (first == 0) return Box::kNone;
    // A size whose bits are all 1 is unknown, such as 127 in a single byte.
    return size == (int64_t{1} << 7 * (more + 1)) - 1 ? Box::kOpen : Box::kWhole;
}

// The functions expect the reader to stand at the place they are given. They may leave it
// anywhere, so whoever calls them seeks before each step.
constexpr struct {
    const char* container;
    Box (*skip)(AVIOContext*, int64_t&);
} kBoxes[] = {{"mov", skipMovieBox},
              {"avi", skipAviChunk},
              {"asf", skipAsfObject},
              {"wav", skipWavChunk},
              {"matroska", skipMatroskaElement}};

int64_t readAsfLength(AVIOContext* io) {
    constexpr int64_t kFirst = 30, kLength = 64, kDelay = 80;
    for (int64_t place = kFirst, next = place;; place = next) {
        avio_seek(io, place, SEEK_SET);
        // Gives up with 0 when the objects end before the one with the length was met.
        if (skipAsfObject(io, next) != Box::kWhole || avio_feof(io)) return 0;
        avio_seek(io, place, SEEK_SET);
        if (avio_rl64(io) != kAsfProperties) continue;
        avio_seek(io, place + kLength, SEEK_SET);
        // Length and delay have different units: 1,250,000,000 tenths of a microsecond are 125 s,
        // and a delay of 5000 ms, which the length includes, leaves 120 s.
        const auto length = int64_t(avio_rl64(io) / 10);
        avio_seek(io, place + kDelay, SEEK_SET);
        return length - int64_t(avio_rl64(io)) * 1000;
    }
}

// Of plain samples: for others, the reader believes the header anyway.
int64_t readWavLength(AVIOContext* io, const AVCodecParameters& sound) {
    // The bits of one sample of all channels; 0 for codecs without a fixed size, which skips the
    // loop. Stereo with 16 bits has 32, so at 44.1 kHz 176,400,000 bytes last 1000 s.
    const int bits = av_get_exact_bits_per_sample(sound.codec_id) * sound.channels;
    for (int64_t place = 0, next = 0; bits > 0 && sound.sample_rate > 0; place = next) {
        avio_seek(io, place, SEEK_SET);
        if (skipWavChunk(io, next) != Box::kWhole || avio_feof(io)) break;
        avio_seek(io, place, SEEK_SET);
        if (avio_rl32(io) == kWavSound)
            return av_rescale(avio_rl32(io), 8 * AV_TIME_BASE, int64_t{bits} * sound.sample_rate);
    }
    return 0;
}

}  // namespace

// Empty if it can't be told: the file doesn't open, its container isn't in the table, or a box is
// open-ended.
std::optional<bool> isWholeFile(const std::string& path, const platform::FilePart& part) {
    const ContextPtr context = openFile(path, part);
    if (!context) return {};
    for (const auto& each : kBoxes) {
        if (!av_match_name(each.container, context->iformat->name)) continue;
        const int64_t size = avio_size(context->pb);
        int64_t place = 0;
        // Ends for certain, since a whole box moves the place on by at least its header.
        while (place >= 0 && place < size) {
            avio_seek(context->pb, place, SEEK_SET);
            const Box box = each.skip(context->pb, place);
            if (box == Box::kOpen) return {};
            if (box == Box::kNone) return false;
        }
        // A box that promises more than there is leads beyond the end: 1000 bytes in a file of 900
        // mean that it was cut.
        return place == size;
    }
    return {};
}

int64_t findLostLength(const std::string& path, const platform::FilePart& part) {
    const ContextPtr context = openFile(path, part);
    // Where it can't be told whether the file is whole, it is taken as such, so 0 stands for both.
    if (!context || isWholeFile(path, part).value_or(true)) return 0;
    if (av_match_name("asf", context->iformat->name)) return readAsfLength(context->pb);
    if (av_match_name("wav", context->iformat->name))
        return readWavLength(context->pb, *context->streams[0]->codecpar);
    // The number of frames is taken as a time in the stream's units, which fits where a frame
    // lasts one unit: 250 frames of 1/25 s are 10 s.
    int64_t length = 0;
    for (const AVStream* stream : std::span(context->streams, context->nb_streams))
        length = std::max(length, stream_time_us(stream->nb_frames, stream));
    return length;
}

int64_t findMediaEnd(const std::string& path, const platform::FilePart& part) {
    ContextPtr context = openFile(path, part);
    if (!context) return AV_NOPTS_VALUE;
    if (!av_match_name("matroska", context->iformat->name)) {
        // Tried first, as it spares reading a long file through. If the places don't agree, all
        // packets are read after all.
        const int64_t end = findEndByPlaces(path, part, context.get());
        if (end != AV_NOPTS_VALUE) return end;
        avformat_find_stream_info(context.get(), nullptr);  // tells how long packets last
        return readToEnd(context.get(), 2);                 // a photo has no length
    }
    int64_t end = AV_NOPTS_VALUE;
    // Goes back cluster by cluster until one yields a packet of sound or picture, as the last may
    // be cut off, or its id may be other data that happens to look the same. The place gets
    // smaller each time, so the search ends. Each round takes a new reader, because the one before
    // has already read to the end.
    for (int64_t place = avio_size(context->pb); place > 0 && end == AV_NOPTS_VALUE;) {
        context = openFile(path, part);
        if (!context) break;
        place = findClusterBefore(context->pb, place);
        // The reader has taken the first cluster's id and expects what follows on it.
        avformat_seek_file(context.get(), -1, INT64_MIN, place + std::size(kClusterId), INT64_MAX,
                           AVSEEK_FLAG_BYTE);
        end = readToEnd(context.get(), 1);
    }
    return end;
}
