#pragma once

struct AVPacket;

namespace duzevuzuve {

// Takes what an encoder gives, on the thread that encodes.
class AVEncodedDataReceiver {
public:
    virtual ~AVEncodedDataReceiver() = default;

    // The packet is lent: move it or reference it to keep it.
    virtual void onEncodedDataRecvCB(AVPacket* packet) = 0;
    // Asked after every packet; true stops the encoder's loops with AVERROR_EXIT.
    virtual bool onEncoderCallerExit() { return false; }
};

}  // namespace duzevuzuve
