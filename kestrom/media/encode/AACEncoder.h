#pragma once

#include "kestrom/media/encode/FFmpegEncoderWithFilter.h"

namespace duzevuzuve {

class AACEncoder : public FFmpegEncoderWithFilter {
public:
    // With `convert`, frames of any format and length are taken; without, they must fit the codec.
    explicit AACEncoder(bool convert) : convert_(convert) {}

    int getFrameSize() const;    // samples
    int getInitPadding() const;  // samples of silence that the codec puts first

protected:
    AVCodec* find_avcodec(const EncSetting& setting) override;
    bool init_avctx(AVCodecContext* context, const EncSetting& setting) override;
    void on_opened_avctx(AVCodecContext* context) override;

private:
    bool convert_;
};

}  // namespace duzevuzuve
