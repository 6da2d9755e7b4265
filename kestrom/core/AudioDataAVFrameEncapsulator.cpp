/*
 * Dresses raw interleaved samples as audio frames and derives each frame's time from a running
 * sample count. The encapsulator keeps that count and the format between calls, so a format has to
 * be set before the first buffer is wrapped.
 */
#include "kestrom/core/AudioDataAVFrameEncapsulator.h"

#include "kestrom/core/FFmpegUtils.h"

int avframe_get_audio_buffer(AVFrame* frame, const AVSampleAttributes& format, int nbSamples) {
    return avframe_get_audio_buffer(frame, format.sampleRate, format.channels, format.channelLayout,
                                    format.format, nbSamples);
}

void avframe_encapsulate_from_audiodata(AVFrame* frame, uint8_t* data, int size,
                                        const AVSampleAttributes& format, int64_t* samplePos) {
    // The frame gets a bare pointer and no buffer reference, so the caller's memory must outlast
    // its use.
    frame->data[0] = data;
    frame->extended_data = frame->data;
    frame->linesize[0] = size;
    frame->nb_samples = format.frameBytes ? size / format.frameBytes : 0;
    frame->format = format.format;
    frame->sample_rate = format.sampleRate;
    frame->channels = format.channels;
    frame->channel_layout = format.channelLayout;
    frame->pts = AV_NOPTS_VALUE;
    if (!samplePos) return;
    // Position 24000 at 48000 Hz gives 500000 us.
    frame->pts = format.sampleRate ? *samplePos * 1000000 / format.sampleRate : 0;
    *samplePos += frame->nb_samples;
}

void AudioDataAVFrameEncapsulator::resetFormat(const AVSampleAttributes& format) {
    if (format_.equal(format)) return;
    // The position is counted in samples, so a new rate rescales it to keep the time: 48000
    // samples at 48000 Hz become 44100 at 44100 Hz.
    if (format_.type == AVMEDIA_TYPE_AUDIO)
        samplePos_ =
            format_.sampleRate ? av_rescale(samplePos_, format.sampleRate, format_.sampleRate) : 0;
    format_ = format;
}

AVFrame* AudioDataAVFrameEncapsulator::encapsulate(uint8_t* data, int size, AVFrame* frame) {
    if (!data || !size || !frame) return nullptr;
    av_frame_unref(frame);
    avframe_encapsulate_from_audiodata(frame, data, size, format_, &samplePos_);
    return frame;
}
