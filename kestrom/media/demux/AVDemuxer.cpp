/*
 * Holds what the demuxers share: their creation, the choice of streams, a search for key frames
 * and a text about the media. The last two rest on the virtual hasStream(), seekToUs(), read() and
 * getAVStreamParameters(), so they work with whichever reader is behind them. mode_ has one bit
 * each for sound and pictures, and reselectDemuxMode() stores it before changeDemuxMode() runs, so
 * that overrides can read it there.
 */
#include "kestrom/media/demux/AVDemuxer.h"

#include <algorithm>
#include <map>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/media/demux/AVAssetDemuxerWrapper.h"

// The wrapper picks the actual reader only in prepare(), so a path that can't be opened shows up
// there and not here.
std::shared_ptr<AVDemuxer> AVDemuxer::createDemuxer(const std::string& path) {
    return std::make_shared<AVAssetDemuxerWrapper>(path);
}

bool AVDemuxer::isPodLibrayFile(const std::string& path) {
    return beginWith(path, "ipod-library");
}

AVDemuxer::AVDemuxer(const std::string& path)
    : givenPath_(path), sourcePath_(translateFilePath(path)) {}

AVStreamParameters AVDemuxer::getAVStreamParameters(bool audio) const {
    AVStreamParameters params;
    getAVStreamParameters(params, audio);
    return params;
}

void AVDemuxer::discardStream(bool audio) {
    reselectDemuxMode(DemuxMode(mode_ & ~(audio ? kDemuxAudio : kDemuxVideo)));
}

void AVDemuxer::reselectDemuxMode(DemuxMode mode) {
    mode_ = mode;
    changeDemuxMode();
}

// Leaves sound discarded and the reading position moved, so a caller that goes on reading has to
// set both again. Times before the range are not filtered out. When cancelled, it returns false
// but keeps the times found so far.
bool AVDemuxer::findKeyFrameTimes(const duzevuzuve::AVTimeRange& range, std::vector<int64_t>& out,
                                  const std::function<bool()>& cancel) {
    out.clear();
    discardStream(true);
    if (!hasStream(false) || seekToUs(range.getStartUs()) < 0) return false;
    const AVPacketPtr packet = newAVPacket();
    // When the packet is decoded. Programme streams time only some; the others follow one another.
    int64_t time = AV_NOPTS_VALUE;
    for (bool more = true; more && read(packet.get(), false); av_packet_unref(packet.get())) {
        if (cancel && cancel()) return false;
        if (packet->dts != AV_NOPTS_VALUE) time = packet->dts;
        const int64_t shown = packet->pts != AV_NOPTS_VALUE ? packet->pts : time;
        if (packet->flags & AV_PKT_FLAG_KEY && shown != AV_NOPTS_VALUE) out.push_back(shown);
        // Decoding times are compared because they rise steadily, while pts jump back and forth.
        // The packet that reaches the end is still recorded.
        more = time == AV_NOPTS_VALUE || time < range.getEndUs();
        // If only the first of several 40000 us packets is timed, at 0, the next count as 40000
        // and 80000.
        if (time != AV_NOPTS_VALUE) time += packet->duration;
    }
    return true;
}

std::string AVDemuxer::getVideoInfo(bool detailed) const {
    std::map<std::string, std::string> info{{"duration", std::to_string(duration_ / 1000)}};
    // A discarded stream counts as absent, so its entries are left out.
    if (hasStream(false)) {
        const AVStreamParameters stream = getAVStreamParameters(false);
        const AVCodecParameters* codec = stream.codecpar;
        info["width"] = std::to_string(codec->width);
        info["height"] = std::to_string(codec->height);
        info["vcodec"] = avcodec_get_name(codec->codec_id);
        // FFmpeg returns null for the name of an unknown value, which must not be assigned to a
        // std::string directly.
        info["colpri"] = toStdString(av_color_primaries_name(codec->color_primaries));
        info["coltrc"] = toStdString(av_color_transfer_name(codec->color_trc));
        info["colspace"] = toStdString(av_color_space_name(codec->color_space));
        if (detailed) {
            info["pixfmt"] = toStdString(av_get_pix_fmt_name(AVPixelFormat(codec->format)));
            // Whole division turns 30000/1001 into 29, and max() keeps a zero denominator from
            // being divided by.
            info["fps"] = std::to_string(stream.frameRate.num / std::max(stream.frameRate.den, 1));
            info["colrange"] = toStdString(av_color_range_name(codec->color_range));
            info["chromaloc"] = toStdString(av_chroma_location_name(codec->chroma_location));
            // The rotation counts quarter turns: 3 gives 270.
            info["rotation"] = std::to_string(stream.rotation * 90);
            info["displaywidth"] = std::to_string(stream.displayWidth);
            info["displayheight"] = std::to_string(stream.displayHeight);
        }
    }
    if (hasStream(true)) {
        const AVStreamParameters stream = getAVStreamParameters(true);
        const AVCodecParameters* codec = stream.codecpar;
        info["acodec"] = avcodec_get_name(codec->codec_id);
        info["samplerate"] = std::to_string(codec->sample_rate);
        info["channels"] = std::to_string(codec->channels);
        if (detailed)
            info["samplefmt"] = toStdString(av_get_sample_fmt_name(AVSampleFormat(codec->format)));
    }
    return convertDictToString(info);
}
