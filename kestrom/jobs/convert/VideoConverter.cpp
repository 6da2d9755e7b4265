#include "kestrom/jobs/convert/VideoConverter.h"

#include <algorithm>
#include <cmath>

#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/jobs/FrameEncoder.h"
#include "kestrom/media/encode/LibX2645Encoder.h"
#include "kestrom/media/filter/FilterDescriptions.h"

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

}  // namespace

// Pictures are turned where the container can't tell, or tells of others.
VideoConverter::VideoConverter(const JobInput& input, VideoFormatID format,
                               const VideoEncSetting& setting, std::function<bool()> cancel,
                               const std::string& rhythm, const PictureLayout& before, bool first)
    : AVConverter(input,
                  {AV_PIX_FMT_YUV420P,
                   before.width > 0 ? 0 : setting.width,
                   before.width > 0 ? 0 : setting.height,
                   {setting.framerate, 1}},
                  std::move(cancel),
                  {.useHwDecoder = true,
                   .applyRotation = !carriesRotation(format) || before.width > 0,
                   .rebaseTimestamps = true,
                   .useFilter = true,
                   .filter = rhythm,
                   .repeatLast = true,
                   .neverEmpty = first}),
      format_(format),
      setting_(setting),
      layout_(before),
      upright_(!carriesRotation(format) || before.width > 0),
      pixelShape_(pixelShape(input.info, upright_)) {
    if (!upright_) layout_.rotation = VideoOrientation(input.info.rotation);
}

AVFrame* VideoConverter::adapt(AVFrame* frame) {
    if (frame->sample_aspect_ratio.num == 0) frame->sample_aspect_ratio = pixelShape_;
    if (layout_.width == 0) {
        layout_.width = frame->width;
        layout_.height = frame->height;
        layout_.pixelShape = frame->sample_aspect_ratio;
    }
    if (const std::string fitting = fittingDesc(*frame); !fitting.empty()) {
        if (fitting != fitting_) fit_.emplace(fitting_ = fitting);
        frame = fit_->sendRecvFrame(frame);
    }
    // The reader leaves relatives of the plain format, such as those with alpha, as they are.
    return !frame || frame->format == AV_PIX_FMT_YUV420P ? frame
                                                         : plainFormat_.sendRecvFrame(frame);
}

// Brings a picture into the layout; empty when it is there already.
std::string VideoConverter::fittingDesc(const AVFrame& frame) const {
    const VideoOrientation back =
        upright_ ? VideoOrientation((4 - layout_.rotation) % 4) : kOrientation0;
    const AVRational shape = layout_.pixelShape;
    if (frame.width == layout_.width && frame.height == layout_.height && back == kOrientation0 &&
        av_cmp_q(frame.sample_aspect_ratio, shape) == 0)
        return {};

    const bool across = isQuarterTurned(back);
    const int width = across ? layout_.height : layout_.width;
    const int height = across ? layout_.width : layout_.height;
    // Of the picture, in pixels of the layout.
    const double ratio = av_q2d(frame.sample_aspect_ratio) * frame.width / frame.height /
                         av_q2d(across ? av_inv_q(shape) : shape);
    const auto side = [](double wanted, int most) {
        return std::clamp(int(std::lround(wanted / 2)) * 2, std::min(2, most), most);
    };
    return getFFmpegImageScaleDesc(&frame, side(height * ratio, width),
                                   side(width / ratio, height)) +
           vformat2string(",pad=%d:%d:-1:-1,", width, height) +
           getFFmpegImageRotateDesc(&frame, back) +
           vformat2string(",setsar=%d/%d", shape.num, shape.den);
}

std::unique_ptr<AVStreamEncoder> VideoConverter::openEncoder(const AVFrame* frame) {
    const AVCodec* named = avcodec_find_encoder_by_name(setting_.codecname.c_str());
    VideoEncSetting setting = setting_;
    setting.width = frame->width;
    setting.height = frame->height;
    setting.pixfmt = setting.swPixfmt = frame->format;
    const auto adjust = [&](AVStreamParameters& stream) {
        stream.rotation = layout_.rotation;
        for (const auto& [name, value] : getEncoderOptions(format_))
            av_dict_set(&stream.options, name.c_str(), value.c_str(), 0);
        describePictures(*stream.codecpar, *frame);
    };
    auto encoder = std::make_unique<LibX2645Encoder>();
    if (!encoder->open(named ? named->id : get_videoconverter_codec_id(format_), setting, adjust))
        return nullptr;
    return encoder;
}

}  // namespace duzevuzuve
