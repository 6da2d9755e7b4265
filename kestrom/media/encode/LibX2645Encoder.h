#pragma once

#include "kestrom/media/encode/FFmpegCommonEncoder.h"

namespace duzevuzuve {

// H.264 and HEVC in software, and any other video codec by its name.
class LibX2645Encoder : public FFmpegCommonEncoder {
protected:
    AVCodec* find_avcodec(const EncSetting& setting) override;
    bool init_avctx(AVCodecContext* context, const EncSetting& setting) override;
    int send(AVFrame* frame) override;

private:
    void setRateControl(const VideoEncSetting& setting);

    bool forceIdr_ = false;
};

}  // namespace duzevuzuve
