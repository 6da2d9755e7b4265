#pragma once

#include "kestrom/media/encode/FFmpegEncoderWithFilter.h"

namespace duzevuzuve {

class GIFEncoder : public FFmpegEncoderWithFilter {
protected:
    AVCodec* find_avcodec(const EncSetting& setting) override;
    bool init_avctx(AVCodecContext* context, const EncSetting& setting) override;
    void on_opened_avctx(AVCodecContext* context) override;
};

}  // namespace duzevuzuve
