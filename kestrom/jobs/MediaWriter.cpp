/*
 * Keeps the parameters of both streams that a recording needs before its packets can be written.
 * H.264 headers with start codes are turned into an avcC record here, the form in which the
 * movie's header stores them, while annexB_ remembers how they came.
 */
#include "kestrom/jobs/MediaWriter.h"

#include <algorithm>

#include "kestrom/core/AvccExtradata.h"
#include "kestrom/jobs/MovWriter.h"

extern "C" {
#include <libavutil/log.h>
}

namespace {

// Takes 00 00 00 01 as well as 00 00 01. An avcC record begins with its version, 1, and so matches
// neither; empty data gives false.
bool hasStartCode(const std::vector<uint8_t>& data) {
    constexpr uint8_t code[] = {0, 0, 0, 1};
    return (data.size() >= 4 && std::equal(code, code + 4, data.begin())) ||
           (data.size() >= 3 && std::equal(code + 1, code + 4, data.begin()));
}

}  // namespace

std::shared_ptr<MediaWriter> MediaWriter::createMovWriter(const MediaWriterSetting& setting) {
    return std::make_shared<MovWriter>(setting);
}

void MediaWriter::setAudioCodecPara(const AudioStreamParameter& parameters) {
    if (!setting_.hasAudio)
        av_log(nullptr, AV_LOG_WARNING, "%s with disable audio stream muxing\n", __func__);
    audio_ = parameters;
    audioSet_ = true;
}

void MediaWriter::setVideoCodecPara(const VideoStreamParameter& parameters) {
    if (!setting_.hasVideo)
        av_log(nullptr, AV_LOG_WARNING, "%s with disable video stream muxing\n", __func__);
    video_ = parameters;
    videoSet_ = true;
    // Must be asked before the conversion below, which replaces the start codes.
    annexB_ = hasStartCode(video_.extradata);
    av_log(nullptr, AV_LOG_INFO, "%s annexb:%d\n", __func__, annexB_);
    if (!annexB_) return;
    AvccExtradata record;
    if (record.annexbToAvcc(video_.extradata.data(), int(video_.extradata.size())) > 0)
        video_.extradata.assign(record.data(), record.data() + record.size());
}
