#pragma once

#include <cstdint>
#include <memory>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/core/AudioDataAVFrameEncapsulator.h"
#include "kestrom/core/AudioPackedDataReaderBaseAVFrame.h"
#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

class AVStreamFilter;

class AVStreamFilterDataReceiver {
public:
    virtual ~AVStreamFilterDataReceiver() = default;
    // The frame is lent for the call.
    virtual void onAVStreamFilterReceived(AVStreamFilter* from, AVFrame* frame) = 0;
};

class AudioPackedDataReceiver {
public:
    virtual ~AudioPackedDataReceiver() = default;
    // Interleaved samples in the filter's output format, lent for the call.
    virtual void onAudioPackedDataReceived(AVStreamFilter* from, uint8_t* data, int bytes) = 0;
};

// A stage that frames go through, with times in microseconds. Being a receiver itself, it can
// follow another filter. One thread at a time; results are FFmpeg's.
class AVStreamFilter : public AVStreamFilterDataReceiver, public AudioPackedDataReceiver {
public:
    explicit AVStreamFilter(bool video) : video_(video) {}
    AVStreamFilter(const AVStreamFilter&) = delete;
    AVStreamFilter& operator=(const AVStreamFilter&) = delete;

    virtual int push(AVFrame* frame) = 0;  // null at the end of the stream
    virtual int recv(AVFrame* frame) = 0;
    virtual int flush();  // ready for a new stream
    virtual void close();

    // Pushes one frame and hands on all that comes out.
    int filterPushRecv(AVFrame* frame, AVStreamFilterDataReceiver* receiver);
    int filterRecv(AVStreamFilterDataReceiver* receiver);
    // Hands on all that is left, then flushes. Without a receiver it only flushes.
    int filterEOF(AVStreamFilterDataReceiver* receiver);

    // Sound as bytes: set the format, push bytes in, take bytes out.
    bool setSampleFormat(const AVSampleAttributes& format);
    int pushAudioPackedData(uint8_t* data, int bytes);
    // Returns fewer bytes than asked for when there is no more output for now.
    int recvAudioPackedData(uint8_t* buffer, int bytes);
    int recvAudioPackedData(AudioPackedDataReceiver* receiver);

    void onAVStreamFilterReceived(AVStreamFilter* from, AVFrame* frame) override;
    void onAudioPackedDataReceived(AVStreamFilter* from, uint8_t* data, int bytes) override;

    bool isVideo() const { return video_; }
    const AVSampleAttributes& outputFormat() const { return outputFormat_; }

protected:
    const bool video_;
    AVSampleAttributes inputFormat_;
    AVSampleAttributes outputFormat_;

private:
    int handOn(AVStreamFilterDataReceiver* receiver);  // one frame
    int logged(int status) const;

    AVFramePtr workFrame_ = newAVFrame();
    AVFramePtr packedFrame_ = newAVFrame();
    AudioDataAVFrameEncapsulator encapsulator_;
    AudioPackedDataReaderBaseAVFrame reader_;
};

}  // namespace duzevuzuve
