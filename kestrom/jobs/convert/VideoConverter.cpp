#include "kestrom/jobs/convert/VideoConverter.h"

#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/jobs/FrameEncoder.h"
#include "kestrom/media/encode/LibX2645Encoder.h"

namespace duzevuzuve {

void checkVideoEncSettingForConverter(VideoEncSetting& setting, JobInput& input,
                                      VideoFormatID format) {
    input.checkInput();
    setting.codecname = get_videoconverter_codec_name(setting.codecname, format, input.info);
    fitVideoEncSetting(setting, input.info, format);
}

namespace {

// The shape of a pixel, for frames that leave it to their container; as stored or upright.
AVRational pixelShape(const MediaInfo& info, bool upright) {
    AVRational shape{1, 1};
    if (info.displayWidth > 0 && info.displayHeight > 0)
        av_reduce(&shape.num, &shape.den, int64_t{info.displayWidth} * info.height,
                  int64_t{info.displayHeight} * info.width, 1000);
    return upright && isQuarterTurned(VideoOrientation(info.rotation)) ? av_inv_q(shape) : shape;
}

// These codecs count pictures, so none may come faster than they say.
bool hasFixedRate(VideoFormatID format) {
    const AVCodecID codec = get_videoconverter_codec_id(format);
    return codec == AV_CODEC_ID_MPEG2VIDEO || codec == AV_CODEC_ID_RV20;
}

}  // namespace

VideoConverter::VideoConverter(const JobInput& input, VideoFormatID format,
                               const VideoEncSetting& setting, std::function<bool()> cancel)
    : AVConverter(input,
                  {AV_PIX_FMT_YUV420P, setting.width, setting.height, {setting.framerate, 1}},
                  std::move(cancel),
                  {.useHwDecoder = true,
                   .convertFps = hasFixedRate(format),
                   .applyRotation = !carriesRotation(format),
                   .useFilter = true}),
      format_(format),
      setting_(setting),
      rotation_(carriesRotation(format) ? VideoOrientation(input.info.rotation) : kOrientation0),
      pixelShape_(pixelShape(input.info, !carriesRotation(format))) {}

AVFrame* VideoConverter::adapt(AVFrame* frame) {
    if (frame->sample_aspect_ratio.num == 0) frame->sample_aspect_ratio = pixelShape_;
    // The reader leaves relatives of the plain format, such as those with alpha, as they are.
    return frame->format == AV_PIX_FMT_YUV420P ? frame : plainFormat_.sendRecvFrame(frame);
}

std::unique_ptr<AVStreamEncoder> VideoConverter::openEncoder(const AVFrame* frame) {
    const AVCodec* named = avcodec_find_encoder_by_name(setting_.codecname.c_str());
    VideoEncSetting setting = setting_;
    setting.width = frame->width;
    setting.height = frame->height;
    setting.pixfmt = setting.swPixfmt = frame->format;
    const auto adjust = [&](AVStreamParameters& stream) {
        stream.rotation = rotation_;
        for (const auto& [name, value] : getEncoderSpeedOptions(format_))
            av_dict_set(&stream.options, name.c_str(), value.c_str(), 0);
        describePictures(*stream.codecpar, *frame);
    };
    auto encoder = std::make_unique<LibX2645Encoder>();
    if (!encoder->open(named ? named->id : get_videoconverter_codec_id(format_), setting, adjust))
        return nullptr;
    return encoder;
}

}  // namespace duzevuzuve
