#pragma once

#include "kestrom/core/AVDataQueue.h"

// Cache of a video stream's packets.
class VideoPacketQueue : public AVDataQueue<AVPacket> {
public:
    // Thins a cache that has grown too long: drops the first run of packets between two key frames
    // that are both in the queue. All key frames stay.
    void clearPFrames();
};
