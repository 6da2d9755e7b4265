/*
 * Sets up FFmpeg's "aac" encoder, with planar float samples and a usable bit rate.
 */
#include "kestrom/media/encode/AACEncoder.h"

namespace duzevuzuve {

int AACEncoder::getFrameSize() const {
    // Before there is a context, 1024 stands in, the usual number of samples in an AAC frame.
    return context() ? context()->frame_size : 1024;
}

int AACEncoder::getInitPadding() const {
    return context() ? context()->initial_padding : 0;
}

AVCodec* AACEncoder::find_avcodec(const EncSetting& setting) {
    return avcodec_find_encoder_by_name("aac");
}

bool AACEncoder::init_avctx(AVCodecContext* context, const EncSetting& setting) {
    context->sample_fmt = AV_SAMPLE_FMT_FLTP;
    // Needs the channels to be set already: stereo gets 128000.
    if (context->bit_rate <= 10000) {
        context->bit_rate = 64000 * context->channels;
        av_log(nullptr, AV_LOG_WARNING, "AAC bitrate too low, reset to %d\n",
               int(context->bit_rate));
    }
    return true;
}

void AACEncoder::on_opened_avctx(AVCodecContext* context) {
    if (convert_) setAudioConversion(context);
}

}  // namespace duzevuzuve
