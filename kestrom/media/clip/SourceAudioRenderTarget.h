#pragma once

#include <cstdint>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/media/clip/SourceRenderTarget.h"

namespace duzevuzuve {

// One chunk of a clip's sound, always of the same length.
class SourceAudioRenderTarget : public SourceRenderTarget {
public:
    SourceAudioRenderTarget(const AVSampleAttributes& format, int samples);

    // Either gives the chunk a new buffer when it changes something.
    void setSinkSampleCount(int samples);
    void setSinkFormat(const AVSampleAttributes& format);

    const AVSampleAttributes& getFormat() const { return format_; }
    int getSampleCount() const { return samples_; }
    int64_t getDurationUs() const;

    AVFrame* getFrame() const { return frame_.get(); }
    uint8_t* getFrameData() const { return frame_->data[0]; }
    uint8_t** getFrameExtentData() const { return frame_->extended_data; }
    int getFrameSize() const { return samples_ * format_.frameBytes; }

private:
    void allocate();

    AVFramePtr frame_ = newAVFrame();
    AVSampleAttributes format_;
    int samples_;
};

}  // namespace duzevuzuve
