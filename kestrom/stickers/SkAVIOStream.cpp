/*
 * Gives random access to a file of known length. read(), skip() and readAt() share one position,
 * so a readAt() moves the place where the next read() goes on.
 */
#include "kestrom/stickers/SkAVIOStream.h"

#include <algorithm>
#include <climits>

#include "kestrom/core/FFmpegUtils.h"

namespace XvSkia {

SkAVIOStream::SkAVIOStream(const char* path) : context_(make_shared_avio(path, AVIO_FLAG_READ)) {
    if (context_) length_ = avio_size(context_.get());
    if (length_ < 0) context_.reset();  // a pipe: frames couldn't be found again
}

bool SkAVIOStream::read(void* buffer, size_t size) {
    auto* to = static_cast<uint8_t*>(buffer);
    while (size > 0) {
        // avio_read() takes an int and may deliver less than asked, hence the loop.
        const int count = avio_read(context_.get(), to, int(std::min<size_t>(size, INT_MAX)));
        if (count <= 0) return false;
        to += count;
        size -= count;
    }
    return true;
}

bool SkAVIOStream::skip(int64_t size) {
    return size <= length_ - getPosition() && avio_skip(context_.get(), size) >= 0;
}

std::vector<uint8_t> SkAVIOStream::readAt(int64_t position, size_t size) {
    // Subtracting can't overflow as position + size could; the first test keeps the difference
    // from being negative.
    if (position > length_ || size > size_t(length_ - position)) return {};
    std::vector<uint8_t> bytes(size);
    if (avio_seek(context_.get(), position, SEEK_SET) < 0 || !read(bytes.data(), size)) return {};
    return bytes;
}

}  // namespace XvSkia
