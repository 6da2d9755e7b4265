#include "kestrom/media/encode/GIFEncoder.h"

#include "kestrom/core/AVSampleAttributes.h"

namespace duzevuzuve {

AVCodec* GIFEncoder::find_avcodec(const EncSetting& setting) {
    return avcodec_find_encoder(AV_CODEC_ID_GIF);
}

bool GIFEncoder::init_avctx(AVCodecContext* context, const EncSetting& setting) {
    context->pix_fmt = AV_PIX_FMT_BGR8;
    streamPar_.codecpar->format = AV_PIX_FMT_BGR8;
    return true;
}

void GIFEncoder::on_opened_avctx(AVCodecContext* context) {
    const AVSampleAttributes format(context->pix_fmt, context->width, context->height);
    setFilter(std::make_shared<FFmpegStreamFilter>(format.getVideoFormatString(), true));
}

}  // namespace duzevuzuve
