#include "kestrom/media/encode/LibX2645Encoder.h"

#include <algorithm>

namespace duzevuzuve {
namespace {

// The profile for pictures of this format; empty where x265 finds it by itself. It takes no name
// for grey ones.
std::string chooseProfile(AVCodecID codec, AVPixelFormat format, const std::string& asked) {
    const AVPixFmtDescriptor* desc = av_pix_fmt_desc_get(format);
    const bool deep = desc->comp[0].depth > 8, grey = desc->nb_components < 3;
    const bool plain = !deep && !grey && desc->log2_chroma_w > 0 && desc->log2_chroma_h > 0;
    // Settings name H.264's profiles by default; HEVC's all begin with "main".
    if (codec == AV_CODEC_ID_HEVC) return plain && asked.starts_with("main") ? asked : "";
    if (plain) return asked.empty() ? "baseline" : asked;
    if (grey) return deep ? "high10" : "high";
    if (desc->log2_chroma_w == 0) return "high444";
    return desc->log2_chroma_h == 0 ? "high422" : "high10";
}

bool hasBFrames(AVCodecID codec) {
    return codec != AV_CODEC_ID_RV20 && codec != AV_CODEC_ID_MSMPEG4V2 &&
           codec != AV_CODEC_ID_MSMPEG4V3 && codec != AV_CODEC_ID_WMV2;
}

}  // namespace

AVCodec* LibX2645Encoder::find_avcodec(const EncSetting& setting) {
    const AVCodecID codec = streamPar_.codecpar->codec_id;
    if (codec == AV_CODEC_ID_HEVC) return avcodec_find_encoder_by_name("libx265");
    if (codec == AV_CODEC_ID_H264) return avcodec_find_encoder_by_name("libx264");
    const std::string& name = std::get<VideoEncSetting>(setting).codecname;
    return name.empty() ? avcodec_find_encoder(codec) : avcodec_find_encoder_by_name(name.c_str());
}

bool LibX2645Encoder::init_avctx(AVCodecContext* context, const EncSetting& setting) {
    const auto& video = std::get<VideoEncSetting>(setting);
    const AVCodecID codec = streamPar_.codecpar->codec_id;
    const bool x264or5 = codec == AV_CODEC_ID_H264 || codec == AV_CODEC_ID_HEVC;
    AVDictionary** options = &streamPar_.options;

    forceIdr_ = video.forceIdr;
    if (forceIdr_) {
        av_dict_set_int(options, "forced-idr", 1, 0);
        av_dict_set_int(options, "keyint_min", 1, 0);  // one may follow another at once
    }
    if (x264or5) {
        const std::string profile = chooseProfile(codec, context->pix_fmt, video.profile);
        if (!profile.empty()) av_dict_set(options, "profile", profile.c_str(), 0);
        av_dict_set(options, "preset", video.preset.empty() ? "ultrafast" : video.preset.c_str(),
                    0);
    }
    context->refs = std::max(video.refs, 1);  // x265 takes no less
    av_dict_set_int(options, "refs", context->refs, 0);
    if (hasBFrames(codec)) {
        context->max_b_frames = std::max(video.maxbframes, 0);
        av_dict_set_int(options, "bf", context->max_b_frames, 0);
    }
    const int byTime = int(float(video.framerate) * video.gopsec);
    context->gop_size =
        video.gopsize > 0 ? video.gopsize : std::max({byTime, video.framerate / 5, 1});
    av_dict_set_int(options, "g", context->gop_size, 0);
    // x265 would follow a bit rate rather than the quantiser.
    if (x264or5 && video.rcmode == kRateConstantQuantiser) context->bit_rate = 0;
    av_dict_set_int(options, "b", context->bit_rate, 0);
    if (video.threads > 0) av_dict_set_int(options, "threads", video.threads, 0);

    if (x264or5) {
        setRateControl(video);
        if (codec == AV_CODEC_ID_HEVC)  // it logs past FFmpeg
            av_dict_set(options, "x265-params", "log-level=error", AV_DICT_DONT_OVERWRITE);
    } else if (codec != AV_CODEC_ID_VP8) {
        context->strict_std_compliance = FF_COMPLIANCE_EXPERIMENTAL;
        // Some headers hold no finer clock, and all share out the bits by its ticks.
        context->time_base = av_inv_q(streamPar_.frameRate);
    }
    const AVDictionaryEntry* threads = av_dict_get(*options, "threads", nullptr, 0);
    av_log(nullptr, AV_LOG_INFO,
           "libx2645 encoder size =%dx%d, gop=%d, threads=%s, bitrate=%lld, avctx_bitrate = %lld\n",
           context->width, context->height, context->gop_size, threads ? threads->value : "auto",
           (long long)streamPar_.codecpar->bit_rate, (long long)context->bit_rate);
    return true;
}

int LibX2645Encoder::send(AVFrame* frame) {
    // A decoded frame still says what it was in its own file; the encoder would take it for an
    // order.
    if (frame && !forceIdr_) frame->pict_type = AV_PICTURE_TYPE_NONE;
    return FFmpegCommonEncoder::send(frame);
}

void LibX2645Encoder::setRateControl(const VideoEncSetting& setting) {
    const auto set = [this](const char* option, int64_t value) {
        av_dict_set_int(&streamPar_.options, option, value, 0);
    };
    switch (setting.rcmode) {
        case kRateConstantQuality:
            set("crf", setting.crf);
            break;
        case kRateCappedAverage:
            if (setting.swmaxrate > setting.swbitrate) set("maxrate", setting.swmaxrate);
            if (setting.swbufsize > setting.swbitrate) set("bufsize", setting.swbufsize);
            break;
        case kRateConstantQuantiser:
            set("qp", setting.qp);
            break;
        case kRateConstant:
            set("maxrate", setting.swbitrate);
            set("bufsize", setting.swbitrate);
            break;
        default:  // the average bit rate alone
            break;
    }
}

}  // namespace duzevuzuve
