#include "platform/AssetReader.h"

#include <map>
#include <mutex>

#include "platform/MediaFile.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
}

namespace platform {

namespace {

struct LibraryItem {
    std::string file;
    bool isProtected = false;
};

std::mutex gLibraryMutex;
std::map<std::string, LibraryItem> gLibrary;

LibraryItem resolve(const std::string& address) {
    const std::lock_guard lock(gLibraryMutex);
    const auto item = gLibrary.find(address);
    return item == gLibrary.end() ? LibraryItem{address} : item->second;
}

std::string errorText(int error) {
    char text[AV_ERROR_MAX_STRING_SIZE] = {};
    av_strerror(error, text, sizeof(text));
    return text;
}

constexpr AVRational kMicroseconds{1, 1000000};

}  // namespace

// Each track has the file open for itself, so that neither waits for the other.
class AssetReader::Track {
public:
    static std::unique_ptr<Track> open(const std::string& file, AVMediaType type) {
        auto track = std::make_unique<Track>();
        if (openMediaFile(&track->context, file) < 0 ||
            avformat_find_stream_info(track->context, nullptr) < 0)
            return nullptr;
        for (unsigned i = 0; i < track->context->nb_streams; i++) {
            AVStream* stream = track->context->streams[i];
            const bool cover = stream->disposition & AV_DISPOSITION_ATTACHED_PIC;
            if (!track->stream && stream->codecpar->codec_type == type && !cover)
                track->stream = stream;
            else
                stream->discard = AVDISCARD_ALL;
        }
        return track->stream ? std::move(track) : nullptr;
    }

    ~Track() {
        avcodec_free_context(&decoder);
        swr_free(&resampler);
        avformat_close_input(&context);
    }

    int64_t startTime() const {
        return context->start_time == AV_NOPTS_VALUE ? 0 : context->start_time;
    }

    void seek(int64_t us) {
        const int64_t target = us + startTime();
        avformat_seek_file(context, -1, INT64_MIN, target, target, 0);
        if (decoder) avcodec_flush_buffers(decoder);
    }

    int readStored(AVPacket* sample) {
        int result = 0;
        while ((result = av_read_frame(context, sample)) >= 0) {
            if (sample->stream_index == stream->index) break;
            av_packet_unref(sample);
        }
        if (result < 0) return result;
        av_packet_rescale_ts(sample, stream->time_base, kMicroseconds);
        if (sample->pts == AV_NOPTS_VALUE) sample->pts = sample->dts;
        if (sample->dts == AV_NOPTS_VALUE) sample->dts = sample->pts;
        if (sample->pts == AV_NOPTS_VALUE) return 0;
        sample->pts -= startTime();
        sample->dts -= startTime();
        return 0;
    }

    int readDecoded(AVPacket* sample) {
        if (const int result = openDecoder(); result < 0) return result;
        const std::unique_ptr<AVFrame, void (*)(AVFrame*)> frame(
            av_frame_alloc(), [](AVFrame* owned) { av_frame_free(&owned); });
        int result = 0;
        while ((result = avcodec_receive_frame(decoder, frame.get())) == AVERROR(EAGAIN)) {
            const int read = readStored(sample);
            if (read < 0 && read != AVERROR_EOF) return read;
            avcodec_send_packet(decoder, read < 0 ? nullptr : sample);
            av_packet_unref(sample);
        }
        return result < 0 ? result : toSamples(frame.get(), sample);
    }

    AVFormatContext* context = nullptr;
    AVStream* stream = nullptr;

private:
    int openDecoder() {
        if (decoder) return 0;
        const AVCodec* codec = avcodec_find_decoder(stream->codecpar->codec_id);
        decoder = codec ? avcodec_alloc_context3(codec) : nullptr;
        if (!decoder) return AVERROR_DECODER_NOT_FOUND;
        avcodec_parameters_to_context(decoder, stream->codecpar);
        decoder->pkt_timebase = kMicroseconds;
        return avcodec_open2(decoder, codec, nullptr);
    }

    int toSamples(const AVFrame* frame, AVPacket* sample) {
        if (!resampler) {
            const int64_t layout = frame->channel_layout
                                       ? int64_t(frame->channel_layout)
                                       : av_get_default_channel_layout(frame->channels);
            resampler =
                swr_alloc_set_opts(nullptr, layout, AV_SAMPLE_FMT_S16, frame->sample_rate, layout,
                                   AVSampleFormat(frame->format), frame->sample_rate, 0, nullptr);
            if (const int result = swr_init(resampler); result < 0) return result;
        }
        const int size = frame->nb_samples * frame->channels * int(sizeof(int16_t));
        if (const int result = av_new_packet(sample, size); result < 0) return result;
        swr_convert(resampler, &sample->data, frame->nb_samples,
                    const_cast<const uint8_t**>(frame->extended_data), frame->nb_samples);
        sample->pts = sample->dts = frame->best_effort_timestamp;
        sample->duration = av_rescale(frame->nb_samples, kMicroseconds.den, frame->sample_rate);
        sample->flags = AV_PKT_FLAG_KEY;
        return 0;
    }

    AVCodecContext* decoder = nullptr;
    SwrContext* resampler = nullptr;
};

void AssetReader::addLibraryItem(const std::string& address, const std::string& file,
                                 bool isProtected) {
    const std::lock_guard lock(gLibraryMutex);
    gLibrary[address] = {file, isProtected};
}

AssetReader::AssetReader(const std::string& address) {
    const LibraryItem item = resolve(address);
    protected_ = item.isProtected;
    tracks_ = {Track::open(item.file, AVMEDIA_TYPE_VIDEO),
               Track::open(item.file, AVMEDIA_TYPE_AUDIO)};
}

AssetReader::~AssetReader() = default;

bool AssetReader::hasTrack(bool audio) const {
    return tracks_[audio] != nullptr;
}
AVStream* AssetReader::track(bool audio) const {
    return tracks_[audio] ? tracks_[audio]->stream : nullptr;
}
AVFormatContext* AssetReader::asset(bool audio) const {
    return tracks_[audio] ? tracks_[audio]->context : nullptr;
}

int64_t AssetReader::duration() const {
    for (const auto& track : tracks_)
        if (track && track->context->duration != AV_NOPTS_VALUE) return track->context->duration;
    return 0;
}

void AssetReader::decodeAudio() {
    decoding_ = true;
    error_.clear();
}

void AssetReader::startReading(int64_t us) {
    error_.clear();
    for (const auto& track : tracks_)
        if (track) track->seek(us);
}

bool AssetReader::copyNextSample(bool audio, AVPacket* sample) {
    if (!tracks_[audio]) return false;
    if (audio && protected_ && !decoding_) {
        error_ = "the item is protected";
        return false;
    }
    const int result = audio && decoding_ ? tracks_[audio]->readDecoded(sample)
                                          : tracks_[audio]->readStored(sample);
    if (result < 0 && result != AVERROR_EOF) error_ = errorText(result);
    return result >= 0;
}

}  // namespace platform
