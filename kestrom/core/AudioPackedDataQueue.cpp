/*
 * Queues whole frames and copies them out through a reader that holds one frame at a time, while a
 * sample count follows what is still unread.
 */
#include "kestrom/core/AudioPackedDataQueue.h"

void AudioPackedDataQueue::pushAudio(AVFramePtr frame) {
    if (!frame) return;
    // The channel count must be filled in before the format is compared and taken over.
    if (frame->channels == 0) {
        frame->channels = av_get_channel_layout_nb_channels(frame->channel_layout);
    }
    if (!format_.equal(frame.get())) format_.updateFromAVFrame(frame.get());
    samples_ += frame->nb_samples;
    frames_.push(std::move(frame));
}

int AudioPackedDataQueue::readAudio(uint8_t* buffer, int len) {
    int done = 0;
    while (done < len) {
        if (reader_.empty()) {
            const AVFramePtr next = frames_.pop();
            if (!next) break;
            // The reader takes its own reference, so this one may go at the end of the block.
            reader_.addNewAVFrame(next.get());
        }
        done += reader_.read(buffer + done, len - done);
    }
    if (done > 0) samples_ -= done / reader_.format().frameBytes;
    return done;
}

void AudioPackedDataQueue::clearAudio() {
    frames_.clear();
    reader_.reset();
    samples_ = 0;
}
