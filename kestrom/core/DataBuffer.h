#pragma once

#include <cstdint>
#include <memory>

// A growable block of bytes, read from the front.
class DataBuffer {
public:
    DataBuffer() = default;
    DataBuffer(const DataBuffer& other) { *this = other; }
    DataBuffer(DataBuffer&& other) noexcept { *this = std::move(other); }
    DataBuffer& operator=(const DataBuffer& other);  // the unread bytes
    DataBuffer& operator=(DataBuffer&& other) noexcept;
    ~DataBuffer() = default;

    uint8_t* data() const { return bytes_.get() + offset_; }
    int size() const { return size_ - offset_; }
    int capacity() const { return capacity_; }

    // Makes room for exactly that many bytes, whose contents are undefined; a larger block may be
    // kept. Null when memory runs out.
    uint8_t* resize(int size, bool keepLarger);
    bool appendData(const uint8_t* bytes, int len);
    bool expandSpace(int len);  // room behind the bytes in use
    void skip(int len) { offset_ += len; }
    void clear();

private:
    struct Free {
        void operator()(uint8_t* bytes) const;
    };

    std::unique_ptr<uint8_t, Free> bytes_;
    int size_ = 0;
    int offset_ = 0;  // start of the unread part
    int capacity_ = 0;
};
