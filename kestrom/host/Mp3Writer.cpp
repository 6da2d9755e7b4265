#include "kestrom/host/Mp3Writer.h"

namespace duzevuzuve {

Mp3Writer::Mp3Writer() {
    threadName_ = "mp3writer";
}

Mp3Writer::~Mp3Writer() {
    releaseHandleThread();
}

void Mp3Writer::startRecord(std::string path) {
    releaseHandleThread();
    frames_.clearSafe();
    path_ = std::move(path);
    stopped_ = false;
    startThread();
}

void Mp3Writer::stopRecord() {
    stopThread();
}

int Mp3Writer::changeRecordingPeriod() {
    stopThread();
    return ++recordingPeriod_;
}

void Mp3Writer::sendFrame(int period, AVFrame* frame) {
    if (period == recordingPeriod_ && !isQuit() && !stopped_ && frame->sample_rate > 0)
        frames_.pushSafe(AVFramePtr(av_frame_clone(frame)));
}

void Mp3Writer::threadLoopInternal() {
    samples_ = 0;
    while (!stopped_) {
        const AVFramePtr frame = frames_.popSafe(true);
        if (frame)
            encode(frame.get());
        else if (isQuit())  // all that was sent before the stop is written
            break;
    }
    if (encoder_) encoder_->encodeEOF(this);
    encoder_ = nullptr;
    muxer_ = nullptr;
    position_ = 0;
}

void Mp3Writer::encode(AVFrame* frame) {
    if (!encoder_ && !openEncoder(frame->sample_rate)) {
        stopped_ = true;
        return;
    }
    frame->pts = samples_ * 1000000 / frame->sample_rate;
    position_ = frame->pts;
    samples_ += frame->nb_samples;
    encoder_->encodePushRecv(frame, this);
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
    if (!muxer_) {
        muxer_ = std::make_unique<AVStreamMuxer>(path_);
        stopped_ = !muxer_->prepare(encoder_->getStreamParameters()) || !muxer_->start();
    }
    if (!stopped_ && muxer_->write(packet, 0) < 0) stopped_ = true;
}

}  // namespace duzevuzuve
