/*
 * Owns a block from FFmpeg's allocator and keeps three marks in it: the unread part runs from
 * offset_ to size_, spare room from there to capacity_. resize() starts afresh and may drop what
 * was there, while appendData() goes through expandSpace(), which keeps it. When memory runs out,
 * resize() leaves the buffer empty and expandSpace() leaves it as it was.
 */
#include "kestrom/core/DataBuffer.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "kestrom/core/FFmpeg.h"

void DataBuffer::Free::operator()(uint8_t* bytes) const {
    av_free(bytes);
}

DataBuffer& DataBuffer::operator=(const DataBuffer& other) {
    if (this == &other) return *this;
    if (resize(other.size(), true)) std::copy_n(other.data(), other.size(), data());
    return *this;
}

DataBuffer& DataBuffer::operator=(DataBuffer&& other) noexcept {
    bytes_ = std::move(other.bytes_);
    size_ = std::exchange(other.size_, 0);
    offset_ = std::exchange(other.offset_, 0);
    capacity_ = std::exchange(other.capacity_, 0);
    return *this;
}

uint8_t* DataBuffer::resize(int size, bool keepLarger) {
    size = std::max(size, 0);
    // With 100 bytes allocated, a request for 60 keeps the block if keepLarger is set, else gets a
    // new one of 60.
    if (capacity_ < size || (capacity_ > size && !keepLarger)) {
        clear();
        if (size > 0) bytes_.reset(static_cast<uint8_t*>(av_malloc(size)));
        capacity_ = bytes_ ? size : 0;
    }
    size_ = std::min(size, capacity_);
    offset_ = 0;
    return data();
}

bool DataBuffer::expandSpace(int len) {
    const int64_t needed = int64_t{size_} + std::max(len, 0);
    if (needed <= capacity_) return true;
    if (needed > INT32_MAX) return false;
    std::unique_ptr<uint8_t, Free> larger(static_cast<uint8_t*>(av_malloc(needed)));
    if (!larger) return false;
    // Copies from the start of the block, skipped bytes included, so offset_ stays valid.
    std::copy_n(bytes_.get(), size_, larger.get());
    bytes_ = std::move(larger);
    capacity_ = static_cast<int>(needed);
    return true;
}

bool DataBuffer::appendData(const uint8_t* bytes, int len) {
    if (len <= 0) return true;
    if (!expandSpace(len)) return false;
    std::copy_n(bytes, len, bytes_.get() + size_);
    size_ += len;
    return true;
}

void DataBuffer::clear() {
    *this = DataBuffer();
}
