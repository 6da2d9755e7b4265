/*
 * Takes bits 1 to 6 of each unit's first byte as its type: 0x26 gives 19, an IDR slice.
 */
#include "kestrom/media/decode/HevcNalUnits.h"

#include "kestrom/media/demux/NalUnits.h"

namespace duzevuzuve {

std::vector<int> hevcNalTypes(const AVCodecParameters& stream, const AVPacket& packet) {
    std::vector<int> types;
    for (const NalUnit unit :
         splitNalUnits({packet.data, size_t(packet.size)}, nalLengthSize(stream)))
        types.push_back(unit[0] >> 1 & 0x3F);
    return types;
}

}  // namespace duzevuzuve
