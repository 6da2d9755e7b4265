/*
 * Fills in the hooks of FFmpegEncodeConsumer for VideoToolbox: one opens the encoder, the other
 * gets the rendered picture as a pixel buffer frame.
 */
#include "kestrom/playback/VTBEncodeConsumer.h"

#include "kestrom/graphics/Yuv420PMediaConverter.h"
#include "kestrom/media/encode/FFmpegVTBEncoder.h"

namespace duzevuzuve {

std::unique_ptr<AVStreamEncoder> VTBEncodeConsumer::openEncoder() {
    // A copy, because the pixel format set next must not reach the shared setting, which a
    // fallback to the software encoder reads too.
    VideoEncSetting video = setting().vsetting;
    video.pixfmt = AV_PIX_FMT_VIDEOTOOLBOX;
    auto encoder = std::make_unique<FFmpegVTBEncoder>();
    if (!encoder->open(AV_CODEC_ID_NONE, video, tagColors)) return nullptr;
    return encoder;
}

std::function<AVFramePtr()> VTBEncodeConsumer::readFrame(Graphic& graphic) {
    const VideoEncSetting& video = setting().vsetting;
    Yuv420PMediaConverter* converter = graphic.getyuv420Converter(video.width, video.height);
    KGLRenderTarget* target = graphic.getCurrentTarget();
    // The YUV converter returns its own function, which yields the frame when called. The RGBA
    // frame is there already, so hold() wraps it to fit the same return type.
    if (!video.rgbaformat) return converter->beginPixelBufferYuvFrame(target);
    return hold(converter->getPixelBufferRGBAFrame(target));
}

}  // namespace duzevuzuve
