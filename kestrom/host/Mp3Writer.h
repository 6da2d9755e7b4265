#pragma once

#include <atomic>
#include <memory>
#include <string>

#include "kestrom/core/CustomThread.h"
#include "kestrom/core/Export.h"
#include "kestrom/core/FFmpegObjects.h"
#include "kestrom/media/encode/AVEncodedDataReceiver.h"

namespace duzevuzuve {

class AVStreamMuxer;
class Mp3Encoder;

// Records sound into an MP3 file, on a thread of its own: give the producer an Mp3Recorder, then
// startRecord(), and stopRecord() when the last frame was sent. A host makes the frames from its
// samples with utils_oc::AudioSampleBuffer2AVFrame().
class KESTROM_API Mp3Writer : private CustomThread, private AVEncodedDataReceiver {
public:
    Mp3Writer();
    ~Mp3Writer() override;

    // Waits for an earlier recording to be finished.
    void startRecord(std::string path);
    // Returns at once; the file is completed on the thread.
    void stopRecord();
    // The same, but waits for it. False when there is no complete file: error() says why, or is 0
    // where no sound came.
    bool finishRecord();
    // What keeps the recording from going on, as FFmpeg's code: -ENOSPC for a full disk. Else 0.
    int error() const { return error_; }

    // Ends the recording and makes every earlier recorder's frames stale.
    int changeRecordingPeriod();
    // Any thread. Keeps a reference to the frame; stale ones and null are dropped.
    void sendFrame(int period, AVFrame* frame);

    int64_t position() const { return position_; }  // us; 0 when idle

private:
    class FrameQueue;

    void threadLoopInternal() override;
    void encode(AVFrame* frame);
    bool openEncoder(int sampleRate);
    void onEncodedDataRecvCB(AVPacket* packet) override;
    void check(int status);

    const std::unique_ptr<FrameQueue> frames_;
    std::atomic<int> recordingPeriod_{0};
    std::atomic<int> error_{0};  // the first one
    std::atomic<int64_t> position_{0};
    // The thread's own while it runs.
    std::string path_;
    std::unique_ptr<Mp3Encoder> encoder_;
    std::unique_ptr<AVStreamMuxer> muxer_;
    int64_t samples_ = 0;
    bool begun_ = true;
    bool complete_ = false;
};

// What a producer of sound holds. It serves one recording; making the next one ends that.
class KESTROM_API Mp3Recorder {
public:
    explicit Mp3Recorder(const std::shared_ptr<Mp3Writer>& writer)
        : period_(writer->changeRecordingPeriod()), writer_(writer) {}

    void recvFrame(AVFrame* frame) const {
        if (const auto writer = writer_.lock()) writer->sendFrame(period_, frame);
    }

private:
    int period_;
    std::weak_ptr<Mp3Writer> writer_;
};

}  // namespace duzevuzuve
