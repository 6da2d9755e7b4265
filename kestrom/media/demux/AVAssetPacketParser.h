#pragma once

#include <cstdint>

#include "kestrom/core/AVDataQueue.h"
#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/core/FFmpeg.h"

// Cuts sound that comes in pieces of any length into the codec's frames. Times are in microseconds.
class AVAssetPacketParser {
public:
    explicit AVAssetPacketParser(const AVStreamParameters& stream) : stream_(stream) {}
    ~AVAssetPacketParser() { closectx(); }
    AVAssetPacketParser(const AVAssetPacketParser&) = delete;
    AVAssetPacketParser& operator=(const AVAssetPacketParser&) = delete;

    // Whether this codec's sound needs cutting at all.
    bool open();
    void parse(const AVPacket* packet);  // null at the end of the stream
    bool getPacket(AVPacket* packet) { return output_.read(packet); }
    void closectx();  // ready for another place in the stream

private:
    void queueFrame(uint8_t* data, int size);

    const AVStreamParameters stream_;
    AVCodecContext* codec_ = nullptr;
    AVCodecParserContext* parser_ = nullptr;
    AVDataQueue<AVPacket> output_;
    int64_t nextTime_ = AV_NOPTS_VALUE;  // in samples, for frames that come without a time
    bool ended_ = false;
};
