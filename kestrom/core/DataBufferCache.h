#pragma once

#include <list>
#include <memory>
#include <mutex>

#include "kestrom/core/DataBuffer.h"

// A few idle buffers to use again.
class DataBufferCache {
public:
    explicit DataBufferCache(int maxCount) : maxCount_(maxCount) {}

    void addBuffer(std::shared_ptr<DataBuffer> buffer);  // beyond the maximum the oldest go
    std::shared_ptr<DataBuffer> getBuffer();             // never null
    // Prefers a buffer that holds so many bytes already; the caller resizes what it gets.
    std::shared_ptr<DataBuffer> getBufferFitSize(int len);
    void clear();

private:
    const int maxCount_;
    std::mutex mutex_;
    std::list<std::shared_ptr<DataBuffer>> buffers_;  // oldest first
};
