/*
 * Turns queued sound frames into an MP3 file on a worker thread. sendFrame() queues clones, the
 * loop takes them out and encodes them, and the encoder hands packets back to
 * onEncodedDataRecvCB(), which gives them to the muxer. The first failure stays in error_ and ends
 * the loop. startRecord() finishes the previous recording first, since path_, the encoder and the
 * muxer belong to the thread while it runs.
 */
#include "kestrom/host/Mp3Writer.h"

#include "kestrom/core/AVDataConcurrentQueue.h"
#include "kestrom/host/Mp3Encoder.h"
#include "kestrom/media/encode/AVStreamMuxer.h"

namespace duzevuzuve {

class Mp3Writer::FrameQueue : public AVDataConcurrentQueue<AVFrame> {};

Mp3Writer::Mp3Writer() : frames_(std::make_unique<FrameQueue>()) {
    threadName_ = "mp3writer";
}

Mp3Writer::~Mp3Writer() {
    finishRecord();
}

void Mp3Writer::startRecord(std::string path) {
    finishRecord();
    // Frames left over from a recording that ended in an error must not get into the new file.
    frames_->clearSafe();
    path_ = std::move(path);
    error_ = 0;
    begun_ = complete_ = false;
    if (!startThread()) error_ = AVERROR(EAGAIN);
}

void Mp3Writer::stopRecord() {
    stopThread();
}

bool Mp3Writer::finishRecord() {
    releaseHandleThread();
    if (!begun_) threadLoopInternal();  // the stop was quicker than the thread
    return complete_;
}

int Mp3Writer::changeRecordingPeriod() {
    stopThread();
    return ++recordingPeriod_;
}

void Mp3Writer::sendFrame(int period, AVFrame* frame) {
    if (period == recordingPeriod_ && !isQuit() && error_ == 0 && frame && frame->sample_rate > 0)
        frames_->pushSafe(AVFramePtr(av_frame_clone(frame)));
}

void Mp3Writer::threadLoopInternal() {
    begun_ = true;
    samples_ = 0;
    while (error_ == 0) {
        const AVFramePtr frame = frames_->popSafe(true);
        if (frame)
            encode(frame.get());
        else if (isQuit())  // all that was sent before the stop is written
            break;
    }
    // Flushing can bring last packets through onEncodedDataRecvCB(), so it comes before the muxer
    // is closed.
    if (encoder_) check(encoder_->encodeEOF(this));
    if (muxer_) check(muxer_->close());
    complete_ = muxer_ && error_ == 0;
    encoder_ = nullptr;
    muxer_ = nullptr;
    position_ = 0;
}

void Mp3Writer::encode(AVFrame* frame) {
    if (!encoder_ && !openEncoder(frame->sample_rate)) return check(AVERROR_EXTERNAL);
    // The time follows from the samples so far, not from the producer's pts: after 24000 at 48000
    // Hz it is 500000 us.
    frame->pts = samples_ * 1000000 / frame->sample_rate;
    position_ = frame->pts;
    samples_ += frame->nb_samples;
    check(encoder_->encodePushRecv(frame, this));
}

bool Mp3Writer::openEncoder(int sampleRate) {
    AudioEncSetting setting;
    setting.samplerate = sampleRate < 48000 ? 44100 : 48000;
    setting.channels = 2;
    setting.bitrate = 128000;
    encoder_ = std::make_unique<Mp3Encoder>();
    if (!encoder_->open(AV_CODEC_ID_MP3, setting)) encoder_ = nullptr;
    return encoder_ != nullptr;
}

void Mp3Writer::onEncodedDataRecvCB(AVPacket* packet) {
    // The muxer is made with the first packet; without one there is none, and complete_ stays
    // false.
    if (!muxer_) {
        muxer_ = std::make_unique<AVStreamMuxer>(path_);
        if (!muxer_->prepare(encoder_->getStreamParameters()) || !muxer_->start())
            check(muxer_->error());
    }
    if (error_ == 0) check(muxer_->write(packet, 0));
}

void Mp3Writer::check(int status) {
    if (status < 0 && status != AVERROR_EOF && error_ == 0) error_ = status;
}

}  // namespace duzevuzuve
