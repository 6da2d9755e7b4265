/*
 * Opens a fixture film with FFmpeg and turns its streams and packets into the structures that a
 * recorder hands over. The stream loop fills the parameters of picture and sound first. The packet
 * loop then adds the packets in the order in which the file has them, with their times in
 * microseconds.
 */
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/jobs/MediaWriter.h"
#include "tests/support/Fixtures.h"

// What a recorder's encoders hand over: H.264 with B-frames, and AAC.
struct RecordedPackets {
    VideoStreamParameter video;
    AudioStreamParameter audio;
    std::vector<AVPacketData> packets;
};

inline RecordedPackets recordedPackets(const std::string& film) {
    RecordedPackets made;
    AVFormatContext* file = nullptr;
    avformat_open_input(&file, fixture(film).c_str(), nullptr, nullptr);
    avformat_find_stream_info(file, nullptr);
    int64_t samples = 0;
    for (unsigned i = 0; i < file->nb_streams; ++i) {
        const AVCodecParameters& codec = *file->streams[i]->codecpar;
        // A copy, because the codec parameters belong to the opened file and go away with it at
        // the end.
        const std::vector<uint8_t> extradata(codec.extradata,
                                             codec.extradata + codec.extradata_size);
        // Whatever isn't video is taken for sound, and a later stream of a kind replaces the
        // earlier one: the film should have one of each.
        if (codec.codec_type == AVMEDIA_TYPE_VIDEO)
            made.video = {codec.width, codec.height, kOrientation0, extradata};
        else
            made.audio = {codec.sample_rate, codec.channels, 0, 1024, codec.bit_rate, extradata};
    }
    // One packet serves for the whole film. It is unreferenced after the body has run, so its data
    // must be taken over before that.
    for (AVPacketPtr packet = newAVPacket(); av_read_frame(file, packet.get()) >= 0;
         av_packet_unref(packet.get())) {
        const AVStream& stream = *file->streams[packet->stream_index];
        const auto us = [&](int64_t time) {
            return av_rescale_q(time, stream.time_base, AV_TIME_BASE_Q);
        };
        AVPacketData data;
        data.payload = std::make_shared<DataBuffer>();
        data.payload->appendData(packet->data, packet->size);
        data.audio = stream.codecpar->codec_type == AVMEDIA_TYPE_AUDIO;
        data.keyFrame = packet->flags & AV_PKT_FLAG_KEY;
        // A recorder counts from its first packet, so no time is negative.
        const int64_t shift = data.audio ? 0 : 66667;
        data.pts = us(packet->pts) + shift;
        data.dts = us(packet->dts) + shift;
        data.duration = us(packet->duration);
        if (data.audio) {
            data.samples = 1024;
            // Takes the old count and moves it on: the sound packets stand at 0, 1024, 2048 and so
            // on, whatever video lies between them.
            data.samplePos = std::exchange(samples, samples + 1024);
        }
        made.packets.push_back(std::move(data));
    }
    avformat_close_input(&file);
    return made;
}
