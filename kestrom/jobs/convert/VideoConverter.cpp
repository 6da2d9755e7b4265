#include "kestrom/jobs/convert/VideoConverter.h"

#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/media/encode/LibX2645Encoder.h"

namespace duzevuzuve {

void checkVideoEncSettingForConverter(VideoEncSetting& setting, JobInput& input,
                                      VideoFormatID format) {
    input.checkInput();
    setting.codecname = get_videoconverter_codec_name(setting.codecname, format, input.info);
    fitVideoEncSetting(setting, input.info, format);
}

VideoConverter::VideoConverter(const JobInput& input, VideoFormatID format,
                               const VideoEncSetting& setting, std::function<bool()> cancel)
    : AVConverter(
          input, {AV_PIX_FMT_YUV420P, setting.width, setting.height, {setting.framerate, 1}},
          std::move(cancel),
          {.useHwDecoder = true, .applyRotation = !carriesRotation(format), .useFilter = true}),
      format_(format),
      setting_(setting),
      rotation_(carriesRotation(format) ? VideoOrientation(input.info.rotation) : kOrientation0) {}

std::unique_ptr<AVStreamEncoder> VideoConverter::openEncoder(const AVFrame* frame) {
    const AVCodec* named = avcodec_find_encoder_by_name(setting_.codecname.c_str());
    VideoEncSetting setting = setting_;
    setting.width = frame->width;
    setting.height = frame->height;
    setting.pixfmt = setting.swPixfmt = frame->format;
    const auto adjust = [&](AVStreamParameters& stream) {
        AVCodecParameters* par = stream.codecpar;
        stream.rotation = rotation_;
        for (const auto& [name, value] : getEncoderSpeedOptions(format_))
            av_dict_set(&stream.options, name.c_str(), value.c_str(), 0);
        par->color_range = frame->color_range;
        par->color_primaries = frame->color_primaries;
        par->color_trc = frame->color_trc;
        par->color_space = frame->colorspace;
        par->chroma_location = frame->chroma_location;
    };
    auto encoder = std::make_unique<LibX2645Encoder>();
    if (!encoder->open(named ? named->id : get_videoconverter_codec_id(format_), setting, adjust))
        return nullptr;
    return encoder;
}

}  // namespace duzevuzuve
