#pragma once

#include <cstdint>
#include <vector>

namespace duzevuzuve {

// Widens rows of 8-bit samples, smoothly between the centres of samples. Several times faster than
// libyuv, which takes them one by one.
class RowWidener {
public:
    // The second width is at least the first.
    RowWidener(int from, int to);

    // False for narrow rows, and on processors that can't shuffle the bytes of a register.
    bool canWiden() const { return !groups_.empty(); }
    void widen(const uint8_t* from, uint8_t* to) const;

private:
    using Bytes [[gnu::vector_size(16)]] = uint8_t;

    // 16 neighbours in the wide row, which lie between 17 of the narrow one.
    struct Group {
        int from, to;       // where these begin
        Bytes left, right;  // for each its left neighbour's place, and 256ths of the right one
    };
    std::vector<Group> groups_;
};

}  // namespace duzevuzuve
