/*
 * Moves microphone sound from the audio queue's thread to the recorder: the callback copies each
 * buffer into filled_, and readAudio() passes on what has gathered.
 */
#include "kestrom/jobs/record/IOSAudioCapture.h"

#include <algorithm>

#include "kestrom/jobs/record/AudioRecorder.h"

bool IOSAudioCapture::startAudio() {
    // A queue that has ended isn't replaced here; a new one starts only after stopAudio() has
    // dropped the old one.
    if (queue_) return started_ = !queue_->hasEnded();
    sampleRate_ = setting_->asetting.samplerate;
    channels_ = std::min(setting_->asetting.channels, 2);
    int status = 0;
    queue_ = platform::AudioInputQueue::start(
        sampleRate_, channels_,
        [this](const int16_t* samples, int frames, int64_t time) {
            std::lock_guard lock(mutex_);
            filled_.push_back({{samples, samples + size_t(frames) * channels_}, time});
        },
        status);
    if (!queue_)
        av_log(nullptr, AV_LOG_ERROR, "AudioQueue: AudioQueueNewInput failed (%d)\n", status);
    return started_ = queue_ != nullptr;
}

void IOSAudioCapture::stopAudio() {
    started_ = false;
    queue_ = nullptr;
}

int32_t IOSAudioCapture::readAudio(AudioRecorder* recorder, bool isApp) {
    if (isApp) return kNothingNew;
    if (queue_ && queue_->hasEnded()) started_ = false;
    std::vector<Filled> filled;
    {
        // Swapping keeps the lock short, so the callback needn't wait while the recorder takes the
        // samples.
        std::lock_guard lock(mutex_);
        filled.swap(filled_);
    }
    for (const auto& [samples, time] : filled)
        recorder->sendInputBuffer(false, sampleRate_, channels_, 0, time,
                                  reinterpret_cast<const uint8_t*>(samples.data()),
                                  int(samples.size() * sizeof(int16_t)));
    // After a delivery the recorder may ask again at once.
    return filled.empty() ? kNothingNew : 0;
}
