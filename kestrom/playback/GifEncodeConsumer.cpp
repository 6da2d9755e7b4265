/*
 * Supplies the two hooks that make the base class's encoding thread write a GIF: one opens the
 * encoder with the export's video settings, the other reads the drawn picture back as RGBA.
 */
#include "kestrom/playback/GifEncodeConsumer.h"

#include "kestrom/graphics/Yuv420PMediaConverter.h"
#include "kestrom/media/encode/GIFEncoder.h"

namespace duzevuzuve {

std::unique_ptr<AVStreamEncoder> GifEncodeConsumer::openEncoder() {
    auto encoder = std::make_unique<GIFEncoder>();
    if (!encoder->open(AV_CODEC_ID_GIF, setting().vsetting)) return nullptr;
    return encoder;
}

std::function<AVFramePtr()> GifEncodeConsumer::readFrame(Graphic& graphic) {
    const VideoEncSetting& video = setting().vsetting;
    return hold(graphic.getyuv420Converter(video.width, video.height)
                    ->getRGBAFrame(graphic.getCurrentTarget()));
}

}  // namespace duzevuzuve
