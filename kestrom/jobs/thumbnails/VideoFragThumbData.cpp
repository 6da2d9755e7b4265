/*
 * Carries the format of thumbnails from the first picture, through a dictionary of FFmpeg's names,
 * to the decoder that later opens the stored packets. setMetaDictFromAVFrame() fills the
 * dictionary on encoding and obtainStreamParameters() turns its names back into values.
 */
#include "kestrom/jobs/thumbnails/VideoFragThumbData.h"

#include "kestrom/core/StringUtils.h"

namespace duzevuzuve {

void VideoFragThumbData::setMetaDictFromAVFrame(const AVFrame& frame) {
    metadata = {
        {"colpri", toStdString(av_color_primaries_name(frame.color_primaries))},
        {"coltrc", toStdString(av_color_transfer_name(frame.color_trc))},
        {"colspace", toStdString(av_color_space_name(frame.colorspace))},
        {"colrange", toStdString(av_color_range_name(frame.color_range))},
        {"chromaloc", toStdString(av_chroma_location_name(frame.chroma_location))},
        {"pixfmt", toStdString(av_get_pix_fmt_name(AVPixelFormat(frame.format)))},
    };
}

void VideoFragThumbData::obtainStreamParameters(AVStreamParameters& out) const {
    AVCodecParameters& codec = *out.codecpar;
    const auto read = [this](const char* key, auto& value, int (*fromName)(const char*)) {
        const auto entry = metadata.find(key);
        // A missing key counts like an unknown name, and both leave the decoder's default in
        // place. Zero is a real value, as for yuv420p, so only negative numbers are refused.
        const int known = entry == metadata.end() ? -1 : fromName(entry->second.c_str());
        if (known >= 0) value = std::decay_t<decltype(value)>(known);
    };
    read("colpri", codec.color_primaries, av_color_primaries_from_name);
    read("coltrc", codec.color_trc, av_color_transfer_from_name);
    read("colspace", codec.color_space, av_color_space_from_name);
    read("colrange", codec.color_range, av_color_range_from_name);
    read("chromaloc", codec.chroma_location, av_chroma_location_from_name);
    read("pixfmt", codec.format, [](const char* name) { return int(av_get_pix_fmt(name)); });
    if (extradata) out.setCodecExtradata(extradata->data(), extradata->size());
    out.setCodecTypeAndId(AVMEDIA_TYPE_VIDEO, AV_CODEC_ID_H264);
    codec.width = out.displayWidth = width;
    codec.height = out.displayHeight = height;
    out.frameRate = {frameRate, 1};
    // Packets carry microseconds. Another time base would give their times a wrong meaning for the
    // decoder, and pictures are matched with packets by time.
    out.timeBase = {1, 1000000};
}

}  // namespace duzevuzuve
