#include "kestrom/media/demux/NalUnits.h"

#include <algorithm>

namespace duzevuzuve {

int nalLengthSize(const AVCodecParameters& stream) {
    const int at = stream.codec_id == AV_CODEC_ID_HEVC ? 21 : 4;
    // A configuration record begins with its version, 1; start codes begin with zeros.
    const bool record = stream.extradata_size > at && stream.extradata[0];
    return record ? (stream.extradata[at] & 3) + 1 : 0;
}

namespace {

constexpr uint8_t kStartCode[] = {0, 0, 1};

std::vector<NalUnit> splitAtStartCodes(NalUnit data) {
    std::vector<NalUnit> units;
    const auto next = [&](auto from) {
        return std::search(from, data.end(), std::begin(kStartCode), std::end(kStartCode));
    };
    for (auto code = next(data.begin()); code != data.end();) {
        const auto begin = code + std::size(kStartCode);
        code = next(begin);
        auto end = code;
        while (end > begin && end[-1] == 0) --end;  // a longer start code, or filling
        if (end > begin) units.emplace_back(begin, end);
    }
    return units;
}

}  // namespace

std::vector<NalUnit> splitNalUnits(NalUnit data, int lengthSize) {
    if (lengthSize == 0) return splitAtStartCodes(data);
    std::vector<NalUnit> units;
    while (data.size() > size_t(lengthSize)) {
        size_t length = 0;
        for (int i = 0; i < lengthSize; ++i) length = length << 8 | data[i];
        data = data.subspan(lengthSize);
        if (length == 0 || length > data.size()) break;
        units.push_back(data.first(length));
        data = data.subspan(length);
    }
    return units;
}

void appendNalUnit(std::vector<uint8_t>& packet, NalUnit unit, int lengthSize) {
    if (lengthSize == 0) {
        packet.push_back(0);
        packet.insert(packet.end(), std::begin(kStartCode), std::end(kStartCode));
    }
    for (int i = lengthSize - 1; i >= 0; --i) packet.push_back(uint8_t(unit.size() >> 8 * i));
    packet.insert(packet.end(), unit.begin(), unit.end());
}

bool isTrueKeyFrame(const AVCodecParameters& stream, const AVPacket& packet) {
    const bool hevc = stream.codec_id == AV_CODEC_ID_HEVC;
    for (const NalUnit unit :
         splitNalUnits({packet.data, size_t(packet.size)}, nalLengthSize(stream))) {
        const int type = hevc ? unit[0] >> 1 & 0x3F : unit[0] & 0x1F;
        if (hevc ? type == 19 || type == 20 : type == 5) return true;
    }
    return false;
}

}  // namespace duzevuzuve
