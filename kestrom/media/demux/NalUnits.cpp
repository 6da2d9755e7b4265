/*
 * Cuts H.264 and HEVC packets into NAL units, puts units back into packets and renumbers HEVC
 * parameter sets. The stream's extradata tells which framing is in use; that size goes to both the
 * splitting and the appending, where 0 chooses start codes. The units are views into the caller's
 * packet, which must outlive them. Renaming works on one unit at a time: filling comes out first,
 * bits are changed, and filling is put in anew, since the changed bytes need it in other places.
 */
#include "kestrom/media/demux/NalUnits.h"

#include <algorithm>

namespace duzevuzuve {

int nalLengthSize(const AVCodecParameters& stream) {
    // In both kinds of record, the low two bits of this byte hold the size less one, so 0xFF gives
    // 3 + 1 = 4. Extradata too short to reach it counts as start codes.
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
    // With 0 0 1 A 0 0 0 1 B, the second code is found at index 5; the zero before it is cut off,
    // which leaves A alone. Bytes before the first code are dropped.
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
        // The highest byte comes first: 0 0 1 2 makes 258.
        for (int i = 0; i < lengthSize; ++i) length = length << 8 | data[i];
        data = data.subspan(lengthSize);
        // Units found so far are kept. None is ever empty, so callers may read unit[0].
        if (length == 0 || length > data.size()) break;
        units.push_back(data.first(length));
        data = data.subspan(length);
    }
    return units;
}

void appendNalUnit(std::vector<uint8_t>& packet, NalUnit unit, int lengthSize) {
    if (lengthSize == 0) {
        // Makes the start code four bytes long. When the packet is split again, this zero is
        // trimmed from the end of the unit before it.
        packet.push_back(0);
        packet.insert(packet.end(), std::begin(kStartCode), std::end(kStartCode));
    }
    // Doesn't run for start codes. The unit's size must fit into lengthSize bytes: two of them
    // reach up to 65535.
    for (int i = lengthSize - 1; i >= 0; --i) packet.push_back(uint8_t(unit.size() >> 8 * i));
    packet.insert(packet.end(), unit.begin(), unit.end());
}

std::vector<uint8_t> withoutFilling(NalUnit unit) {
    std::vector<uint8_t> data;
    for (size_t i = 0; i < unit.size(); ++i) {
        // Looks at the stored bytes, not at those kept, so that in 0 0 3 0 0 3 both threes go.
        const bool filling = unit[i] == 3 && i > 2 && !unit[i - 1] && !unit[i - 2];
        if (!filling) data.push_back(unit[i]);
    }
    return data;
}

namespace {

std::vector<uint8_t> withFilling(NalUnit data) {
    std::vector<uint8_t> unit;
    int zeros = 0;
    for (const uint8_t byte : data) {
        // The count starts again behind each 3: five zeros become 0 0 3 0 0 3 0.
        if (zeros >= 2 && byte <= 3) unit.push_back(3), zeros = 0;
        unit.push_back(byte);
        zeros = byte == 0 ? zeros + 1 : 0;
    }
    return unit;
}

// A number of variable length: 0 is the bit 1, and 15 is 000010000. That makes just one byte more,
// so that all behind it stay as they are.
void rename(std::vector<uint8_t>& data, size_t bit) {
    const size_t at = bit / 8, shift = bit % 8;
    // A 0 bit here means that the number isn't 0; such data stays as it is.
    if (at >= data.size() || !(data[at] & 0x80 >> shift)) return;
    const int before = data[at] & ~(0xFF >> shift), behind = data[at] & 0x7F >> shift;
    // With shift 1, the byte C5 splits into 80 before and 05 behind, and becomes 84 05: the first
    // bit, then 000010000, then the last six bits.
    const int both = before << 8 | 0x800 >> shift | behind;
    data[at] = uint8_t(both >> 8);
    data.insert(data.begin() + int64_t(at) + 1, uint8_t(both));
}

}  // namespace

std::vector<uint8_t> withSetsRenamed(NalUnit unit) {
    constexpr int kFirstKeyFrame = 16, kLastKeyFrame = 23, kLastPicture = 31;
    constexpr int kFilmSet = 32, kSequenceSet = 33, kPictureSet = 34;
    constexpr size_t kHeader = 16;       // bits
    constexpr size_t kProfile = 8 + 96;  // and what stands before it
    std::vector<uint8_t> data = withoutFilling(unit);
    if (data.size() < 3) return data;
    const int type = data[0] >> 1 & 0x3F;
    // Here the film set's number has a fixed four bits, so that setting them makes 15 without
    // moving anything.
    if (type == kFilmSet || type == kSequenceSet) data[2] |= 0xF0;
    if (type == kSequenceSet) rename(data, kHeader + kProfile);
    if (type == kPictureSet) {
        // The later number goes first. Renaming the earlier one would push this one back by eight
        // bits.
        rename(data, kHeader + 1);  // the sequence's
        rename(data, kHeader);
    }
    const bool key = type >= kFirstKeyFrame && type <= kLastKeyFrame;
    // The picture set's number stands behind one flag, and in key frames behind two.
    if (type <= kLastPicture) rename(data, kHeader + (key ? 2 : 1));
    return withFilling(data);
}

bool isTrueKeyFrame(const AVCodecParameters& stream, const AVPacket& packet) {
    const bool hevc = stream.codec_id == AV_CODEC_ID_HEVC;
    for (const NalUnit unit :
         splitNalUnits({packet.data, size_t(packet.size)}, nalLengthSize(stream))) {
        const int type = hevc ? unit[0] >> 1 & 0x3F : unit[0] & 0x1F;
        // These are the IDR pictures. HEVC's other key frames may be followed by pictures that
        // refer to what came before.
        if (hevc ? type == 19 || type == 20 : type == 5) return true;
    }
    return false;
}

}  // namespace duzevuzuve
