#pragma once

#include <atomic>
#include <string>

#include "kestrom/core/AVDataConcurrentQueue.h"
#include "kestrom/core/CustomThread.h"
#include "kestrom/core/Export.h"
#include "kestrom/host/Mp3Encoder.h"
#include "kestrom/media/encode/AVEncodedDataReceiver.h"
#include "kestrom/media/encode/AVStreamMuxer.h"

namespace duzevuzuve {

// Records sound into an MP3 file, on a thread of its own: give the producer an Mp3Recorder, then
// startRecord(), and stopRecord() when the last frame was sent.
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
    // What keeps the recording from going on, as FFmpeg's code: the disk is full. Else 0.
    int error() const { return error_; }

    // Ends the recording and makes every earlier recorder's frames stale.
    int changeRecordingPeriod();
    // Any thread. Keeps a reference to the frame; stale ones are dropped.
    void sendFrame(int period, AVFrame* frame);

    int64_t position() const { return position_; }  // us; 0 when idle

private:
    void threadLoopInternal() override;
    void encode(AVFrame* frame);
    bool openEncoder(int sampleRate);
    void onEncodedDataRecvCB(AVPacket* packet) override;
    void check(int status);

    AVDataConcurrentQueue<AVFrame> frames_{0, 2000};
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
