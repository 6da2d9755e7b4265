#include "kestrom/media/filter/AVStreamFilter.h"

#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

int AVStreamFilter::filterPushRecv(AVFrame* frame, AVStreamFilterDataReceiver* receiver) {
    constexpr int kRetries = 4;
    int result = push(frame);
    for (int retry = 0; result == AVERROR(EAGAIN) && retry < kRetries; retry++) {
        const int received = handOn(receiver);
        if (received < 0 && received != AVERROR(EAGAIN)) return logged(received);
        result = push(frame);
    }
    filterRecv(receiver);
    return logged(result);
}

int AVStreamFilter::filterRecv(AVStreamFilterDataReceiver* receiver) {
    int result = 0;
    while (result >= 0) result = handOn(receiver);
    return result;
}

int AVStreamFilter::handOn(AVStreamFilterDataReceiver* receiver) {
    const int result = recv(workFrame_.get());
    if (result < 0) return result;
    receiver->onAVStreamFilterReceived(this, workFrame_.get());
    av_frame_unref(workFrame_.get());
    return result;
}

int AVStreamFilter::logged(int status) const {
    if (status < 0 && status != AVERROR(EAGAIN))
        av_log(nullptr, status == AVERROR_EOF ? AV_LOG_INFO : AV_LOG_ERROR, "filter %s error: %s\n",
               video_ ? "video" : "audio", avErrorString(status).c_str());
    return status;
}

int AVStreamFilter::filterEOF(AVStreamFilterDataReceiver* receiver) {
    if (receiver) {
        push(nullptr);
        filterRecv(receiver);
    }
    return flush();
}

int AVStreamFilter::flush() {
    reader_.reset();
    encapsulator_.restart();
    return 0;
}

void AVStreamFilter::close() {
    AVStreamFilter::flush();
}

bool AVStreamFilter::setSampleFormat(const AVSampleAttributes& format) {
    const bool changed = inputFormat_.update(format);
    if (format.type == AVMEDIA_TYPE_AUDIO) encapsulator_.resetFormat(inputFormat_);
    return changed;
}

int AVStreamFilter::pushAudioPackedData(uint8_t* data, int bytes) {
    AVFrame* frame = encapsulator_.encapsulate(data, bytes, packedFrame_.get());
    if (!frame) return 0;  // no bytes are no end of the stream
    const int result = push(frame);
    av_frame_unref(frame);
    return result;
}

int AVStreamFilter::recvAudioPackedData(uint8_t* buffer, int bytes) {
    int filled = 0;
    while (filled < bytes) {
        if (reader_.empty()) {
            if (recv(packedFrame_.get()) < 0) break;
            if (!reader_.format().equal(packedFrame_.get())) reader_.reset();
            reader_.addNewAVFrame(packedFrame_.get());
            av_frame_unref(packedFrame_.get());
        }
        filled += reader_.read(buffer + filled, bytes - filled);
    }
    return filled;
}

int AVStreamFilter::recvAudioPackedData(AudioPackedDataReceiver* receiver) {
    for (;;) {
        AVFrame* frame = packedFrame_.get();
        const int result = recv(frame);
        if (result < 0) return result;
        receiver->onAudioPackedDataReceived(this, frame->data[0],
                                            frame->nb_samples * outputFormat_.frameBytes);
        av_frame_unref(frame);
    }
}

void AVStreamFilter::onAVStreamFilterReceived(AVStreamFilter*, AVFrame* frame) {
    if (frame) push(frame);
}

void AVStreamFilter::onAudioPackedDataReceived(AVStreamFilter*, uint8_t* data, int bytes) {
    pushAudioPackedData(data, bytes);
}

}  // namespace duzevuzuve
