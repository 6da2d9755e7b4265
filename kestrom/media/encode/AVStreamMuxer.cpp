/*
 * Builds an output context with one stream per parameter set, writes the header, then passes
 * packets through an optional bitstream filter and a repair of their decoding times into
 * libavformat's interleaving writer. The calls must run in the order prepare(), start(), write(),
 * close(), and assertions guard the first three. Failures along the way meet in error_, which
 * keeps the first one until the next successful allocation in prepare(). close() also serves as
 * the cleanup for a failed prepare() or start(), and started_ tells it whether there is a header
 * that needs a trailer.
 */
#include "kestrom/media/encode/AVStreamMuxer.h"

#include <algorithm>
#include <utility>

extern "C" {
#include <libavutil/display.h>
}

#include "kestrom/core/Assert.h"
#include "kestrom/core/EngineError.h"
#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {
namespace {

void videostream_set_rotate(AVStream* stream, VideoOrientation orientation) {
    const int degrees = 90 * int(orientation);
    constexpr int matrixSize = 9 * sizeof(int32_t);
    // The stream owns this memory. If it can't be had, the rotation is still written as the
    // metadata tag below.
    uint8_t* matrix = av_stream_new_side_data(stream, AV_PKT_DATA_DISPLAYMATRIX, matrixSize);
    if (matrix) av_display_rotation_set(reinterpret_cast<int32_t*>(matrix), degrees);
    av_dict_set_int(&stream->metadata, "rotate", degrees, 0);
}

// For 40, 45 and 42 the inner values are min(40, 45) = 40 and min(45, 42) = 42, and the larger,
// 42, is the middle one.
int64_t median(int64_t a, int64_t b, int64_t c) {
    return std::max(std::min(a, b), std::min(std::max(a, b), c));
}

}  // namespace

AVStreamMuxer::AVStreamMuxer(std::string path, std::string formatName)
    : path_(std::move(path)), formatName_(std::move(formatName)) {}

// The result of close() is lost here, so a caller who must know whether the file is complete
// closes it beforehand.
AVStreamMuxer::~AVStreamMuxer() {
    close();
}

bool AVStreamMuxer::prepare(const AVStreamParameters& stream, const std::string& bsf) {
    return prepare(std::vector{stream}, {bsf});
}

bool AVStreamMuxer::prepare(const AVStreamParameters& first, const std::string& bsf,
                            const AVStreamParameters& second, const std::string& bsf2) {
    return prepare(std::vector{first, second}, {bsf, bsf2});
}

bool AVStreamMuxer::prepare(const std::vector<AVStreamParameters>& streams,
                            const std::vector<std::string>& bsfs) {
    KESTROM_ASSERT(!context_ && !path_.empty());
    KESTROM_ASSERT(streams.size() == bsfs.size());
    AVFormatContext* context = nullptr;
    const char* format = formatName_.empty() ? nullptr : formatName_.c_str();
    const int status = avformat_alloc_output_context2(&context, nullptr, format, path_.c_str());
    if (status < 0) {
        av_log(nullptr, AV_LOG_ERROR, "%s prepare error: %s\n", path_.c_str(),
               avErrorString(status).c_str());
        error_ = status;
        return false;
    }
    context_.reset(context);
    // A muxer whose earlier attempt failed may be prepared again, so the old error has to go.
    error_ = 0;
    for (size_t i = 0; i < streams.size(); ++i) {
        if (addStream(streams[i], bsfs[i])) continue;
        av_log(nullptr, AV_LOG_ERROR, "%s prepare error: init_streams error\n", path_.c_str());
        fail(AVERROR(ENOMEM));
        close();
        return false;
    }
    return true;
}

bool AVStreamMuxer::addStream(const AVStreamParameters& parameters, const std::string& bsf) {
    AVStream* stream = avformat_new_stream(context_.get(), nullptr);
    if (!stream || avcodec_parameters_copy(stream->codecpar, parameters.codecpar) < 0) {
        av_log(nullptr, AV_LOG_FATAL, "Could not alloc stream.\n");
        return false;
    }
    AVCodecParameters* par = stream->codecpar;  // its tag may be the source container's own
    // A tag that this container doesn't map to the same codec could make the header fail. Zero
    // lets the muxer choose its own.
    if (av_codec_get_id(context_->oformat->codec_tag, par->codec_tag) != par->codec_id)
        par->codec_tag = 0;
    parameters.set_sidedata_to_stream(stream);
    // This is just a wish: avformat_write_header() may pick another time base, which is why
    // write() reads it from the stream for each packet.
    stream->time_base = {1, 1000};
    if (stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO) {
        stream->sample_aspect_ratio = stream->codecpar->sample_aspect_ratio;
        stream->avg_frame_rate = parameters.frameRate;
        const bool counts = !(context_->oformat->flags & AVFMT_VARIABLE_FPS);  // frames, not time
        // At 25 frames a second one tick becomes 1/25 s, so the timestamps count frames.
        if (counts && av_q2d(parameters.frameRate) > 1)
            stream->time_base = av_inv_q(parameters.frameRate);
        videostream_set_rotate(stream, parameters.rotation);
    }
    OutputStream& output = streams_.emplace_back();
    output.stream = stream;
    if (!bsf.empty()) addBsf(output, bsf);
    return true;
}

// A filter that can't be set up doesn't fail the stream: it is dropped with a log entry, and
// packets then go to the container unfiltered.
void AVStreamMuxer::addBsf(OutputStream& output, const std::string& names) {
    AVBSFContext* bsf = nullptr;
    int status = av_bsf_list_parse_str(names.c_str(), &bsf);
    if (status < 0) {
        av_log(nullptr, AV_LOG_ERROR, "Error parsing bitstream filter sequence '%s': %s\n",
               names.c_str(), avErrorString(status).c_str());
        return;
    }
    output.bsf.reset(bsf);
    // The input side must be complete before av_bsf_init(), which derives the output side from it.
    bsf->time_base_in = output.stream->time_base;
    status = avcodec_parameters_copy(bsf->par_in, output.stream->codecpar);
    if (status >= 0) status = av_bsf_init(bsf);
    if (status < 0) {
        av_log(nullptr, AV_LOG_ERROR, "Error initializing bitstream filter: %s\n", names.c_str());
        output.bsf.reset();
        return;
    }
    // The header has to describe what comes out of the filter, so its parameters replace the
    // stream's before start() writes them.
    avcodec_parameters_copy(output.stream->codecpar, bsf->par_out);
    output.stream->time_base = bsf->time_base_out;
}

bool AVStreamMuxer::start() {
    KESTROM_ASSERT(context_ && !streams_.empty() && !started_);
    const std::string container = context_->oformat->name;
    AVDictionary* options = nullptr;
    if (container == "mp4" || container == "mov")
        av_dict_set(&options, "movflags", "write_colr", AV_DICT_APPEND);
    // Its sound begins with the encoder's padding. For that, all pictures but the first would be
    // moved, though none needs room for others that are decoded before it.
    const auto isReordered = [](const OutputStream& each) {
        return each.stream->codecpar->video_delay > 0;
    };
    if (container == "avi" && std::ranges::none_of(streams_, isReordered))
        context_->avoid_negative_ts = 0;
    int status = 0;
    // Formats with AVFMT_NOFILE do their own output and get no file handle here.
    if (!(context_->oformat->flags & AVFMT_NOFILE)) {
        // A name with a colon isn't an address.
        const std::string file = "file:" + path_;
        status = avio_open2(&context_->pb, file.c_str(), AVIO_FLAG_WRITE, nullptr, nullptr);
        if (status < 0)
            av_log(nullptr, AV_LOG_ERROR, "%s open error: %s\n", path_.c_str(),
                   avErrorString(status).c_str());
    }
    if (status >= 0) {
        status = avformat_write_header(context_.get(), &options);
        if (status < 0)
            av_log(nullptr, AV_LOG_ERROR,
                   "Could not write header(incorrect codec parameters ?): %s\n",
                   avErrorString(status).c_str());
    }
    // avformat_write_header() leaves the options it didn't use in the dictionary, so it is freed
    // on success and failure alike.
    av_dict_free(&options);
    if (status < 0) {
        fail(status);
        // started_ is still false, so this closes an opened file without a trailer, which would
        // need a written header.
        close();
        return false;
    }
    av_log(nullptr, AV_LOG_INFO, "start muxer %s\n", path_.c_str());
    started_ = true;
    return true;
}

std::string AVStreamMuxer::whyNotStarted() const {
    return error_ == AVERROR(EINVAL) ? "this kind of file can't hold the film"
                                     : describeError(error_);
}

int AVStreamMuxer::write(AVPacket* packet, int index) {
    KESTROM_ASSERT(started_ && index >= 0 && size_t(index) < streams_.size());
    OutputStream& output = streams_[index];
    // Taken before the rescaling, while the time is in microseconds. A missing pts is the smallest
    // int64 and changes nothing.
    maxPts_ = std::max(maxPts_, packet->pts);
    // This changes the caller's packet: with a time base of 1/1000, 40000 becomes 40.
    av_packet_rescale_ts(packet, AV_TIME_BASE_Q, output.stream->time_base);
    packet->stream_index = index;
    if (output.bsf)
        filterPacket(output, packet);
    else
        writePacket(output, packet);
    return error_;
}

// One packet in may give none, one or several out. The same packet object carries them, as the
// filter has taken over its content by then.
void AVStreamMuxer::filterPacket(OutputStream& output, AVPacket* packet) {
    int status = av_bsf_send_packet(output.bsf.get(), packet);
    while (status >= 0) {
        status = av_bsf_receive_packet(output.bsf.get(), packet);
        if (status >= 0) writePacket(output, packet);
    }
    if (status == AVERROR(EAGAIN) || status == AVERROR_EOF) return;
    av_log(nullptr, AV_LOG_ERROR,
           "Error applying bitstream filters to an output packet for stream %d.\n",
           output.stream->index);
    av_packet_unref(packet);
    if (status != AVERROR_INVALIDDATA) fail(status);  // else a damaged one was copied: skip it
}

void AVStreamMuxer::writePacket(OutputStream& output, AVPacket* packet) {
    if (!(context_->oformat->flags & AVFMT_NOTIMESTAMPS) && packet->dts != AV_NOPTS_VALUE)
        repairDts(output, packet);
    // The writer takes over the packet's data and may hold it back until the other streams have
    // caught up.
    const int status = av_interleaved_write_frame(context_.get(), packet);
    av_packet_unref(packet);
    if (status >= 0) return;
    av_log(nullptr, AV_LOG_ERROR, "av_interleaved_write_frame error: %s\n",
           avErrorString(status).c_str());
    fail(status);
}

// Containers refuse times that run backwards; a guess keeps the rest of the stream.
void AVStreamMuxer::repairDts(OutputStream& output, AVPacket* packet) {
    const int index = output.stream->index;
    const int64_t last = output.lastDts;
    // The first packet has no predecessor and sets the starting point unchanged.
    if (last != AV_NOPTS_VALUE) {
        if (packet->pts != AV_NOPTS_VALUE && packet->dts > packet->pts) {
            av_log(nullptr, AV_LOG_WARNING,
                   "Invalid DTS: %lld PTS: %lld in output stream %d, replacing by guess\n",
                   (long long)packet->dts, (long long)packet->pts, index);
            // With pts 40, dts 45 and last 30 the median of 40, 45 and 31 gives 40. With last 41
            // it gives 42, which still moves forward.
            packet->pts = packet->dts = median(packet->pts, packet->dts, last + 1);
        }
        const AVMediaType type = output.stream->codecpar->codec_type;
        const bool audio = type == AVMEDIA_TYPE_AUDIO;
        const bool equalAllowed = context_->oformat->flags & AVFMT_TS_NONSTRICT;
        // After 100 the next dts may be 100 where the format allows equal times, otherwise it must
        // be at least 101.
        const int64_t lowest = last + (equalAllowed ? 0 : 1);
        if (packet->dts < lowest && (audio || type == AVMEDIA_TYPE_VIDEO)) {
            const int level = audio && lowest - packet->dts <= 2 ? AV_LOG_DEBUG : AV_LOG_WARNING;
            av_log(nullptr, level,
                   "Non-monotonous DTS in output stream %d; previous: %lld, current: %lld;\n",
                   index, (long long)last, (long long)packet->dts);
            av_log(nullptr, level,
                   "changing to %lld. This may result in incorrect timestamps in the output "
                   "file.\n",
                   (long long)lowest);
            // Compares with the old dts, so it comes before that is replaced. With lowest 101, pts
            // 99 and dts 98 both become 101. A missing pts is below any dts and stays missing.
            if (packet->pts >= packet->dts) packet->pts = std::max(packet->pts, lowest);
            packet->dts = lowest;
        }
    }
    // Stores the repaired value, since the next packet must follow what was really written.
    output.lastDts = packet->dts;
}

void AVStreamMuxer::fail(int error) {
    if (error_ == 0) error_ = error;
}

int AVStreamMuxer::close() {
    // The entries point to streams that the context owns, so they go first.
    streams_.clear();
    if (!context_) return error_;
    if (started_) {
        // Writes out packets still held for interleaving, so it must precede the closing of the
        // file.
        const int status = av_write_trailer(context_.get());
        if (status < 0) fail(status);
    }
    if (context_->pb && !(context_->oformat->flags & AVFMT_NOFILE)) {
        // Flushes the last buffered bytes, so a write error may first show up here.
        const int status = avio_closep(&context_->pb);
        if (status < 0) fail(status);
    }
    if (started_) av_log(nullptr, AV_LOG_INFO, "close muxer %s\n", path_.c_str());
    context_.reset();
    started_ = false;
    return error_;
}

}  // namespace duzevuzuve
