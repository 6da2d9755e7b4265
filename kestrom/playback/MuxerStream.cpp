/*
 * Passes packets from the encoder's thread to the muxer's through a queue, with the stream's
 * parameters and filter names beside it under a lock of their own.
 */
#include "kestrom/playback/MuxerStream.h"

namespace duzevuzuve {

void MuxerStream::setStreamPar(const AVStreamParameters& parameters) {
    std::lock_guard lock(mutex_);
    parameters_ = parameters;
}

void MuxerStream::getStreamParameter(AVStreamParameters& parameters) const {
    std::lock_guard lock(mutex_);
    parameters = parameters_;
}

void MuxerStream::setBsf(const std::string& names) {
    std::lock_guard lock(mutex_);
    bsf_ = names;
}

std::string MuxerStream::getBsf() const {
    std::lock_guard lock(mutex_);
    return bsf_;
}

bool MuxerStream::waitUtilCanPush() {
    // The flag is tested first, so an unlimited stream doesn't wait even when its queue is full.
    return unlimited_ || queue_.waitUtilCanPush();
}

void MuxerStream::pushPacket(AVPacket* packet, const PlayPeriod& period) {
    // The muxer compares the streams by dts, so each packet needs one.
    if (packet->dts == AV_NOPTS_VALUE) packet->dts = packet->pts;
    queue_.pushSafe(packet, period);
}

void MuxerStream::signalEOF(const PlayPeriod& period) {
    queue_.signalEOF(period);
}

AVPacketPtr MuxerStream::getPacket(const PlayPeriod& period, MediaRenderStatus& status, bool wait) {
    return queue_.popSpecPeriodSafe(period, status, wait);
}

}  // namespace duzevuzuve
