#pragma once

#include "kestrom/core/AudioInOutRamper.h"
#include "kestrom/core/ExportOutcome.h"
#include "kestrom/core/ExportSetting.h"
#include "kestrom/media/encode/AACEncoder.h"
#include "kestrom/playback/AudioRenderDevice.h"
#include "kestrom/playback/MuxerStream.h"

namespace duzevuzuve {

// Encodes the sound of an export, as fast as it is decoded and the muxer takes it.
class AudioEncodeDevice : public AudioRenderDevice, private AVEncodedDataReceiver {
public:
    AudioEncodeDevice(std::weak_ptr<AudioRenderDriver> driver,
                      std::shared_ptr<EventReporter> reporter, std::shared_ptr<ClockWrapper> clock,
                      std::shared_ptr<ExportOutcome> outcome,
                      std::shared_ptr<const ExportSetting> setting, const PlayPeriod& period);
    ~AudioEncodeDevice() override { releaseHandleThread(); }

    const std::shared_ptr<MuxerStream>& muxerStream() const { return muxerStream_; }

private:
    Check checkPhyDevice() override {
        return encoder_ && !outcome_->isKnown() ? Check::kMix : Check::kEnd;
    }
    bool onOperatePhyDevice(AudioDeviceOperator op) override;
    void onOutputPhyDevice(const PlayPoint& point, MixerStatus status) override;

    void onEncodedDataRecvCB(AVPacket* packet) override;
    bool onEncoderCallerExit() override { return isQuit(); }

    bool openEncoder();
    void fail(const char* code, const std::string& reason);
    void encodeRamped();
    void eofEncode();

    const std::shared_ptr<ExportOutcome> outcome_;
    const std::shared_ptr<const ExportSetting> setting_;
    const PlayPeriod period_;
    const std::shared_ptr<MuxerStream> muxerStream_ = std::make_shared<MuxerStream>();
    std::unique_ptr<AACEncoder> encoder_;  // until the end of the stream
    bool parametersSent_ = false;
    AudioInOutRamper ramper_;  // fades the end out
};

}  // namespace duzevuzuve
