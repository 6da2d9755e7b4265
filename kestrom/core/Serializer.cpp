/*
 * Moves numbers between memory and a file or a block of bytes. put and get handle the byte order
 * and pass the bytes to the virtual read and write, so they work alike for both targets. A file
 * remembers its first write error and refuses later writes, which lets a caller write everything
 * and ask once, at close. Boxes get their size last, when their end is known.
 */
#include "kestrom/core/Serializer.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

extern "C" {
#include <libavutil/log.h>
}

void Serializer::put(uint64_t value, int bytes, bool bigEndian) {
    uint8_t data[8];
    // Big endian takes the highest byte first: 0x1234 in 2 bytes is shifted by 8, then by 0, and
    // gives 12 34; little endian gives 34 12.
    for (int i = 0; i < bytes; ++i) data[i] = uint8_t(value >> 8 * (bigEndian ? bytes - 1 - i : i));
    write(data, bytes);
}

uint64_t Serializer::get(int bytes, bool bigEndian) {
    // The zeros stand in for bytes that a short read leaves out: if only 12 of two big-endian
    // bytes is there, the number is 0x1200.
    uint8_t data[8] = {};
    read(data, bytes);
    uint64_t value = 0;
    for (int i = 0; i < bytes; ++i)
        value |= uint64_t(data[i]) << 8 * (bigEndian ? bytes - 1 - i : i);
    return value;
}

FileSerializer::FileSerializer(const std::string& path, const std::string& mode)
    : readMode_(mode == "rb"), file_(fopen(path.c_str(), mode.c_str())) {
    if (file_) return;
    fail();
    av_log(nullptr, AV_LOG_ERROR, "Can't open file %s, %s\n", path.c_str(), strerror(error_));
}

void FileSerializer::fail() {
    // Keeps the first error. EIO replaces an errno of 0, which would pass for success.
    if (error_ == 0) error_ = errno ? errno : EIO;
}

int FileSerializer::read(uint8_t* dst, int len) {
    if (!file_ || !readMode_ || len <= 0) return 0;
    const int count = int(fread(dst, 1, size_t(len), file_.get()));
    // Having read exactly up to the end doesn't count yet; the next read, which comes up short,
    // sets this.
    if (count < len) endReached_ = true;
    return count;
}

int FileSerializer::write(const uint8_t* src, int len) {
    if (!file_ || readMode_ || failed() || len <= 0) return 0;
    const int count = int(fwrite(src, 1, size_t(len), file_.get()));
    if (count < len) fail();
    return count;
}

int64_t FileSerializer::seek(int64_t offset, int whence) {
    if (!file_) return -1;
    if (fseeko(file_.get(), offset, whence) != 0) {
        if (!readMode_) fail();  // it writes what is still in the buffer
        return -1;
    }
    endReached_ = false;
    return tell();
}

int64_t FileSerializer::tell() {
    return file_ ? ftello(file_.get()) : -1;
}

void FileSerializer::flush() {
    if (file_ && fflush(file_.get()) != 0) fail();
}

bool FileSerializer::close() {
    // Released first, because fclose gives up the FILE even when it fails, and Closer mustn't
    // close it again. A second call only repeats the result.
    if (file_ && fclose(file_.release()) != 0) fail();
    return !failed();
}

int BufferSerializer::read(uint8_t* dst, int len) {
    // With 3 bytes left, a len of 8 gives 3, and a negative len gives 0.
    const int count = std::clamp(size_ - position_, 0, std::max(len, 0));
    std::memcpy(dst, data_ + position_, size_t(count));
    position_ += count;
    return count;
}

int BufferSerializer::write(const uint8_t* src, int len) {
    const int count = std::clamp(size_ - position_, 0, std::max(len, 0));
    std::memcpy(data_ + position_, src, size_t(count));
    position_ += count;
    return count;
}

int64_t BufferSerializer::seek(int64_t offset, int whence) {
    if (whence == SEEK_CUR) offset += position_;
    if (whence == SEEK_END) offset += size_;
    return position_ = int(std::clamp<int64_t>(offset, 0, size_));
}

int64_t MovSerializer::updateSize(int64_t start) {
    // The box must start with 4 bytes kept for its size, which are overwritten here before the
    // position returns to the end. A box from 100 to 124 gets 24, its size field included.
    const int64_t end = tell();
    seek(start, SEEK_SET);
    wb32(unsigned(end - start));
    seek(end, SEEK_SET);
    return end - start;
}

void MovSerializer::write_matrix(short a, short b, short c, short d, short tx, short ty) {
    // The shift makes 16.16 fixed point, where 1 is 0x00010000 and -1 is 0xFFFF0000. The last
    // number has 30 fraction bits, so its 1 is 0x40000000.
    for (const short value : {a, b, short(0), c, d, short(0), tx, ty}) wb32(unsigned(value) << 16);
    wb32(0x40000000);
}
