#pragma once

#include "kestrom/jobs/MediaFormats.h"
#include "kestrom/media/encode/FFmpegEncoderWithFilter.h"

namespace duzevuzuve {

// Encodes sound for any output format of the jobs. Frames come in the format's sample format.
class AudioConverterEncoder : public FFmpegEncoderWithFilter {
public:
    explicit AudioConverterEncoder(AudioFmtID format) : format_(format) {}

    bool open(const AudioEncSetting& setting);

protected:
    AVCodec* find_avcodec(const EncSetting& setting) override;
    bool init_avctx(AVCodecContext* context, const EncSetting& setting) override;
    // Where joined sound has a gap, there is silence.
    void on_opened_avctx(AVCodecContext* context) override {
        setAudioConversion(context, "aresample=async=1:min_hard_comp=0.001,");
    }

private:
    const AudioFmtID format_;
    AudioQuality quality_;
};

}  // namespace duzevuzuve
