#pragma once

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// Takes what a decoder gives, on the thread that decodes.
class AVDecodedDataReceiver {
public:
    virtual ~AVDecodedDataReceiver() = default;

    // The frame is lent: move it or reference it to keep it.
    virtual void onDecodedDataRecvCB(AVFrame* frame) = 0;
    // Asked after every frame; true stops the decoder's loops with AVERROR_EXIT.
    virtual bool onDecoderCallerExit() { return false; }
};

}  // namespace duzevuzuve
