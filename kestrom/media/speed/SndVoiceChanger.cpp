/*
 * Passes sound through the stretcher and hands out what is ready, in frames of 16-bit samples. A
 * new tone reaches the stretcher only when setParameter() returns true.
 */
#include "kestrom/media/speed/SndVoiceChanger.h"

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

void SndVoiceChanger::setPitchTempoRate(double pitch, double tempo, double rate) {
    if (tone_.setParameter(pitch, tempo, rate)) stretcher_.setPitchTempoRate(pitch, tempo, rate);
}

void SndVoiceChanger::onSetAudioParameter(const AVSampleAttributes& processing) {
    sampleRate_ = processing.sampleRate;
    channels_ = processing.channels;
    stretcher_.setFormat(sampleRate_, channels_);
}

void SndVoiceChanger::onPutSndTouch(const AVFrame* frame) {
    // Null marks the end of the input, so the stretcher brings out what it still owes.
    if (!frame) return stretcher_.finish();
    stretcher_.put(reinterpret_cast<const short*>(frame->data[0]), frame->nb_samples);
}

int SndVoiceChanger::onRecvSndTouch(AVFrame* frame) {
    const int count = int(stretcher_.ready().numSamples());
    // Without a buffer nothing is taken, so the samples wait in ready() for the next call.
    if (count == 0 ||
        avframe_get_audio_buffer(frame, sampleRate_, channels_, 0, AV_SAMPLE_FMT_S16, count) < 0)
        return 0;
    return int(stretcher_.ready().receiveSamples(reinterpret_cast<short*>(frame->data[0]), count));
}

}  // namespace duzevuzuve
