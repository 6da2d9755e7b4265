#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>

// Binary files, number by number. Functions with a b are big endian, those with an l little endian;
// the number of bits follows. What can't be read counts as zeros.
class Serializer {
public:
    virtual ~Serializer() = default;

    // Both return the number of bytes.
    virtual int read(uint8_t* dst, int len) = 0;
    virtual int write(const uint8_t* src, int len) = 0;
    virtual int64_t seek(int64_t offset, int whence) = 0;  // like fseek; returns the new position
    virtual int64_t tell() = 0;
    virtual bool eof() = 0;

    void w8(int value) { put(uint64_t(value), 1, true); }
    void wb16(unsigned value) { put(value, 2, true); }
    void wb24(unsigned value) { put(value, 3, true); }
    void wb32(unsigned value) { put(value, 4, true); }
    void wb64(uint64_t value) { put(value, 8, true); }
    void wl32(unsigned value) { put(value, 4, false); }

    uint8_t r8() { return uint8_t(get(1, true)); }
    uint16_t rb16() { return uint16_t(get(2, true)); }
    uint16_t rl16() { return uint16_t(get(2, false)); }
    uint32_t rb32() { return uint32_t(get(4, true)); }
    uint64_t rb64() { return get(8, true); }

private:
    void put(uint64_t value, int bytes, bool bigEndian);
    uint64_t get(int bytes, bool bigEndian);
};

// A file, either read ("rb") or written (any other mode of fopen).
class FileSerializer : public Serializer {
public:
    FileSerializer(const std::string& path, const std::string& mode);
    bool isOpen() const { return file_ != nullptr; }

    int read(uint8_t* dst, int len) override;
    int write(const uint8_t* src, int len) override;
    int64_t seek(int64_t offset, int whence) override;
    int64_t tell() override;
    bool eof() override { return endReached_; }

    void flush();
    // The first failed write sticks, and nothing is written behind it.
    bool failed() const { return error_ != 0; }
    int error() const { return error_; }  // its errno, or why the file couldn't be opened
    bool close();                         // false when not everything reached the file

private:
    struct Closer {
        void operator()(FILE* file) const { fclose(file); }
    };

    void fail();

    const bool readMode_;
    bool endReached_ = false;
    int error_ = 0;
    std::unique_ptr<FILE, Closer> file_;
};

// A block of memory that somebody else owns. Nothing is written past its end.
class BufferSerializer : public Serializer {
public:
    BufferSerializer(uint8_t* data, int size) : data_(data), size_(size) {}

    int read(uint8_t* dst, int len) override;
    int write(const uint8_t* src, int len) override;
    int64_t seek(int64_t offset, int whence) override;  // stays within the block
    int64_t tell() override { return position_; }
    bool eof() override { return position_ >= size_; }

private:
    uint8_t* const data_;
    const int size_;
    int position_ = 0;
};

// A file of boxes, each a size, a four-character type and its content.
class MovSerializer : public FileSerializer {
public:
    using FileSerializer::FileSerializer;

    void wfourcc(const char* code) { write(reinterpret_cast<const uint8_t*>(code), 4); }
    // Writes the size of the box that began at `start` and ends here; returns it.
    int64_t updateSize(int64_t start);
    // How a movie's picture is turned and moved.
    void write_matrix(short a, short b, short c, short d, short tx, short ty);
};

// The type of a box as a number that can be compared.
constexpr uint32_t fourccToUint32(const char* code) {
    return uint32_t(uint8_t(code[0])) | uint32_t(uint8_t(code[1])) << 8 |
           uint32_t(uint8_t(code[2])) << 16 | uint32_t(uint8_t(code[3])) << 24;
}
