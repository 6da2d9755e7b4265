#pragma once

#include <cstdint>
#include <vector>

// H.264 parameter sets in the form that MP4 files and hardware decoders want.
class AvccExtradata {
public:
    // Takes parameter sets with start codes. Returns the record's size or an FFmpeg error.
    int annexbToAvcc(const uint8_t* data, int size);
    void reset() { bytes_.clear(); }

    const uint8_t* data() const { return bytes_.data(); }
    int size() const { return static_cast<int>(bytes_.size()); }

private:
    std::vector<uint8_t> bytes_;
};
