/*
 * Opens a file or a buffer through libavformat and hands out the packets of its best video stream,
 * timed from that stream's start. Opening has two steps, the input and then the choice of stream;
 * if either fails, all is closed again. Reading needs a successful open before it. For a buffer,
 * libavformat calls back into two static functions that share one read position. Closing also
 * works on a demuxer that is half open or not open at all.
 */
#include "kestrom/media/demux/SimpleVideoDemuxer.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "kestrom/core/Assert.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/media/demux/VideoStreamGeometry.h"
#include "platform/MediaFile.h"

SimpleVideoDemuxer::SimpleVideoDemuxer(const std::string& path) : path_(translateFilePath(path)) {}

SimpleVideoDemuxer::SimpleVideoDemuxer(std::shared_ptr<DataBuffer> file)
    : memory_(std::move(file)) {}

bool SimpleVideoDemuxer::openDemuxer(bool probe) {
    // An open demuxer must be closed before it is opened again.
    KESTROM_ASSERT(!context_);
    if (path_.empty() && !memory_) {
        av_log(nullptr, AV_LOG_ERROR, "SimpleVideoDemuxer filename empty\n");
        return false;
    }
    if (const int result = openInput(); result < 0) {
        av_log(nullptr, AV_LOG_ERROR, "%s open error: %s\n", stringPtr(path_),
               avErrorString(result).c_str());
        closeDemuxer();
        return false;
    }
    if (findStream(probe)) return true;
    closeDemuxer();
    return false;
}

int SimpleVideoDemuxer::openInput() {
    if (memory_) {
        constexpr int kBufferSize = 32768;
        // Both go straight into members, so that closeDemuxer() can release them if a later step
        // fails.
        context_ = avformat_alloc_context();
        uint8_t* buffer = static_cast<uint8_t*>(av_malloc(kBufferSize));
        io_ = avio_alloc_context(buffer, kBufferSize, 0, this, readMemory, nullptr, seekMemory);
        memoryPosition_ = 0;
        if (!context_ || !io_) return AVERROR(ENOMEM);
        // Must be set before opening: libavformat then reads through it instead of opening a file
        // by name.
        context_->pb = io_;
    }
    return platform::openMediaFile(&context_, path_);
}

bool SimpleVideoDemuxer::findStream(bool probe) {
    const std::string_view format = context_->iformat->name;
    av_log(nullptr, AV_LOG_INFO, "%s demuxer = %s\n", stringPtr(path_), context_->iformat->name);
    const auto findStreamInfo = [this] {
        const int result = avformat_find_stream_info(context_, nullptr);
        if (result < 0)
            av_log(nullptr, AV_LOG_ERROR, "%s find stream error: %s\n", stringPtr(path_),
                   avErrorString(result).c_str());
        return result >= 0;
    };
    const auto findVideo = [this] {
        return av_find_best_stream(context_, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    };

    probe = probe || format == "webp" || format == "webp_pipe";
    // A failure here is only logged, as the header may already have told of a video stream.
    if (probe) findStreamInfo();
    int index = findVideo();
    // Reading packets to learn about the streams takes time, so without probing it is done only
    // when the header shows no video.
    if (index < 0 && !probe) {
        if (!findStreamInfo()) return false;
        index = findVideo();
    }
    if (index < 0) {
        av_log(nullptr, AV_LOG_ERROR, "%s: no video stream\n", stringPtr(path_));
        return false;
    }
    av_log(nullptr, AV_LOG_INFO, "%s: find video stream\n", stringPtr(path_));
    stream_ = context_->streams[index];
    // A start of 9000 in units of 1/90000 s becomes 100000. An unknown one counts as 0, which
    // leaves the times as they are.
    startTime_ = stream_->start_time == AV_NOPTS_VALUE
                     ? 0
                     : av_rescale_q(stream_->start_time, stream_->time_base, {1, 1000000});
    return true;
}

void SimpleVideoDemuxer::closeDemuxer() {
    stream_ = nullptr;
    avformat_close_input(&context_);
    // libavformat leaves a caller's AVIOContext to the caller. It may have replaced the buffer
    // meanwhile, so the one to free is taken from the context, not remembered from openInput().
    // The input is closed first, while its I/O still exists.
    if (io_) av_freep(&io_->buffer);
    avio_context_free(&io_);
}

bool SimpleVideoDemuxer::read(AVPacket* packet) {
    KESTROM_ASSERT(context_);
    int result = 0;
    while ((result = av_read_frame(context_, packet)) >= 0) {
        if (packet->stream_index != stream_->index) {
            // Without this, the next av_read_frame() would overwrite the packet and leak its data.
            // A packet that is returned belongs to the caller, who has to unref it.
            av_packet_unref(packet);
            continue;
        }
        // Rescaling comes first because startTime_ is in microseconds already. Decoding times may
        // fall below 0 after the subtraction.
        av_packet_rescale_ts(packet, stream_->time_base, {1, 1000000});
        if (packet->pts != AV_NOPTS_VALUE) packet->pts -= startTime_;
        if (packet->dts != AV_NOPTS_VALUE) packet->dts -= startTime_;
        return true;
    }
    // The end of the file returns false too; only the log level tells it from an error.
    av_log(nullptr, result == AVERROR_EOF ? AV_LOG_INFO : AV_LOG_ERROR, "%s read eror: %s\n",
           stringPtr(path_), avErrorString(result).c_str());
    return false;
}

void SimpleVideoDemuxer::getAVStreamParameters(AVStreamParameters& params) const {
    // While closed, params stays untouched.
    if (stream_) videostream_get_parameters(context_, stream_, params);
}

const AVInputFormat* SimpleVideoDemuxer::getInputFormat() const {
    return context_ ? context_->iformat : nullptr;
}

void SimpleVideoDemuxer::setFilePath(const std::string& path) {
    if (path == path_) return;
    closeDemuxer();
    path_ = path;
}

int SimpleVideoDemuxer::readMemory(void* self, uint8_t* out, int size) {
    auto* demuxer = static_cast<SimpleVideoDemuxer*>(self);
    const int count =
        int(std::min<int64_t>(size, demuxer->memory_->size() - demuxer->memoryPosition_));
    // FFmpeg wants AVERROR_EOF at the end rather than a count of 0.
    if (count <= 0) return AVERROR_EOF;
    std::memcpy(out, demuxer->memory_->data() + demuxer->memoryPosition_, count);
    demuxer->memoryPosition_ += count;
    return count;
}

int64_t SimpleVideoDemuxer::seekMemory(void* self, int64_t offset, int whence) {
    auto* demuxer = static_cast<SimpleVideoDemuxer*>(self);
    const int64_t size = demuxer->memory_->size();
    // A question for the size, which must not move the position.
    if (whence & AVSEEK_SIZE) return size;
    if (whence == SEEK_CUR) offset += demuxer->memoryPosition_;
    if (whence == SEEK_END) offset += size;
    // Keeps the position between 0 and the size, on which readMemory() relies. In 100 bytes, -10
    // from the end leads to 90.
    return demuxer->memoryPosition_ = std::clamp<int64_t>(offset, 0, size);
}
