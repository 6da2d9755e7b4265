#include "kestrom/playback/AudioEncodeDevice.h"

namespace duzevuzuve {

AudioEncodeDevice::AudioEncodeDevice(std::weak_ptr<AudioRenderDriver> driver,
                                     std::shared_ptr<EventReporter> reporter,
                                     std::shared_ptr<ClockWrapper> clock,
                                     std::shared_ptr<ExportOutcome> outcome,
                                     std::shared_ptr<const ExportSetting> setting,
                                     const PlayPeriod& period)
    : AudioRenderDevice(std::move(driver), std::move(reporter), std::move(clock)),
      outcome_(std::move(outcome)),
      setting_(std::move(setting)),
      period_(period) {
    threadName_ = "audioencoder";
    mixFormat_ = outputFormat_ = {AV_SAMPLE_FMT_FLT, setting_->asetting.samplerate,
                                  setting_->asetting.channels};
}

bool AudioEncodeDevice::onOperatePhyDevice(AudioDeviceOperator op) {
    if (op == AudioDeviceOperator::kClose) eofEncode();
    if (op != AudioDeviceOperator::kOpen) return true;
    if (!openEncoder()) return false;
    ramper_.setRamSamples(outputFormat_.sampleRate / 10);
    ramper_.reBeginRamper(false);
    mixer_->setAudioStep(
        1024, setting_->asetting.agctype == "loudnorm" ? AGCType::kLoudness : AGCType::kLimiter);
    onSeek(period_);
    return true;
}

bool AudioEncodeDevice::openEncoder() {
    encoder_ = std::make_unique<AACEncoder>(true);
    if (encoder_->open(AV_CODEC_ID_AAC, setting_->asetting)) return true;
    encoder_.reset();
    fail("Audio Encoder Open Failed", "the sound can't be encoded with these settings");
    return false;
}

void AudioEncodeDevice::fail(const char* code, const std::string& reason) {
    outcome_->fail({code, reason});
}

void AudioEncodeDevice::onOutputPhyDevice(const PlayPoint& point, MixerStatus status) {
    if (status == MixerStatus::kEnd) {
        eofEncode();
    } else if (status == MixerStatus::kMixed) {
        AVFrame* const block = mixer_->getMixedFrame();
        block->pts += period_.start;
        ramper_.ramp(block);
        encodeRamped();
        while (!muxerStream_->waitUtilCanPush() && !isQuit() && !outcome_->isKnown()) {
        }
        clock_->setOutPoint(point);
    } else {
        wait(5);
    }
}

void AudioEncodeDevice::encodeRamped() {
    for (const AVFramePtr& frame : ramper_.getRampedFrames()) {
        const int status = encoder_ ? encoder_->encodePushRecv(frame.get(), this) : 0;
        if (status < 0 && status != AVERROR_EXIT)
            fail("Audio Encoder Failed", "the sound can't be encoded: " + describeError(status));
    }
}

void AudioEncodeDevice::eofEncode() {
    if (!encoder_) return;
    ramper_.endRamper();
    encodeRamped();
    const int status = encoder_->encodeEOF(this);
    if (status < 0 && status != AVERROR_EOF && status != AVERROR_EXIT)
        fail("Audio Encoder Failed", "the sound can't be encoded: " + describeError(status));
    encoder_.reset();
    muxerStream_->signalEOF(period_);
    av_log(nullptr, AV_LOG_INFO, "AudioEncodeDevice encoder %s\n", isQuit() ? "abort" : "end");
}

void AudioEncodeDevice::onEncodedDataRecvCB(AVPacket* packet) {
    if (!parametersSent_) muxerStream_->setStreamPar(encoder_->getStreamParameters());
    parametersSent_ = true;
    muxerStream_->pushPacket(packet, period_);
}

}  // namespace duzevuzuve
