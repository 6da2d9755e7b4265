#pragma once

#include <deque>
#include <memory>

#include "kestrom/core/CustomThread.h"
#include "kestrom/jobs/record/AVRecordMuxer.h"
#include "kestrom/jobs/record/AudioRecStream.h"
#include "kestrom/jobs/record/ScreenCapture.h"
#include "kestrom/media/encode/AACEncoder.h"

// Takes in the sound of the microphone and of the app, mixes both, keeps them together although
// their clocks differ, and hands the encoded sound to the muxer. Where a stream is to be named,
// true is the app's.
class AudioRecorder : public CustomThread, private duzevuzuve::AVEncodedDataReceiver {
public:
    AudioRecorder(std::shared_ptr<AVRecordSetting> setting, std::shared_ptr<AVRecordStates> states,
                  std::shared_ptr<AVRecordMuxer> muxer, std::shared_ptr<ScreenCapture> capture);
    // All that was captured until now is with the muxer after this.
    ~AudioRecorder() override { releaseHandleThread(); }

    // Interleaved 16-bit samples, with the time of the first one (us of the monotonic clock), which
    // may be up to `tolerance` early. Any thread.
    void sendInputBuffer(bool isApp, int sampleRate, int channels, int tolerance, int64_t time,
                         const uint8_t* data, int len);

    void setVolume(bool app, float volume) { stream(app).setVolume(volume); }
    float level(bool app) const;

private:
    // How far the app's sound was ahead of the microphone's in the latest frames.
    class Drift {
    public:
        void add(int64_t diff);
        void clear() { *this = {}; }
        int64_t latest() const { return diffs_.empty() ? 0 : diffs_.back(); }
        // Small until there are enough of them.
        int64_t average() const { return sum_ / int64_t(kMost); }
        int64_t sum() const { return sum_; }

    private:
        static constexpr size_t kMost = 100;
        std::deque<int64_t> diffs_;
        int64_t sum_ = 0;
    };

    void threadLoopInternal() override;
    bool startCapture();
    void stopCapture();
    int64_t readCapture();  // tells when to ask again, in us
    bool startEncoder();
    void pause();
    void finish();

    void takeInput(int64_t waitUs);
    bool getInputBuffer(AudioRecInputBuffer& buffer, int64_t waitUs);
    void mixAndEncode();
    bool correctDrift();
    void mixFrame();
    void encodeMixFrame(int64_t micTime, int64_t appTime);
    void checkEncoder(int status);
    void onEncodedDataRecvCB(AVPacket* packet) override;
    void sendCodecParameters();

    AudioRecStream& stream(bool app) { return app ? app_ : mic_; }

    const std::shared_ptr<AVRecordSetting> setting_;
    const std::shared_ptr<AVRecordStates> states_;
    const std::shared_ptr<AVRecordMuxer> muxer_;
    const std::shared_ptr<ScreenCapture> capture_;

    std::deque<AudioRecInputBuffer> input_;  // guarded by the thread's own mutex
    AudioRecStream mic_;
    AudioRecStream app_;
    Drift drift_;

    duzevuzuve::AACEncoder encoder_{false};
    bool encoderFailed_ = false;  // what came later would be out of place
    bool codecParaSent_ = false;
    const AVFramePtr mixFrame_ = newAVFrame();
    int64_t samplesEncoded_ = 0;
    int64_t packetPos_ = 0;  // of the next packet's first sample
};
