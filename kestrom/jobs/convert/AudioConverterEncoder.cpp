#include "kestrom/jobs/convert/AudioConverterEncoder.h"

namespace duzevuzuve {

bool AudioConverterEncoder::open(const AudioEncSetting& setting) {
    quality_ = get_audioconverter_bitrate(format_, setting.vbr, av_clipl_int32(setting.bitrate),
                                          setting.samplerate, setting.channels);
    const auto adjust = [&](AVStreamParameters& stream) {
        stream.codecpar->format =
            get_audioconverter_samplefmt(format_, setting.vbr, setting.bitdepth);
        stream.codecpar->bit_rate = quality_.bitRate;
    };
    const AVCodecID codec = get_audioconverter_codec_id(format_, setting.vbr, setting.bitdepth);
    return AVStreamEncoder::open(codec, setting, adjust);
}

AVCodec* AudioConverterEncoder::find_avcodec(const EncSetting& setting) {
    const auto& audio = std::get<AudioEncSetting>(setting);
    return avcodec_find_encoder_by_name(
        get_audioconverter_codec_name(format_, audio.vbr, audio.bitdepth).c_str());
}

bool AudioConverterEncoder::init_avctx(AVCodecContext* context, const EncSetting& setting) {
    AVDictionary** options = &streamPar_.options;
    if (format_ == kAudioOpus) {
        av_dict_set(options, "vbr", std::get<AudioEncSetting>(setting).vbr ? "on" : "off", 0);
    } else if (quality_.useQuality && (format_ == kAudioMp3 || format_ == kAudioOgg)) {
        context->flags |= AV_CODEC_FLAG_QSCALE;
        context->global_quality = quality_.quality * FF_QP2LAMBDA;
    } else if (quality_.useQuality) {
        av_dict_set_int(options, "vbr", quality_.quality, 0);
    }
    return true;
}

}  // namespace duzevuzuve
