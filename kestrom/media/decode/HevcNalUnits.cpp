#include "kestrom/media/decode/HevcNalUnits.h"

namespace duzevuzuve {

std::vector<int> hevcNalTypes(const AVCodecParameters& stream, const AVPacket& packet) {
    std::vector<int> types;
    const uint8_t* data = packet.data;
    const int64_t size = packet.size;
    const auto addType = [&](int64_t at) { types.push_back(data[at] >> 1 & 0x3F); };

    // A configuration record begins with its version, 1; start codes begin with zeros.
    constexpr int kLengthSizeAt = 21;
    const bool startCodes = stream.extradata_size <= kLengthSizeAt || !stream.extradata[0];
    if (startCodes) {
        for (int64_t i = 0; i + 3 < size; i++)
            if (!data[i] && !data[i + 1] && data[i + 2] == 1) addType(i += 3);
        return types;
    }
    const int lengthSize = (stream.extradata[kLengthSizeAt] & 3) + 1;
    for (int64_t at = 0; at + lengthSize < size;) {
        int64_t length = 0;
        for (int i = 0; i < lengthSize; i++) length = length << 8 | data[at++];
        if (length <= 0 || at + length > size) break;
        addType(at);
        at += length;
    }
    return types;
}

}  // namespace duzevuzuve
