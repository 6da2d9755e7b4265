#pragma once

#include <memory>

#include "kestrom/media/filter/AVStreamFilter.h"
#include "kestrom/media/filter/VolumeAdjuster.h"

namespace duzevuzuve {

// A filter around a processor that knows a single sample format: converts what comes in and, when
// asked for another format, what goes out.
class SndTouchProcessor : public AVStreamFilter {
public:
    // The interleaved format that the subclass works in.
    explicit SndTouchProcessor(AVSampleFormat processing);

    // Before the first push, and whenever the format changes.
    void setAudioParameter(const AVSampleAttributes& in, const AVSampleAttributes& out);

    // Once the end was pushed, everything is refused until a flush.
    int push(AVFrame* frame) override;
    int recv(AVFrame* frame) override;
    int flush() override;
    void close() override;
    void onAVStreamFilterReceived(AVStreamFilter* from, AVFrame* frame) override;

protected:
    virtual void onSetAudioParameter(const AVSampleAttributes& processing) = 0;
    virtual void onPutSndTouch(const AVFrame* frame) = 0;  // null at the end of the input
    // Everything that is ready, in one frame; returns the number of samples.
    virtual int onRecvSndTouch(AVFrame* frame) = 0;
    virtual void onFlushSndTouch() = 0;

private:
    void process(AVFrame* frame);
    void reset();

    const AVSampleFormat processing_;
    std::unique_ptr<AudioFFmpegStreamFilter> inputConverter_;   // null when there is nothing to do
    std::unique_ptr<AudioFFmpegStreamFilter> outputConverter_;  // likewise
    bool ended_ = false;
    AVFramePtr processed_ = newAVFrame();
};

}  // namespace duzevuzuve
