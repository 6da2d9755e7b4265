#pragma once

#include <cstdint>
#include <string>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/media/decode/AVDecodedDataReceiver.h"
#include "kestrom/media/decode/RefusedPackets.h"

namespace duzevuzuve {

// Of a decoder's or a filter's status: false where it has merely nothing to give, or was stopped.
inline bool isStreamError(int status) {
    return status < 0 && status != AVERROR(EAGAIN) && status != AVERROR_EOF &&
           status != AVERROR_EXIT;
}

// Turns the packets of one stream into frames, both with times in microseconds. One thread at a
// time. Results are FFmpeg's: 0 or more for success, else a negative error.
class AVStreamDecoder {
public:
    virtual ~AVStreamDecoder();
    AVStreamDecoder(const AVStreamDecoder&) = delete;
    AVStreamDecoder& operator=(const AVStreamDecoder&) = delete;

    bool open(const AVStreamParameters& stream);
    void close();
    int flush();  // after a seek: forgets everything it has taken

    // Sends a packet and hands on every frame that is ready.
    int decodePushRecv(const AVPacket* packet, AVDecodedDataReceiver* receiver);
    // Hands on every frame that is ready, without a new packet.
    int decodeRecv(AVDecodedDataReceiver* receiver);
    // Hands on all that is left, also behind damage; normally ends with AVERROR_EOF.
    int decodeEOF(AVDecodedDataReceiver* receiver);

    // For the packets from now on: frames that no other frame refers to needn't be decoded.
    virtual void spareUnreferenced(bool /*spare*/) {}

    // The single steps, for callers with a loop of their own.
    int send(const AVPacket* packet);
    int receive(AVFrame* frame);

    const AVStreamParameters& streamParameters() const { return stream_; }
    bool isSoftware() const { return software_; }
    int64_t receivedFrames() const { return recvFrames_; }      // since the last flush
    const RefusedPackets& refused() const { return refused_; }  // the same

    void printAndResetStatistics(const char* occasion);

protected:
    AVStreamDecoder() = default;

    virtual bool openInternal() = 0;
    virtual void closeInternal() = 0;
    virtual int flushInternal() = 0;
    virtual int sendInternal(const AVPacket* packet) = 0;
    virtual int recvInternal(AVFrame* frame) = 0;

    AVStreamParameters stream_;
    std::string decoderName_;
    bool software_ = true;

private:
    int receiveAll(AVDecodedDataReceiver* receiver);
    int pushReceive(const AVPacket* packet, AVDecodedDataReceiver* receiver);
    int logged(int status) const;
    const char* mediaName() const;

    AVFramePtr frame_ = newAVFrame();
    RefusedPackets refused_;
    int64_t sendCalls_ = 0;
    int64_t recvCalls_ = 0;
    int64_t sentPackets_ = 0;
    int64_t recvFrames_ = 0;
};

}  // namespace duzevuzuve
