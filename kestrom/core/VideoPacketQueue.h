#pragma once

#include "kestrom/core/AVDataQueue.h"

// Cache of a video stream's packets.
class VideoPacketQueue : public AVDataQueue<AVPacket> {
public:
    // Thins a cache that has grown too long: drops the first run of other packets that a key frame
    // in the queue follows. All key frames stay.
    void clearPFrames();
};
