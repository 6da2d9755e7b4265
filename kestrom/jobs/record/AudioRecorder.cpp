/*
 * Mixes the microphone's and the app's sound into frames, encodes them as AAC and passes the
 * packets to the muxer. The capture delivers pieces through sendInputBuffer into input_; the
 * recorder's thread sorts them into the two streams, mixes while both have enough, and receives
 * the packets back in onEncodedDataRecvCB. Each mixed frame also records how far the streams'
 * clocks have come apart, and correctDrift cuts the one behind when that lasts. Capture stops
 * during a pause, and finish drains queues and encoder at the end.
 */
#include "kestrom/jobs/record/AudioRecorder.h"

#include <algorithm>
#include <cstring>

#include "kestrom/core/AudioDataAVFrameEncapsulator.h"

using duzevuzuve::EngineError;

namespace {

constexpr int64_t kFarApart = 33333;  // us; two sounds that were one are heard as two

double seconds(int64_t time) {
    return double(time) / 1e6;
}

}  // namespace

// A sliding window of the latest kMost differences, with the sum kept up to date so that it
// needn't be added up anew.
void AudioRecorder::Drift::add(int64_t diff) {
    if (diffs_.size() == kMost) {
        sum_ -= diffs_.front();
        diffs_.pop_front();
    }
    diffs_.push_back(diff);
    sum_ += diff;
}

AudioRecorder::AudioRecorder(std::shared_ptr<AVRecordSetting> setting,
                             std::shared_ptr<AVRecordStates> states,
                             std::shared_ptr<AVRecordMuxer> muxer,
                             std::shared_ptr<ScreenCapture> capture)
    : setting_(std::move(setting)),
      states_(std::move(states)),
      muxer_(std::move(muxer)),
      capture_(std::move(capture)),
      mic_(setting_, states_, false),
      app_(setting_, states_, true) {
    threadName_ = "AudioRecorder";
}

float AudioRecorder::level(bool app) const {
    const AudioRecStream& stream = app ? app_ : mic_;
    return stream.isAvail() && !states_->paused ? stream.level() : 0;
}

void AudioRecorder::sendInputBuffer(bool isApp, int sampleRate, int channels, int tolerance,
                                    int64_t time, const uint8_t* data, int len) {
    constexpr int kLeastTolerance = 25000;
    if (len <= 0) return;
    // Time spent in pauses is taken out here, so the streams see none of it: captured at 12000000
    // after pauses of 2000000, a piece counts as 10000000.
    AudioRecInputBuffer buffer{isApp,    time - states_->totalPauseDur,       nullptr, sampleRate,
                               channels, std::max(tolerance, kLeastTolerance)};
    buffer.data = states_->inputPool.getBufferFitSize(len);
    if (!buffer.data->resize(len, true)) return;
    std::memcpy(buffer.data->data(), data, size_t(len));
    std::lock_guard lock(waitMutex_);
    input_.push_back(std::move(buffer));
    notify();
}

// With no wait this only polls. A wake-up without input ends the wait early, which lets the
// thread's loop look at its flags again.
bool AudioRecorder::getInputBuffer(AudioRecInputBuffer& buffer, int64_t waitUs) {
    std::unique_lock lock(waitMutex_);
    if (input_.empty() && waitUs > 0) wake_.wait_for(lock, std::chrono::microseconds(waitUs));
    if (input_.empty()) return false;
    buffer = std::move(input_.front());
    input_.pop_front();
    return true;
}

void AudioRecorder::threadLoopInternal() {
    if (startCapture() && startEncoder()) {
        bool paused = false;
        while (!isQuit() && !encoderFailed_) {
            ++loopCount_;
            if (paused != states_->paused) {
                paused = !paused;
                av_log(nullptr, AV_LOG_INFO, "AudioRecorder translate to state %s\n",
                       paused ? "paused" : "recording");
            }
            if (paused) {
                pause();
                continue;
            }
            // A pause has stopped the capture, so the first round after it starts it again.
            if (!capture_->started() && !startCapture()) break;
            constexpr int64_t kShortest = 5000;
            takeInput(std::max(readCapture(), kShortest));
            mixAndEncode();
        }
        finish();
    }
    capture_->stopAudio();
    encoder_.close();
    mic_.release();
    app_.release();
}

bool AudioRecorder::startCapture() {
    const bool started = capture_->startAudio();
    if (!started) states_->reportError(EngineError("start audio capture failed"));
    return started;
}

// What was heard until now belongs to the recording, too.
void AudioRecorder::stopCapture() {
    capture_->stopAudio();
    readCapture();
    takeInput(0);
    mixAndEncode();
}

int64_t AudioRecorder::readCapture() {
    return std::min(capture_->readAudio(this, false), capture_->readAudio(this, true));
}

bool AudioRecorder::startEncoder() {
    // The encoder must be open first, because its frame size decides how long the mix frame is.
    if (!encoder_.open(AV_CODEC_ID_AAC, setting_->asetting) ||
        avframe_get_audio_buffer(mixFrame_.get(), setting_->getAudioAttributes(),
                                 encoder_.getFrameSize()) < 0) {
        states_->reportError(EngineError("open audio encoder failed"));
        return false;
    }
    // The encoder's padding comes before the first real sample: with a padding of 1024, the first
    // packet stands at -1024.
    packetPos_ = -encoder_.getInitPadding();
    return true;
}

// The first round of a pause stops the capture and mixes what is left; later rounds find it
// stopped and just wait. Differences from before the pause say nothing about the clocks after it,
// so they are cleared.
void AudioRecorder::pause() {
    if (capture_->started()) {
        stopCapture();
        drift_.clear();
    }
    wait(10);
}

void AudioRecorder::finish() {
    stopCapture();
    // Mixes on without asking for enough data; the stream that runs out first is filled up with
    // silence, as is the end of the last frame. If the film never began, there is no time to start
    // from, and nothing is mixed.
    while (states_->outTimeInfo.first != INT64_MIN && (mic_.hasRest() || app_.hasRest()))
        mixFrame();
    if (!encoderFailed_) checkEncoder(encoder_.encodeEOF(this));
}

void AudioRecorder::takeInput(int64_t waitUs) {
    // The wait applies to each piece anew, so this goes on until one wait ends with nothing.
    for (AudioRecInputBuffer buffer; getInputBuffer(buffer, waitUs);) {
        // Must come before resample: in a recording without film, the first sound sets the
        // beginning that resample checks it against.
        states_->setAVTimeInfo(true, buffer.ts);
        stream(buffer.isApp).resample(buffer);
        states_->inputPool.addBuffer(std::move(buffer.data));
    }
}

void AudioRecorder::mixAndEncode() {
    const int samples = mixFrame_->nb_samples;
    while (states_->outTimeInfo.first != INT64_MIN && mic_.hasEnoughData(samples) &&
           app_.hasEnoughData(samples)) {
        // Where nobody delivers, the pictures tell how much silence there is.
        const bool silent = !mic_.isAvail() && !app_.isAvail();
        // Streams that don't deliver claim to have enough, so without this the loop would put out
        // silence without end. It stops once the output has passed the latest picture, and at once
        // where there are no pictures.
        if (silent && states_->getAVLastestTime(false) < states_->outTimeInfo.latest) return;
        // Both have to be far off: with an average of 40000 but a latest difference of 10000, the
        // streams have come together again and nothing is cut.
        const bool apart =
            std::abs(drift_.average()) > kFarApart && std::abs(drift_.latest()) > kFarApart;
        if (!apart)
            mixFrame();
        else if (!correctDrift())
            return;
    }
}

void AudioRecorder::mixFrame() {
    constexpr int64_t kJump = 5000;
    const int samples = mixFrame_->nb_samples;
    av_frame_make_writable(mixFrame_.get());  // the encoder may still hold the last one
    // The microphone overwrites the frame and the app is added to it, so this order matters.
    const int64_t micTime = mic_.mix(mixFrame_.get(), false, samples);
    const int64_t appTime = app_.mix(mixFrame_.get(), true, samples);
    const int64_t diff = appTime - micTime;
    // A steady difference is logged once, and again only when it changes by more than 5 ms.
    if (std::abs(diff) > kFarApart && std::abs(drift_.latest() - diff) > kJump)
        av_log(nullptr, AV_LOG_WARNING, "apptime(%f) and mictime(%f) time not match delta=%f\n",
               seconds(appTime), seconds(micTime), seconds(diff));
    drift_.add(diff);
    encodeMixFrame(micTime, appTime);
}

// The stream that lags behind leaves out what it is late by. False when it hasn't got that much
// yet.
bool AudioRecorder::correctDrift() {
    const int64_t average = drift_.average();
    // Example: an average of 40000 us at 48 kHz makes 1920 samples to drop, so with frames of 1024
    // the stream behind needs 2944.
    const int drop = int(std::abs(average) * setting_->asetting.samplerate / 1000000);
    const int samples = mixFrame_->nb_samples;
    // The difference is app minus microphone, so a positive one means that the microphone's clock
    // is behind.
    const bool micLags = average > 0;
    if (!(micLags ? mic_ : app_).hasEnoughData(samples + drop)) return false;
    AVFrame* frame = mixFrame_.get();
    av_frame_make_writable(frame);
    const int64_t micTime =
        micLags ? mic_.dropMix(frame, false, drop) : mic_.mix(frame, false, samples);
    const int64_t appTime =
        micLags ? app_.mix(frame, true, samples) : app_.dropMix(frame, true, drop);
    encodeMixFrame(micTime, appTime);
    av_log(nullptr, AV_LOG_WARNING,
           "AVRecordDevice drop samples: lastDiff: %f, avgDiff: %f, totalDiff:%f, diffSamples: "
           "%d\n",
           seconds(drift_.latest()), seconds(average), seconds(drift_.sum()), drop);
    // Differences from before the cut must not call for another one.
    drift_.clear();
    return true;
}

void AudioRecorder::encodeMixFrame(int64_t micTime, int64_t appTime) {
    // Derived from the total of samples, so rounding doesn't add up. The frame gets the position
    // of its first sample; after the total has grown, the same function gives the position behind
    // its last, which matches appTime.
    const auto position = [this] {
        return samplesEncoded_ * 1000000 / setting_->asetting.samplerate;
    };
    mixFrame_->pts = position();
    samplesEncoded_ += mixFrame_->nb_samples;
    states_->normalizer.pushSysNormTime(appTime, position());
    // The output reaches only as far as the slower stream.
    states_->setOutTimeInfo(std::min(micTime, appTime));
    if (!encoderFailed_) checkEncoder(encoder_.encodePushRecv(mixFrame_.get(), this));
}

void AudioRecorder::checkEncoder(int status) {
    // The end of the stream is no failure. A real one is reported once, as both callers check the
    // flag before they encode again, and it also ends the thread's loop.
    if (status >= 0 || status == AVERROR_EOF) return;
    encoderFailed_ = true;
    states_->reportError(EngineError("encode audio failed"));
}

void AudioRecorder::onEncodedDataRecvCB(AVPacket* packet) {
    // The muxer needs the parameters before the first packet of the stream.
    if (!codecParaSent_) sendCodecParameters();
    AVPacketData data;
    data.payload = states_->encodedAudioPool.getBufferFitSize(packet->size);
    if (!data.payload->resize(packet->size, true)) return;
    std::memcpy(data.payload->data(), packet->data, size_t(packet->size));
    data.audio = data.keyFrame = true;
    data.pts = packet->pts;
    data.dts = packet->dts;
    data.duration = packet->duration;
    data.samplePos = packetPos_;
    // The last packet counts only the samples that were really put in. With frames of 1024, a
    // padding of 2112 and 2048 samples encoded, the fifth packet stands at 1984 and counts 64.
    data.samples =
        int32_t(std::min<int64_t>(encoder_.getFrameSize(), samplesEncoded_ - packetPos_));
    packetPos_ += data.samples;
    muxer_->writePkt(std::move(data));
}

void AudioRecorder::sendCodecParameters() {
    codecParaSent_ = true;
    const AVCodecParameters* codec = encoder_.getStreamParameters().codecpar;
    av_log(nullptr, AV_LOG_INFO, "audio codec para: %d %d %d %d\n", codec->sample_rate,
           codec->channels, codec->initial_padding, codec->frame_size);
    muxer_->setAudioCodecPara({codec->sample_rate,
                               codec->channels,
                               codec->initial_padding,
                               codec->frame_size,
                               codec->bit_rate,
                               {codec->extradata, codec->extradata + codec->extradata_size}});
}
