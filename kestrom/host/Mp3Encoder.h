/*
 * Applies the audio settings to the MP3 codec context when on_opened_avctx() is called.
 */
#pragma once

#include "kestrom/media/encode/FFmpegEncoderWithFilter.h"

namespace duzevuzuve {

class Mp3Encoder : public FFmpegEncoderWithFilter {
protected:
    void on_opened_avctx(AVCodecContext* context) override { setAudioConversion(context); }
};

}  // namespace duzevuzuve
