#pragma once

#include <cstdint>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/AVSampleAttributes.h"

// Reads interleaved sound byte by byte out of one frame after another, all of one format.
class AudioPackedDataReaderBaseAVFrame {
public:
    // Takes a reference; the frame before it must have been read to its end.
    void addNewAVFrame(const AVFrame* frame);
    int read(uint8_t* dst, int len);

    bool empty() const;
    int size() const;  // bytes left in the current frame
    const uint8_t* dataPtr() const;
    void updateOffset(int bytes);  // counts bytes taken through dataPtr() as read
    const AVSampleAttributes& format() const { return format_; }
    void reset();

private:
    AVFramePtr frame_;
    int position_ = 0;  // in samples
    AVSampleAttributes format_;
    bool formatKnown_ = false;
};
