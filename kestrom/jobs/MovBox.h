#pragma once

#include <algorithm>

#include "kestrom/core/Serializer.h"

// Writes a box around what is written while it lives.
class MovBoxHeaderWriter {
public:
    MovBoxHeaderWriter(MovSerializer& file, const char* type) : file_(file), start_(file.tell()) {
        file_.wb32(0);
        file_.wfourcc(type);
    }
    ~MovBoxHeaderWriter() { file_.updateSize(start_); }
    MovBoxHeaderWriter(const MovBoxHeaderWriter&) = delete;
    MovBoxHeaderWriter& operator=(const MovBoxHeaderWriter&) = delete;

private:
    MovSerializer& file_;
    const int64_t start_;
};

// Reads the header of the box at the current position.
struct MovBoxHeaderReader {
    explicit MovBoxHeaderReader(MovSerializer& file) : start(file.tell()) {
        size = file.rb32();
        uint8_t code[4] = {};
        file.read(code, 4);
        type = fourccToUint32(reinterpret_cast<const char*>(code));
        if (size == 1) size = int64_t(std::min<uint64_t>(file.rb64(), uint64_t(INT64_MAX - start)));
        payload = file.tell();
        payloadSize = std::max<int64_t>(start + size - payload, 0);
    }

    bool is(const char* code) const { return type == fourccToUint32(code); }
    int64_t end() const { return start + size; }
    // To the next box; a box that was never completed is stepped into.
    void skip(MovSerializer& file) const {
        file.seek(start + std::max<int64_t>(size, 8), SEEK_SET);
    }

    int64_t start;
    int64_t size;  // 0 when the box was never completed; nobody checked it against the file
    uint32_t type;
    int64_t payload;
    int64_t payloadSize;
};
