#include "platform/Digest.h"

#include <array>
#include <cstdint>

extern "C" {
#include <libavutil/md5.h>
}

namespace platform {

std::string md5(const std::string& bytes) {
    std::array<uint8_t, 16> sum;
    av_md5_sum(sum.data(), reinterpret_cast<const uint8_t*>(bytes.data()), int(bytes.size()));
    std::string digits;
    for (const uint8_t byte : sum)
        for (const int half : {byte >> 4, byte & 15}) digits += "0123456789abcdef"[half];
    return digits;
}

}  // namespace platform
