/*
 * Opens a file, probes its streams and decodes one of them from start to end. The packet loop and
 * the decoder share format_ and its reading position, which is never set back, so one object
 * serves for one pass through the file.
 */
#pragma once

#include <string>
#include <vector>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpeg.h"

// A finished file as any player sees it: its streams, and every frame decoded.
class MediaFile {
public:
    explicit MediaFile(const std::string& path) {
        // A failed open leaves format_ null, which opened(), streamCount() and stream() check for.
        if (avformat_open_input(&format_, path.c_str(), nullptr, nullptr) < 0) return;
        avformat_find_stream_info(format_, nullptr);
    }
    ~MediaFile() { avformat_close_input(&format_); }
    MediaFile(const MediaFile&) = delete;
    MediaFile& operator=(const MediaFile&) = delete;

    bool opened() const { return format_ != nullptr; }
    int streamCount() const { return format_ ? int(format_->nb_streams) : 0; }
    AVStream* stream(AVMediaType type) const {
        // The two -1 ask for no particular stream and no related one, so FFmpeg picks the best of
        // that type.
        const int index = format_ ? av_find_best_stream(format_, type, -1, -1, nullptr, 0) : -1;
        return index < 0 ? nullptr : format_->streams[index];
    }
    double seconds(AVMediaType type) const {
        // Durations count in units of the stream's time base: 90000 at 1/30000 is 3 seconds.
        const AVStream* found = stream(type);
        return found ? double(found->duration) * av_q2d(found->time_base) : 0;
    }

    // Reads the file through, once.
    template <class Take>
    void readPackets(Take take) {
        // The packet is emptied before each further read, so what `take` receives holds only
        // during its call.
        for (AVPacketPtr packet = newAVPacket(); av_read_frame(format_, packet.get()) >= 0;
             av_packet_unref(packet.get()))
            take(*packet);
    }
    // The same; times are microseconds.
    std::vector<AVFramePtr> decode(AVMediaType type) {
        std::vector<AVFramePtr> frames;
        const AVStream* wanted = stream(type);
        if (!wanted) return frames;
        AVCodecContext* codec =
            avcodec_alloc_context3(avcodec_find_decoder(wanted->codecpar->codec_id));
        avcodec_parameters_to_context(codec, wanted->codecpar);
        codec->pkt_timebase = wanted->time_base;
        avcodec_open2(codec, nullptr, nullptr);
        const auto drain = [&] {
            // A fresh frame each time, because the previous one has been moved into the list.
            for (AVFramePtr frame = newAVFrame(); avcodec_receive_frame(codec, frame.get()) >= 0;
                 frame = newAVFrame()) {
                frame->pts = av_rescale_q(frame->pts, wanted->time_base, AV_TIME_BASE_Q);
                frames.push_back(std::move(frame));
            }
        };
        readPackets([&](const AVPacket& packet) {
            if (packet.stream_index != wanted->index) return;
            avcodec_send_packet(codec, &packet);
            // Taking out all finished frames after each packet keeps the decoder ready to accept
            // the next.
            drain();
        });
        // A null packet marks the end and makes the decoder release frames that it still holds
        // back, for instance for reordering.
        avcodec_send_packet(codec, nullptr);
        drain();
        avcodec_free_context(&codec);
        return frames;
    }

private:
    AVFormatContext* format_ = nullptr;
};
