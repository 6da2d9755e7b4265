/*
 * Keeps the queue as one unbroken stretch of a byte vector, stored_ frames long from begin_ on.
 * Writers reserve room with ptrEnd() and then count what they wrote; readers just move begin_
 * forward. Since reserving may move or reallocate the bytes, pointers obtained earlier must not be
 * used after it.
 */
#include "kestrom/media/speed/FIFOAudioBuffer.h"

#include <algorithm>
#include <cstring>

#include "kestrom/core/Assert.h"

namespace duzevuzuve {

FIFOAudioBuffer::FIFOAudioBuffer(unsigned frameBytes) : frameBytes_(frameBytes) {
    KESTROM_ASSERT(frameBytes > 0);
}

uint8_t* FIFOAudioBuffer::ptrEnd(unsigned frames) {
    size_t end = size_t(begin_ + stored_) * frameBytes_;
    const size_t needed = size_t(frames) * frameBytes_;
    if (end + needed > bytes_.size()) {
        const size_t begin = size_t(begin_) * frameBytes_;
        // Reclaims the room of the frames already taken before growing, so that a queue that is
        // read regularly stays small.
        std::copy(bytes_.begin() + begin, bytes_.begin() + end, bytes_.begin());
        end -= begin;
        begin_ = 0;
        constexpr size_t kHeadroom = 2048;
        // The headroom lets the next small writes fit without another resize.
        if (end + needed > bytes_.size()) bytes_.resize(end + needed + kHeadroom);
    }
    return bytes_.data() + end;
}

void FIFOAudioBuffer::putSamples(const uint8_t* data, unsigned frames) {
    std::memcpy(ptrEnd(frames), data, size_t(frames) * frameBytes_);
    putSamples(frames);
}

void FIFOAudioBuffer::putSamples(unsigned frames) {
    KESTROM_ASSERT(size_t(begin_ + stored_ + frames) * frameBytes_ <= bytes_.size());
    stored_ += frames;
}

const uint8_t* FIFOAudioBuffer::ptrOffset(unsigned frame) const {
    KESTROM_ASSERT(frame <= stored_);
    return bytes_.data() + size_t(begin_ + frame) * frameBytes_;
}

unsigned FIFOAudioBuffer::receiveSamples(uint8_t* out, unsigned frames) {
    frames = std::min(frames, stored_);
    // An empty vector may have no storage at all, so nothing is copied for zero frames.
    if (frames) std::memcpy(out, ptrBegin(), size_t(frames) * frameBytes_);
    return receiveSamples(frames);
}

unsigned FIFOAudioBuffer::receiveSamples(unsigned frames) {
    frames = std::min(frames, stored_);
    stored_ -= frames;
    // An emptied queue starts again at the front, which frees all its room without moving a byte.
    begin_ = stored_ ? begin_ + frames : 0;
    return frames;
}

void FIFOAudioBuffer::revert(unsigned frames) {
    KESTROM_ASSERT(frames <= stored_);
    stored_ -= frames;
}

unsigned FIFOAudioBuffer::adjustAmountOfSamples(unsigned most) {
    return stored_ = std::min(stored_, most);
}

void FIFOAudioBuffer::setSampleSize(unsigned frameBytes) {
    KESTROM_ASSERT(frameBytes > 0);
    const uint8_t* begin = ptrBegin();
    const size_t bytes = size_t(stored_) * frameBytes_;
    if (bytes) std::memmove(bytes_.data(), begin, bytes);
    begin_ = 0;
    // A remainder is dropped: 10 frames of 4 bytes are 40 bytes, which make 2 frames of 16 and
    // lose 8 bytes.
    stored_ = unsigned(bytes / frameBytes);
    frameBytes_ = frameBytes;
}

}  // namespace duzevuzuve
