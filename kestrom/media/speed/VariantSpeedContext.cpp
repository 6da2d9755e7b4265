#include "kestrom/media/speed/VariantSpeedContext.h"

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

void VariantSpeedContext::onPutSamples(const uint8_t* data, int offset, int count) {
    const short* samples = reinterpret_cast<const short*>(data) + offset * channels_;
    while (count > 0) {
        const int run = onset_.framesBefore(samples, count, channels_, sampleRate_);
        stretch_.putSamples(samples, run);
        samples += run * channels_;
        count -= run;
        if (count > 0) stretch_.eof();
    }
}

void VariantSpeedContext::onClear() {
    stretch_.clear();
    onset_.clear();
}

int VariantSpeedContext::onReceiveSamples(AVFrame* frame) {
    const int count = int(stretch_.numSamples());
    if (count == 0 ||
        avframe_get_audio_buffer(frame, sampleRate_, channels_, 0, AV_SAMPLE_FMT_S16, count) < 0)
        return 0;
    return int(stretch_.receiveSamples(reinterpret_cast<short*>(frame->data[0]), count));
}

}  // namespace duzevuzuve
