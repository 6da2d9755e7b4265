/*
 * Keeps a reference to one frame and a position in it, and copies bytes from there on. The first
 * frame fixes the format, which later frames must match until reset() forgets it.
 */
#include "kestrom/core/AudioPackedDataReaderBaseAVFrame.h"

#include <algorithm>
#include <cstring>

#include "kestrom/core/Assert.h"

void AudioPackedDataReaderBaseAVFrame::addNewAVFrame(const AVFrame* frame) {
    KESTROM_ASSERT(empty());
    position_ = 0;
    frame_.reset(frame ? av_frame_clone(frame) : nullptr);
    if (!frame_) return;
    if (!formatKnown_) format_.updateFromAVFrame(frame);
    formatKnown_ = true;
    KESTROM_ASSERT(format_.equal(frame));
}

int AudioPackedDataReaderBaseAVFrame::read(uint8_t* dst, int len) {
    // Only the first data plane is read, and planar sound would have its other channels elsewhere.
    KESTROM_ASSERT(!av_sample_fmt_is_planar(static_cast<AVSampleFormat>(format_.format)));
    const int count = std::min(len, size());
    if (count <= 0) return 0;
    std::memcpy(dst, dataPtr(), count);
    updateOffset(count);
    return count;
}

bool AudioPackedDataReaderBaseAVFrame::empty() const {
    return !frame_ || position_ >= frame_->nb_samples;
}

int AudioPackedDataReaderBaseAVFrame::size() const {
    // With 1024 samples, position 1000 and 4 bytes per sample frame, 96 bytes are left.
    return empty() ? 0 : (frame_->nb_samples - position_) * format_.frameBytes;
}

const uint8_t* AudioPackedDataReaderBaseAVFrame::dataPtr() const {
    // The cast makes the multiplication run in size_t, where a long frame can't overflow int.
    return frame_ ? frame_->data[0] + size_t(position_) * format_.frameBytes : nullptr;
}

void AudioPackedDataReaderBaseAVFrame::updateOffset(int bytes) {
    if (format_.frameBytes) position_ += bytes / format_.frameBytes;
}

void AudioPackedDataReaderBaseAVFrame::reset() {
    *this = {};
}
