#pragma once

#include <functional>
#include <variant>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/core/EncSetting.h"
#include "kestrom/media/encode/AVEncodedDataReceiver.h"

namespace duzevuzuve {

using EncSetting = std::variant<VideoEncSetting, AudioEncSetting>;

// Turns raw frames into the packets of one stream. All times are microseconds. Status values are
// FFmpeg's. One thread at a time.
class AVStreamEncoder {
public:
    using AdjustParameters = std::function<void(AVStreamParameters&)>;

    virtual ~AVStreamEncoder() = default;

    // `adjust` may change the stream parameters just before the codec opens with them. Without a
    // video codec id the setting's codec name decides between H.264 and HEVC.
    bool open(AVCodecID codec, VideoEncSetting setting, const AdjustParameters& adjust = {});
    bool open(AVCodecID codec, AudioEncSetting setting, const AdjustParameters& adjust = {});
    virtual void close() = 0;

    // Encodes a frame and hands on every packet that is ready.
    int encodePushRecv(AVFrame* frame, AVEncodedDataReceiver* receiver);
    int encodeRecv(AVEncodedDataReceiver* receiver);
    // Hands on everything that is still inside; normally ends with AVERROR_EOF.
    int encodeEOF(AVEncodedDataReceiver* receiver);

    // Describes the output stream once the encoder is open.
    const AVStreamParameters& getStreamParameters() const { return streamPar_; }

protected:
    virtual bool onOpen(const EncSetting& setting) = 0;
    // A null frame ends the input.
    virtual int send(AVFrame* frame) = 0;
    virtual int receive(AVPacket* packet) = 0;

    AVStreamParameters streamPar_;

private:
    AVPacketPtr packet_ = newAVPacket();
};

}  // namespace duzevuzuve
