#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "kestrom/core/FFmpeg.h"

namespace XvSkia {

// The file of an animated picture, read through FFmpeg's I/O.
class SkAVIOStream {
public:
    explicit SkAVIOStream(const char* path);

    bool isOpen() const { return context_ != nullptr; }
    int64_t getLength() const { return length_; }
    int64_t getPosition() const { return avio_tell(context_.get()); }

    // All of the bytes or none: false leaves the position wherever the file ended.
    bool read(void* buffer, size_t size);
    bool skip(int64_t size);
    // Empty when the file doesn't hold all of them.
    std::vector<uint8_t> readAt(int64_t position, size_t size);

private:
    std::shared_ptr<AVIOContext> context_;
    int64_t length_ = 0;
};

}  // namespace XvSkia
