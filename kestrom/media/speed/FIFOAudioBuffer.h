#pragma once

#include <cstdint>
#include <vector>

namespace duzevuzuve {

// A queue of interleaved samples of any format. A frame is one sample in all channels.
class FIFOAudioBuffer {
public:
    explicit FIFOAudioBuffer(unsigned frameBytes);

    void putSamples(const uint8_t* data, unsigned frames);
    // The same without a copy: write up to that many frames here, then say how many they were.
    uint8_t* ptrEnd(unsigned frames);
    void putSamples(unsigned frames);

    unsigned numSamples() const { return stored_; }
    const uint8_t* ptrBegin() const { return ptrOffset(0); }
    const uint8_t* ptrOffset(unsigned frame) const;

    // Take from the front, with or without a copy; both return how many there were.
    unsigned receiveSamples(uint8_t* out, unsigned frames);
    unsigned receiveSamples(unsigned frames);

    void revert(unsigned frames);                   // takes back the last ones
    unsigned adjustAmountOfSamples(unsigned most);  // drops what is more than that from the end
    void setSampleSize(unsigned frameBytes);        // the bytes stay, and are counted anew
    void clear() { stored_ = begin_ = 0; }

private:
    std::vector<uint8_t> bytes_;
    unsigned frameBytes_;
    unsigned stored_ = 0;
    unsigned begin_ = 0;  // frames at the front that were taken
};

}  // namespace duzevuzuve
