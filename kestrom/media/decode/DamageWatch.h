#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "kestrom/media/demux/CutBeginning.h"

namespace duzevuzuve {

// Tells damage inside a stream from a torn beginning or end, which every player passes over: a film
// that was cut between two key frames, a song with a lyric sheet behind it. Times are in us.
class DamageWatch {
public:
    DamageWatch() = default;  // of a sound
    // Of pictures: a torn beginning lasts to their first key frame, and a torn end is nothing but
    // the last packet.
    explicit DamageWatch(const AVCodecParameters& pictures);

    static constexpr int64_t kUntold = INT64_MIN;

    // The packet with this time comes next in the file. Its reader may have lost what was before
    // it, maybe nearly all that was left.
    void onPacket(const AVPacket& packet, int64_t us);
    // What is shown or heard at this time came whole; or it can't be decoded, or was patched up.
    // Programme streams don't tell all times. It was given for the packet with the other time,
    // which is mostly a later one, or at the end for none.
    void onRead(bool damaged, int64_t us, int64_t packetUs = kUntold);
    // Another recording follows, which was joined to this one. Both may be torn where they meet;
    // who jumped to the end of this one may have read nothing else of it.
    void onBegin();
    // What was asked for ends here, but not the stream.
    void onRangeEnd() { goesOn_ = true; }
    // Nothing more comes. None of the stream may have come whole.
    void onEnd() { damaged_ |= failed_ && !whole_; }

    bool damaged() const { return damaged_ || (goesOn_ && torn_); }

private:
    static constexpr int64_t kLongestTear = 500000;

    explicit DamageWatch(std::shared_ptr<const AVCodecParameters> pictures);
    void onFound(bool damaged, int64_t us);

    std::shared_ptr<const AVCodecParameters> pictures_;  // null for a sound
    std::optional<CutBeginning> beginning_;
    int64_t packets_ = 0;
    int64_t wholeFrom_ = INT64_MAX;  // the number of the packet from which on none refers back
    int64_t results_ = 0;            // at most one a packet

    bool began_ = false;
    bool whole_ = false;  // something came
    bool damaged_ = false;
    bool goesOn_ = false;
    int64_t time_ = 0;
    int64_t packetTime_ = kUntold;   // of the last one
    bool afterLoss_ = false;         // whose mark all packets of a block share
    int64_t lost_ = kUntold;         // of the last one with a loss before or within it
    std::optional<int64_t> failed_;  // when it did first
    std::optional<int64_t> torn_;    // the same, behind something whole
    bool patched_ = false;           // from there on, by the decoder
};

}  // namespace duzevuzuve
