#pragma once

#include <cstdint>

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/core/FFmpeg.h"

// Points the frame at the caller's interleaved samples without copying. With a sample position the
// frame gets its time from it and moves it on; without one the frame has no time.
void avframe_encapsulate_from_audiodata(AVFrame* frame, uint8_t* data, int size,
                                        const AVSampleAttributes& format,
                                        int64_t* samplePos = nullptr);

int avframe_get_audio_buffer(AVFrame* frame, const AVSampleAttributes& format, int nbSamples);

// Wraps a running stream of raw sound into frames whose times follow from the samples so far.
class AudioDataAVFrameEncapsulator {
public:
    void resetFormat(const AVSampleAttributes& format);
    // The given frame, or null when there is nothing to wrap.
    AVFrame* encapsulate(uint8_t* data, int size, AVFrame* frame);
    void restart() { samplePos_ = 0; }

private:
    int64_t samplePos_ = 0;
    AVSampleAttributes format_;
};
