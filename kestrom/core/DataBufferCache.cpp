/*
 * Lends out idle buffers under a mutex: a buffer that is handed out leaves the list and stays out
 * until addBuffer() returns it.
 */
#include "kestrom/core/DataBufferCache.h"

#include <algorithm>

void DataBufferCache::addBuffer(std::shared_ptr<DataBuffer> buffer) {
    std::lock_guard lock(mutex_);
    buffers_.push_back(std::move(buffer));
    while (static_cast<int>(buffers_.size()) > maxCount_) buffers_.pop_front();
}

std::shared_ptr<DataBuffer> DataBufferCache::getBuffer() {
    // A capacity is at least 0, so this takes the oldest.
    return getBufferFitSize(0);
}

std::shared_ptr<DataBuffer> DataBufferCache::getBufferFitSize(int len) {
    std::lock_guard lock(mutex_);
    if (buffers_.empty()) return std::make_shared<DataBuffer>();
    auto fit = std::find_if(buffers_.begin(), buffers_.end(),
                            [len](const auto& buffer) { return buffer->capacity() >= len; });
    // None is large enough: the oldest goes out anyway, for the caller to grow.
    if (fit == buffers_.end()) fit = buffers_.begin();
    auto buffer = std::move(*fit);
    buffers_.erase(fit);
    return buffer;
}

void DataBufferCache::clear() {
    std::lock_guard lock(mutex_);
    buffers_.clear();
}
