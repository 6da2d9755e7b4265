#pragma once

#include <cstdint>

#include "kestrom/core/AVDataQueue.h"
#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/core/AudioPackedDataReaderBaseAVFrame.h"

// Takes interleaved sound frame by frame and gives it out byte by byte. It knows no times, so it
// is nothing for clips.
class AudioPackedDataQueue {
public:
    void pushAudio(AVFramePtr frame);
    // Returns the bytes read, fewer than len when the queue runs dry.
    int readAudio(uint8_t* buffer, int len);
    int audioSize() const { return samples_ * format_.frameBytes; }
    void clearAudio();

private:
    AVDataQueue<AVFrame> frames_;
    AudioPackedDataReaderBaseAVFrame reader_;
    int samples_ = 0;  // pushed and not yet read
    AVSampleAttributes format_;
};
