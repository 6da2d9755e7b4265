/*
 * Surrounds a sound processor with optional format converters. A pushed frame goes through the
 * input converter, which hands its output back through onAVStreamFilterReceived(), or directly to
 * process(). From there the subclass gets it, and what is ready moves on to the output converter;
 * without one it waits in the subclass until recv() asks.
 */
#include "kestrom/media/speed/SndTouchProcessor.h"

namespace duzevuzuve {
namespace {

std::unique_ptr<AudioFFmpegStreamFilter> createConverter(const AVSampleAttributes& from,
                                                         const AVSampleAttributes& to) {
    if (from.equal(to)) return nullptr;
    return std::make_unique<AudioFFmpegStreamFilter>(from, to);
}

}  // namespace

SndTouchProcessor::SndTouchProcessor(AVSampleFormat processing)
    : AVStreamFilter(false), processing_(processing) {
    inputFormat_ = outputFormat_ = AVSampleAttributes(processing, 44100, 2);
}

void SndTouchProcessor::setAudioParameter(const AVSampleAttributes& in,
                                          const AVSampleAttributes& out) {
    inputFormat_ = in;
    outputFormat_ = out;
    // Rate and channels stay those of the input, so the input converter changes only the sample
    // format and any other difference is left to the output converter.
    const AVSampleAttributes processing(processing_, in.sampleRate, in.channels);
    inputConverter_ = createConverter(in, processing);
    outputConverter_ = createConverter(processing, out);
    onSetAudioParameter(processing);
}

int SndTouchProcessor::push(AVFrame* frame) {
    if (ended_) return AVERROR_EOF;
    if (!frame) {
        // The converter may still hold samples, so it is drained into process() before the
        // processor hears of the end.
        if (inputConverter_) inputConverter_->filterEOF(this);
        process(nullptr);
        ended_ = true;
    } else if (inputConverter_) {
        inputConverter_->filterPushRecv(frame, this);
    } else {
        process(frame);
    }
    return 0;
}

void SndTouchProcessor::onAVStreamFilterReceived(AVStreamFilter* from, AVFrame* frame) {
    if (from == inputConverter_.get())
        process(frame);
    else
        AVStreamFilter::onAVStreamFilterReceived(from, frame);
}

void SndTouchProcessor::process(AVFrame* frame) {
    onPutSndTouch(frame);
    if (!outputConverter_) return;
    av_frame_unref(processed_.get());
    if (onRecvSndTouch(processed_.get()) > 0) outputConverter_->push(processed_.get());
    // Told last, so that the processor's remaining samples get in before the converter's end.
    if (!frame) outputConverter_->push(nullptr);
}

int SndTouchProcessor::recv(AVFrame* frame) {
    if (outputConverter_) return outputConverter_->recv(frame);
    av_frame_unref(frame);
    if (onRecvSndTouch(frame) > 0) return 0;
    // The end is reported only once the subclass has nothing more to give; before that, an empty
    // result just means that more input is needed.
    return ended_ ? AVERROR_EOF : AVERROR(EAGAIN);
}

int SndTouchProcessor::flush() {
    reset();
    return AVStreamFilter::flush();
}

void SndTouchProcessor::close() {
    reset();
    AVStreamFilter::close();
}

void SndTouchProcessor::reset() {
    onFlushSndTouch();
    if (inputConverter_) inputConverter_->flush();
    if (outputConverter_) outputConverter_->flush();
    // Lets push() accept frames again after an end.
    ended_ = false;
}

}  // namespace duzevuzuve
