/*
 * Drives a decoder through its send and receive steps, handing each finished frame to a receiver
 * and counting the traffic. The decode calls share one frame object, lent to the receiver for the
 * length of a callback and emptied afterwards. A flush clears the counters together with the
 * record of refused packets. The sent count also steers the work, because it decides whether a
 * newly joined recording must first drain what came before it.
 */
#include "kestrom/media/decode/AVStreamDecoder.h"

#include <chrono>
#include <cinttypes>
#include <thread>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/StringUtils.h"

namespace duzevuzuve {

// The subclass is already destroyed here, so the virtual closeInternal is out of reach. Each
// subclass must release its own codec in its own destructor.
AVStreamDecoder::~AVStreamDecoder() {
    printAndResetStatistics("destor");
}

// The parameters are stored first because openInternal takes no arguments and reads them from
// stream_. After a failure closeInternal releases whatever was half set up.
bool AVStreamDecoder::open(const AVStreamParameters& stream) {
    stream_ = stream;
    if (openInternal()) return true;
    closeInternal();
    return false;
}

void AVStreamDecoder::close() {
    closeInternal();
    printAndResetStatistics("close");
}

int AVStreamDecoder::flush() {
    printAndResetStatistics("flush");
    refused_ = {};
    return flushInternal();
}

int AVStreamDecoder::send(const AVPacket* packet) {
    sendCalls_++;
    if (packet) refused_.onPacket(*packet);
    const int result = sendInternal(packet);
    if (isStreamError(result)) refused_.onRefused();
    if (result >= 0) sentPackets_++;
    return result;
}

int AVStreamDecoder::receive(AVFrame* frame) {
    recvCalls_++;
    const int result = recvInternal(frame);
    // A decoder with delay may report a damaged packet only when frames are fetched, so errors
    // count as refusals on this side too.
    if (isStreamError(result)) refused_.onRefused();
    if (result < 0) return result;
    recvFrames_++;
    refused_.onFrame();
    return result;
}

int AVStreamDecoder::decodePushRecv(const AVPacket* packet, AVDecodedDataReceiver* receiver) {
    // The old recording's last frames are handed on before the new packet goes in. The flush must
    // follow, since a drained decoder takes no more packets until then. The first recording skips
    // this, as nothing has been sent yet.
    if (packet && packet->flags & kPacketBeginsRecording && sentPackets_ > 0) {
        if (decodeEOF(receiver) == AVERROR_EXIT) return AVERROR_EXIT;
        flush();
    }
    return logged(pushReceive(packet, receiver));
}

int AVStreamDecoder::decodeRecv(AVDecodedDataReceiver* receiver) {
    return logged(receiveAll(receiver));
}

int AVStreamDecoder::decodeEOF(AVDecodedDataReceiver* receiver) {
    if (!receiver) return 0;
    constexpr int kMostDamaged = 64;        // no decoder holds more
    const AVPacketPtr end = newAVPacket();  // without data: drains the decoder
    int result = decodePushRecv(end.get(), receiver);
    // Only errors count towards the limit, and they are passed over at once. A result of 0 or
    // EAGAIN means that frames may still be on their way, so the loop pauses for 2 ms and asks
    // again, unless the receiver wants to stop.
    for (int damaged = 0; damaged < kMostDamaged; result = decodeRecv(receiver)) {
        if (result == AVERROR_EOF || result == AVERROR_EXIT) return result;
        if (result < 0 && result != AVERROR(EAGAIN)) {
            ++damaged;
            continue;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        if (receiver->onDecoderCallerExit()) return AVERROR_EXIT;
    }
    return result;
}

int AVStreamDecoder::pushReceive(const AVPacket* packet, AVDecodedDataReceiver* receiver) {
    int sent = 0;
    while ((sent = send(packet)) == AVERROR(EAGAIN)) {  // full until a frame is taken
        const int received = receive(frame_.get());
        if (received >= 0) {
            receiver->onDecodedDataRecvCB(frame_.get());
            av_frame_unref(frame_.get());
            continue;  // there is room now: whoever wants to stop doesn't lose the packet
        }
        if (received != AVERROR(EAGAIN)) return received;
        if (receiver->onDecoderCallerExit()) return AVERROR_EXIT;
    }
    // EOF from send means that draining has begun already, yet frames may still be waiting, so it
    // goes on to receiveAll.
    if (sent < 0 && sent != AVERROR_EOF && sent != AVERROR_EXIT) return sent;

    const int received = receiveAll(receiver);
    // Here EAGAIN just means that the packet is used up, which is success and becomes 0.
    if (received != AVERROR(EAGAIN)) return received;
    return receiver->onDecoderCallerExit() ? AVERROR_EXIT : 0;
}

// Ends only with a negative status, normally EAGAIN or EOF. The receiver may have moved the
// frame's content away; unreferencing an empty frame does no harm.
int AVStreamDecoder::receiveAll(AVDecodedDataReceiver* receiver) {
    for (;;) {
        const int result = receive(frame_.get());
        if (result < 0) return result;
        receiver->onDecodedDataRecvCB(frame_.get());
        av_frame_unref(frame_.get());
        if (receiver->onDecoderCallerExit()) return AVERROR_EXIT;
    }
}

int AVStreamDecoder::logged(int status) const {
    if (status >= 0 || status == AVERROR(EAGAIN)) return status;
    const bool stopped = status == AVERROR_EOF || status == AVERROR_EXIT;
    const std::string what = status == AVERROR_EOF    ? "eof"
                             : status == AVERROR_EXIT ? "exit"
                                                      : "error: " + avErrorString(status);
    av_log(nullptr, stopped ? AV_LOG_WARNING : AV_LOG_ERROR,
           "decode %s %s, send_pkt_count=%" PRId64 ", recv_frame_count=%" PRId64 "\n", mediaName(),
           what.c_str(), sentPackets_, recvFrames_);
    return status;
}

// Prints nothing if no send came since the last reset, so destruction right after close stays
// quiet, and a decoder that was never used doesn't reach for codec parameters in mediaName.
void AVStreamDecoder::printAndResetStatistics(const char* occasion) {
    if (sendCalls_ > 0)
        av_log(nullptr, AV_LOG_WARNING,
               "%s-%s decoder %s send_count=%" PRId64 ", recv_count=%" PRId64
               ", send_pkt_count=%" PRId64 ", recv_frame_count=%" PRId64 "\n",
               mediaName(), stringPtr(decoderName_), occasion, sendCalls_, recvCalls_, sentPackets_,
               recvFrames_);
    sendCalls_ = recvCalls_ = sentPackets_ = recvFrames_ = 0;
}

const char* AVStreamDecoder::mediaName() const {
    return getMediaTypeString(stream_.codecpar->codec_type);
}

}  // namespace duzevuzuve
