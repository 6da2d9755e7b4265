#include "kestrom/jobs/FrameEncoder.h"

#include "kestrom/media/encode/FFmpegVTBEncoder.h"
#include "kestrom/media/encode/LibX2645Encoder.h"
#include "kestrom/media/filter/VTBFrame.h"

namespace duzevuzuve {

VideoEncSetting plainVideoEncSetting() {
    VideoEncSetting setting;
    setting.preset = "ultrafast";
    setting.rcmode = kRateConstantQuality;
    setting.crf = 22;
    return setting;
}

std::unique_ptr<AVStreamEncoder> openFrameEncoder(VideoEncSetting setting, const AVFrame& picture,
                                                  VideoOrientation rotation) {
    setting.width = picture.width;
    setting.height = picture.height;
    setting.pixfmt = picture.format;
    setting.swPixfmt = getPixfmtFromVTBFrame(&picture);
    setting.checkBitrate();
    setting.print();
    const bool device = setting.hwencoder && (setting.swPixfmt == AV_PIX_FMT_YUV420P ||
                                              setting.swPixfmt == AV_PIX_FMT_NV12);
    std::unique_ptr<AVStreamEncoder> encoder;
    if (device)
        encoder = std::make_unique<FFmpegVTBEncoder>();
    else
        encoder = std::make_unique<LibX2645Encoder>();
    const auto describe = [&](AVStreamParameters& stream) {
        stream.rotation = rotation;
        describePictures(*stream.codecpar, picture);
    };
    return encoder->open(AV_CODEC_ID_H264, setting, describe) ? std::move(encoder) : nullptr;
}

void describePictures(AVCodecParameters& stream, const AVFrame& picture) {
    stream.sample_aspect_ratio = picture.sample_aspect_ratio;
    stream.color_range = picture.color_range;
    stream.color_primaries = picture.color_primaries;
    stream.color_trc = picture.color_trc;
    stream.color_space = encodedColorSpace(picture.colorspace);
    stream.chroma_location = picture.chroma_location;
}

AVColorSpace encodedColorSpace(int source) {
    return source == AVCOL_SPC_RGB ? AVCOL_SPC_SMPTE170M : AVColorSpace(source);
}

}  // namespace duzevuzuve
