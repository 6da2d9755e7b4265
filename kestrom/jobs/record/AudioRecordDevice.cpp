/*
 * Builds and takes down the chain of one sound recording: shared states, muxer, and the recorder
 * that feeds it. Pausing only sets a flag and notes the time; resuming adds the length of the
 * pause to a total that the recorder subtracts from capture times.
 */
#include "kestrom/jobs/record/AudioRecordDevice.h"

#include <algorithm>

#include "kestrom/jobs/record/IOSAudioCapture.h"

extern "C" {
#include <libavutil/time.h>
}

bool AudioRecordDevice::startRecording(const std::shared_ptr<AVRecordSetting>& setting) {
    stopRecording();
    setting->normalize();
    // Changes the caller's own setting, and has to come before the states, muxer and recorder read
    // it.
    setting->hasAudioApp = setting->hasVideo = false;
    states_ = std::make_shared<AVRecordStates>(reporter_, setting->hasVideo);
    muxer_ = std::make_shared<AVRecordMuxer>(setting, states_);
    recorder_ = std::make_unique<AudioRecorder>(setting, states_, muxer_,
                                                std::make_shared<IOSAudioCapture>(setting));
    if (setting->hasAudio()) recorder_->startThread();
    return true;
}

void AudioRecordDevice::pauseRecording() {
    if (!states_ || states_->paused) return;
    pauseStart_ = av_gettime_relative();
    states_->paused = true;
    recorder_->notify();
    av_log(nullptr, AV_LOG_INFO, "pause recording\n");
}

void AudioRecordDevice::resumeRecording() {
    if (!isPaused()) return;
    const int64_t pause = std::max<int64_t>(av_gettime_relative() - pauseStart_, 0);
    // Added before the flag is cleared, so that the recorder doesn't go on with the old total.
    states_->totalPauseDur += pause;
    states_->paused = false;
    recorder_->notify();
    av_log(nullptr, AV_LOG_INFO, "resume recording, pauseDur=%f, totalPauseDUr=%f\n",
           double(pause) / 1e6, double(states_->totalPauseDur) / 1e6);
}

void AudioRecordDevice::stopRecording() {
    // The recorder goes first, since it writes to the muxer, which drops packets after writeEof.
    recorder_ = nullptr;
    if (muxer_) muxer_->writeEof();
    muxer_ = nullptr;
    states_ = nullptr;
}

void AudioRecordDevice::setVolume(bool app, float volume) {
    if (recorder_) recorder_->setVolume(app, volume);
}
