/*
 * Decides, packet by packet, when decoding has led to a whole picture. A key frame without a
 * recovery remark settles it at once; one with a remark starts a countdown of the pictures that
 * others refer to. The counts live on between calls, so the packets must come in stream order,
 * without gaps.
 */
#include "kestrom/media/demux/PictureRefresh.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "kestrom/media/demux/NalUnits.h"

namespace duzevuzuve {
namespace {

// 0, 1, 2, 3, ... are stored as the bits 1, 010, 011, 00100, ...
int readVariableLength(NalUnit data) {
    uint64_t bits = 0;
    for (size_t i = 0; i < sizeof bits; ++i) bits = bits << 8 | (i < data.size() ? data[i] : 0);
    // For 00100 there are two zeros; the three bits 100 make 4, less one is 3. The limit of 30
    // keeps the result within an int, and nothing but zeros gives -1.
    const int zeros = std::min(std::countl_zero(bits), 30);
    return int(bits << zeros >> (63 - zeros)) - 1;
}

// After how many pictures the renewal that begins here is complete, as the encoder says in its
// remarks. 0 where they don't tell.
int readRecovery(NalUnit remarks) {
    constexpr int kRecoveryPoint = 6;
    constexpr int kLongest = 1000;  // slower ones are damaged
    const std::vector<uint8_t> data = withoutFilling(remarks);
    size_t at = 1;  // behind the unit's type
    const auto readSum = [&] {
        size_t sum = 0;
        // A byte of 255 says that another follows: 255 255 10 makes 520.
        for (bool more = true; more && at < data.size(); ++at) {
            sum += data[at];
            more = data[at] == 255;
        }
        return sum;
    };
    while (at < data.size()) {
        const size_t type = readSum();
        const size_t size = readSum();
        if (type == kRecoveryPoint) {
            const int pictures = readVariableLength(NalUnit(data).subspan(at));
            return pictures <= kLongest ? pictures : 0;
        }
        at += size;
    }
    return 0;
}

}  // namespace

bool PictureRefresh::completes(const AVPacket& packet) {
    const bool key = packet.flags & AV_PKT_FLAG_KEY;
    if (!key && !hasBegun()) return false;
    int recovery = 0;
    bool referredTo = true;
    if (stream_->codec_id == AV_CODEC_ID_H264) {
        const NalUnit data{packet.data, size_t(packet.size)};
        for (const NalUnit unit : splitNalUnits(data, nalLengthSize(*stream_))) {
            constexpr int kRemarks = 6, kTrueKeyFrame = 5;
            const int type = unit[0] & 0x1F;
            if (type == kRemarks) recovery = std::max(recovery, readRecovery(unit));
            if (type == kTrueKeyFrame) {
                recovery = 0;
                break;  // what looks like a remark behind it is damage
            }
            // Two bits tell how much others depend on this picture; 0 means that none refers to
            // it.
            if (type <= kTrueKeyFrame) referredTo = unit[0] >> 5 & 3;
        }
    }
    if (key && recovery == 0) {
        // Makes hasBegun() false, as the packets before this one aren't needed.
        begun_ = 0;
        return true;
    }
    reordered_ |= !referredTo;
    begun_ += key;
    const bool anew = begun_ == 1 || (begun_ == 2 && want_ == Want::kFlawless);
    // A later renewal takes over only if it will be done sooner: with 20 missing, one of 15
    // replaces it, while one of 25 just counts as another picture and leaves 19. For kFlawless,
    // the second renewal always starts the count anew.
    if (key && (anew || recovery < missing_)) {
        missing_ = recovery;
    } else if (referredTo && missing_ > 0) {
        --missing_;
    }
    // With reordered pictures, the first renewal may have gaps, so kFlawless waits for the second.
    const bool flawed = begun_ == 1 && reordered_;
    return missing_ == 0 && !(flawed && want_ == Want::kFlawless);
}

}  // namespace duzevuzuve
