#include "kestrom/media/demux/AVStreamDemuxer.h"

#include <algorithm>

#include "kestrom/core/Assert.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/media/demux/VideoStreamGeometry.h"

namespace {

constexpr AVRational kMicroseconds{1, 1000000};

int64_t streamDuration(const AVStream* stream) {
    if (!stream || stream->duration == AV_NOPTS_VALUE) return 0;
    return av_rescale_q(stream->duration, stream->time_base, kMicroseconds);
}

}  // namespace

AVStreamDemuxer::~AVStreamDemuxer() {
    close();
    av_log(nullptr, AV_LOG_INFO, "%s\n", "~AVStreamDemuxer");
}

int AVStreamDemuxer::prepare(DemuxMode mode, bool probe) {
    KESTROM_ASSERT(!context_);
    if (sourcePath_.empty()) return -1;
    if (const int result = open(probe); result < 0) {
        close();
        return result;
    }
    duration_ = context_->duration != AV_NOPTS_VALUE
                    ? context_->duration
                    : std::max(streamDuration(video_), streamDuration(audio_));
    reselectDemuxMode(mode);
    return 0;
}

int AVStreamDemuxer::open(bool probe) {
    int result = avformat_open_input(&context_, sourcePath_.c_str(), nullptr, nullptr);
    if (result < 0) {
        av_log(nullptr, AV_LOG_ERROR, "%s open error: %s\n", sourcePath_.c_str(),
               avErrorString(result).c_str());
        return result;
    }
    if (probe || context_->duration == AV_NOPTS_VALUE) result = findStreamInfo();
    if (result >= 0 && !selectStreams() && !probed_) {
        result = findStreamInfo();
        selectStreams();
    }
    if (result < 0) return result;
    if (video_ || audio_) return 0;
    av_log(nullptr, AV_LOG_ERROR, "%s: no a/v stream\n", sourcePath_.c_str());
    return -1;
}

int AVStreamDemuxer::findStreamInfo() {
    const int result = avformat_find_stream_info(context_, nullptr);
    if (result < 0)
        av_log(nullptr, AV_LOG_ERROR, "%s find stream error: %s\n", sourcePath_.c_str(),
               avErrorString(result).c_str());
    probed_ = result >= 0;
    return result;
}

// False when reading further into the file may tell more about its streams.
bool AVStreamDemuxer::selectStreams() {
    const auto best = [this](AVMediaType type) -> AVStream* {
        const int index = av_find_best_stream(context_, type, -1, -1, nullptr, 0);
        return index >= 0 ? context_->streams[index] : nullptr;
    };
    video_ = best(AVMEDIA_TYPE_VIDEO);
    audio_ = best(AVMEDIA_TYPE_AUDIO);
    // Most containers list all streams at the start; in the others a missing one may yet turn up.
    const bool listed = !(context_->ctx_flags & AVFMTCTX_NOHEADER);
    const bool complete =
        (listed || (video_ && audio_)) && !(audio_ && audio_->codecpar->sample_rate <= 0);
    if (audio_) av_log(nullptr, AV_LOG_INFO, "%s: find audio stream\n", sourcePath_.c_str());
    if (!video_) return complete;

    av_log(nullptr, AV_LOG_INFO, "%s: find video stream\n", sourcePath_.c_str());
    const AVRational rate = video_->avg_frame_rate;
    frameRate_ = std::clamp(rate.num / std::max(rate.den, 1), 30, 60);
    if (video_->disposition & AV_DISPOSITION_ATTACHED_PIC) {
        av_log(nullptr, AV_LOG_INFO, "%s: video stream is attached pic\n", sourcePath_.c_str());
        video_ = nullptr;
        return complete;
    }
    return complete && video_->codecpar->width > 0 && video_->codecpar->height > 0;
}

void AVStreamDemuxer::close() {
    flush();
    audio_ = video_ = nullptr;
    probed_ = false;
    reached_ = 0;
    avformat_close_input(&context_);
}

void AVStreamDemuxer::flush() {
    audioCache_.clear();
    videoCache_.clear();
}

void AVStreamDemuxer::changeDemuxMode() {
    if (!context_) return;
    for (unsigned i = 0; i < context_->nb_streams; i++) {
        AVStream* each = context_->streams[i];
        const bool wanted =
            (each == audio_ && (mode_ & kDemuxAudio)) || (each == video_ && (mode_ & kDemuxVideo));
        each->discard = wanted ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
    }
    if (!(mode_ & kDemuxAudio)) audioCache_.clear();
    if (!(mode_ & kDemuxVideo)) videoCache_.clear();
}

bool AVStreamDemuxer::hasStream(bool audio) const {
    return stream(audio) && (mode_ & (audio ? kDemuxAudio : kDemuxVideo));
}

int64_t AVStreamDemuxer::startTime() const {
    return context_->start_time == AV_NOPTS_VALUE ? 0 : context_->start_time;
}

int AVStreamDemuxer::seekToUs(int64_t us) {
    flush();
    if (!context_) return -1;
    av_log(nullptr, AV_LOG_INFO, "seek %s: seek time = %f\n", sourcePath_.c_str(), us / 1e6);
    int64_t target = 0;
    if (__builtin_add_overflow(us, startTime(), &target)) target = us;
    const int result = avformat_seek_file(context_, -1, INT64_MIN, target, target, 0);
    if (result < 0)
        av_log(nullptr, AV_LOG_ERROR, "%s: %s while seeking, seek time : %f\n", sourcePath_.c_str(),
               avErrorString(result).c_str(), us / 1e6);
    return result;
}

bool AVStreamDemuxer::read(AVPacket* packet, bool audio) {
    if (!hasStream(audio)) return false;
    AVDataQueue<AVPacket>& cache = audio ? audioCache_ : videoCache_;
    if (!cache.read(packet) && !readFile(packet, audio)) return false;
    constexpr int kKeptSeconds = 60;
    if (audio && videoCache_.count() > frameRate_ * kKeptSeconds) videoCache_.clearPFrames();
    return true;
}

bool AVStreamDemuxer::readFile(AVPacket* packet, bool audio) {
    // Sound that doesn't turn up among this many pictures isn't waited for any longer.
    const int longestGap = std::max(60, 3 * frameRate_);
    AVDataQueue<AVPacket>& otherCache = audio ? videoCache_ : audioCache_;
    int result = 0;
    for (int cached = 0; (result = av_read_frame(context_, packet)) >= 0;) {
        const AVStream* from = context_->streams[packet->stream_index];
        adjustPacketTs(packet, from);
        if (from == stream(audio)) return true;
        if (from != stream(!audio) || !hasStream(!audio)) {
            av_packet_unref(packet);
            continue;
        }
        otherCache.push(packet);
        if (audio && ++cached > longestGap) {
            discardStream(true);
            return false;
        }
    }
    failed_ = result != AVERROR_EOF;
    av_log(nullptr, failed_ ? AV_LOG_ERROR : AV_LOG_INFO, "%s read eror: %s\n", sourcePath_.c_str(),
           avErrorString(result).c_str());
    return false;
}

int64_t AVStreamDemuxer::findBreak() {
    const int64_t expected = duration_ - AV_TIME_BASE;
    if (!context_ || reached_ >= expected) return -1;
    if (context_->duration_estimation_method == AVFMT_DURATION_FROM_BITRATE) return -1;  // a guess
    if (failed_) return reached_;

    // One stream may be shorter than the others: do those reach the end?
    for (unsigned i = 0; i < context_->nb_streams; ++i)
        context_->streams[i]->discard = AVDISCARD_DEFAULT;
    seekToUs(expected);
    for (const AVPacketPtr packet = newAVPacket();
         reached_ < expected && av_read_frame(context_, packet.get()) >= 0;
         av_packet_unref(packet.get()))
        adjustPacketTs(packet.get(), context_->streams[packet->stream_index]);
    changeDemuxMode();
    return reached_ < expected ? reached_ : -1;
}

void AVStreamDemuxer::adjustPacketTs(AVPacket* packet, const AVStream* stream) {
    av_packet_rescale_ts(packet, stream->time_base, kMicroseconds);
    if (packet->pts == AV_NOPTS_VALUE) packet->pts = packet->dts;
    if (packet->dts == AV_NOPTS_VALUE) packet->dts = packet->pts;
    if (packet->pts == AV_NOPTS_VALUE) return;
    packet->pts -= startTime();
    packet->dts -= startTime();
    reached_ = std::max(reached_, packet->pts + packet->duration);
}

void AVStreamDemuxer::getAVStreamParameters(AVStreamParameters& params, bool audio) const {
    AVStream* source = stream(audio);
    if (!source) return;
    params.sideData.clear();
    if (audio) {
        avcodec_parameters_copy(params.codecpar, source->codecpar);
        return;
    }
    videostream_get_parameters(context_, source, params);
    for (const int type : {kSideDataAmbientViewing, kSideDataDolbyVision}) {
        int size = 0;
        if (const uint8_t* data =
                av_stream_get_side_data(source, AVPacketSideDataType(type), &size))
            params.new_side_data(type)->setData(data, size);
    }
}
